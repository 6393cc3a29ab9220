/**
 * NAME     session: holds the one edit that the Edit Studio has open
 * PURPOSE  Every request of the page ends here. A later opening or a close ends the steps of the edit before.
 * SCOPE    createStudioSession, once
 * NOTES    After every wait a step checks that its edit is still the open one.
 */
import type { EditSpec } from "#main/jobs/edit-spec/index.ts";
import { attempt } from "#main/shared/errors.ts";
import type { StudioStill } from "../stills.ts";
import { type AskOptions, askChange, handEdit } from "./changes.ts";
import {
  type ExportChoice,
  exportMovie,
  exportStep,
  openInFinalCut,
} from "./export-and-final-cut.ts";
import { choose } from "./kit-choices.ts";
import { bed, forgetOpen, logo, openEdit, openMade, showMade } from "./made-edit.ts";
import {
  deletePreset,
  layDefault,
  layPreset,
  pick,
  saveDefault,
  savePreset,
  set,
  skinRetry,
  usual,
} from "./plan-choices.ts";
import { askPlan, price } from "./plan-price.ts";
import { keepSpec } from "./plan-steps.ts";
import { priceLine, stateOf } from "./state.ts";
import {
  type Answer,
  CLOSED,
  refused,
  type Refusal,
  type SessionDeps,
  type Studio,
} from "./types.ts";
import { refreshHistory, travel } from "./versions.ts";

export type { SessionDeps } from "./types.ts";
export type StudioSession = ReturnType<typeof createStudioSession>;

/** A timeline that couldn't be read is tried again after this long. */
const REREAD_MS = 5000;

export function createStudioSession(deps: SessionDeps) {
  const studio: Studio = {
    deps,
    open: null,
    shown: null,
    left: null,
    changes: new Map(),
    accounts: 1,
    generation: 0,
    travelling: false,
    lastBed: Promise.resolve(),
  };
  const reopen = (runId: string) => openMade(studio, runId, { local: true });
  return {
    /** Opens a plan that waits for its yes. */
    open: (runId: string) => openPlan(studio, runId),
    /** Opens an edit that was made. */
    openEditor: (runId: string) => showMade(studio, runId),
    cancel: () => close(studio),
    /** Another account is about to be used. The page no longer finds what it kept for this one. */
    forget() {
      close(studio);
      studio.left = null;
      studio.changes.clear();
      studio.accounts += 1;
    },
    isOpen: () => studio.open !== null,
    runId: () => studio.open?.runId ?? null,
    mode() {
      const { open } = studio;
      return open && (open.made ? ("editor" as const) : ("plan" as const));
    },
    /** The run is shown, or is the change that the edit waits for. */
    concerns(runId: string) {
      const { open } = studio;
      return open !== null && (open.runId === runId || open.made?.change.runId === runId);
    },
    following: () => studio.travelling,

    state: (): Answer => (studio.open ? stateOf(studio, studio.open) : CLOSED),
    fresh: () => fresh(studio),
    set: (path: unknown, value: unknown) => set(studio, path, value),
    preset: (id: unknown) => layPreset(studio, id),
    price: () => price(studio),
    saveDefault: () => saveDefault(studio),
    /** The choices of a request, over the brand kit and the user's saved default. */
    usual: (asked: EditSpec) => usual(studio, asked),
    savePreset: (name: unknown) => savePreset(studio, name),
    deletePreset: (id: unknown) => deletePreset(studio, id),
    choose: (id: unknown) => choose(studio, id),
    pick: (kind: unknown) => pick(studio, kind),
    skinRetry: (what: unknown) => skinRetry(studio, what),
    stills: () => stills(studio),
    logo: () => logo(studio),
    bed: () => bed(studio),
    undo: () => travel(studio, "back", reopen),
    redo: () => travel(studio, "forward", reopen),
    askChange: (words: unknown, options: AskOptions) => askChange(studio, words, options),
    /** Changes what is open, be it a plan or an edit. */
    ask: (words: string, options: AskOptions) =>
      (studio.open?.made === null ? askPlan : askChange)(studio, words, options),
    handEdit: (given: unknown) => handEdit(studio, given),
    exportMovie: (choice: ExportChoice) => exportMovie(studio, choice),
    exportCancel: () => exportStep(studio, "cancel"),
    exportReveal: () => exportStep(studio, "reveal"),
    exportDismiss: () => exportStep(studio, "dismiss"),
    openInFinalCut: () => openInFinalCut(studio),
  };
}

async function openPlan(studio: Studio, runId: string): Promise<Answer> {
  const { lane, context } = studio.deps;
  const seed = attempt(() => lane.studioSeed(runId));
  if (!seed?.ok) return refused(seed?.why ?? "no-plan");
  const generation = (studio.generation += 1);
  forgetOpen(studio);
  const left = studio.left?.runId === seed.runId ? studio.left : null;
  const ctx = await context.build(left ? { ...seed, editor: left.spec.editor } : seed);
  if (studio.generation !== generation) return CLOSED;
  const edit = openEdit(studio, { seed, ctx, made: null });
  if (lane.status(seed.runId))
    edit.price = { state: "priced", line: priceLine(lane, seed.runId), why: null };
  if (left) {
    Object.assign(edit, { picks: left.picks, preset: left.preset, seq: left.seq });
    edit.seed.words = left.seed.words;
    if (left.price.state !== "priced") keepSpec(studio, edit, left.spec);
  } else if (!seed.isFromStudio) layDefault(studio, edit);
  return stateOf(studio, edit);
}

function close(studio: Studio): void {
  studio.generation += 1;
  forgetOpen(studio);
  studio.open = null;
}

/** The page's own read of its state. */
async function fresh(studio: Studio): Promise<Answer> {
  const { open, deps } = studio;
  if (!open) return CLOSED;
  studio.shown = open;
  const { made } = open;
  if (made) {
    // Opening anew would forget a change under way.
    const isBusy = studio.travelling || made.change.asking || made.opening;
    const isDue = made.editWhy !== null && deps.clock.now() - made.readAt >= REREAD_MS;
    if (isDue && !isBusy) {
      const again = await openMade(studio, open.runId);
      if (again.ok) return stateOf(studio, studio.open ?? open);
    } else await refreshHistory(studio, open);
  }
  return studio.open ? stateOf(studio, studio.open) : CLOSED;
}

async function stills(studio: Studio): Promise<{ ok: true; stills: StudioStill[] } | Refusal> {
  const { open, deps } = studio;
  if (!open) return CLOSED;
  const read = await open.stills;
  if (studio.open !== open) return CLOSED;
  if (read.ok) return read;
  if (read.why === "unread")
    open.stills = deps.stills.forSeed(open.seed).catch(() => refused("unread"));
  return refused(read.why);
}
