/**
 * NAME     library: every state, prop and motion that a world can show
 * PURPOSE  The week, the job performances and the office add theirs to the day's through `extend`.
 * SCOPE    Exports the tables, stateById, extend and adoptMotion.
 */
import type { DayState, HeldPart } from "../art/activity.ts";
import { type Motion, motionCss } from "../art/motion.ts";
import { DAY_ACTIVITIES } from "./activities.ts";
import { FLOATER_TRACKS, FLOATERS as DAY_FLOATERS } from "./floaters.ts";
import { STATES } from "./states.ts";

export interface Extension {
  states?: readonly DayState[];
  held?: Readonly<Record<string, readonly HeldPart[]>>;
  floaters?: Readonly<Record<string, string>>;
  /** By motion name. A motion that is missing here must come from a style sheet of the page. */
  motions?: Readonly<Record<string, Omit<Motion, "loop">>>;
}

export const HELD = new Map<string, readonly HeldPart[]>(
  STATES.flatMap(({ id, held }) => (held ? [[held, DAY_ACTIVITIES[id].props ?? []] as const] : [])),
);
export const FLOATERS = new Map(Object.entries(DAY_FLOATERS));
export const MOTIONS = new Map<string, Omit<Motion, "loop">>(
  STATES.map(({ id, motion }) => [motion, DAY_ACTIVITIES[id]]),
);
const states = new Map<string, DayState>(STATES.map((state) => [state.id, state]));
const adopted = new WeakMap<Document, Set<string>>();

export function stateById(id: string | null | undefined): DayState | null {
  return states.get(id ?? "") ?? null;
}

/** Never replaces what is present. Returns the ids of the states that it added. */
export function extend(extension: Extension): string[] {
  addMissing(HELD, extension.held);
  addMissing(FLOATERS, extension.floaters);
  addMissing(MOTIONS, extension.motions);
  const added: string[] = [];
  for (const state of extension.states ?? []) {
    if (!state?.id || !state.motion || states.has(state.id)) continue;
    states.set(state.id, Object.freeze({ ...state }));
    added.push(state.id);
  }
  return added;
}

/** Gives a page the rules of a state's motion, so that it parses only those that it plays. */
export function adoptMotion(page: Document, { motion: name, loop, floaters }: DayState): void {
  const motion = MOTIONS.get(name);
  const names = adopted.get(page) ?? new Set();
  if (!motion || names.has(name) || !page.adoptedStyleSheets) return;
  adopted.set(page, names.add(name));
  const tracks = { ...FLOATER_TRACKS.get(floaters ?? ""), ...motion.tracks };
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(motionCss(name, { loop, still: motion.still, tracks }));
  page.adoptedStyleSheets.push(sheet);
}

function addMissing<T>(table: Map<string, T>, entries: Readonly<Record<string, T>> = {}): void {
  for (const [key, value] of Object.entries(entries)) if (!table.has(key)) table.set(key, value);
}
