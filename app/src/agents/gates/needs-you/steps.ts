/**
 * NAME     steps: finds the planned steps that only the user may take
 * PURPOSE  A plan is refused at its first password, payment or system step, before any card is shown.
 * SCOPE    Exports stepNeedsYou, planNeedsYou, actionNeedsYou, actingNeedsYou, activatesFocus and systemKeySurface.
 * NOTES    A planned click is judged by its label and its dialog. Only a file, a mail or a to-do may be named like a payment.
 */
import { gateSpec } from "#main/agents/cua/key-parser.ts";
import { runningColumn } from "#main/agents/cua/key-table.ts";
import type { KeyColumn } from "#main/agents/cua/key-table.ts";
import { toText } from "#main/shared/values.ts";
import { moneyLabel } from "../consequential-label/index.ts";
import { withoutAmounts } from "../step-effect/amounts.ts";
import { fold } from "../step-effect/fold.ts";
import { contentSecret, fieldSecret, targetEffect } from "../step-effect/index.ts";
import { systemApp } from "../system-surface/system-apps.ts";
import { askNeedsYou } from "./ask.ts";
import { placedReadings } from "./planned-target.ts";
import { isSecure, typingNeedsYou } from "./typing.ts";
import type { ElementRecord } from "./typing.ts";
import { namesEntry } from "../written-entries.ts";
import { needsYou, PASSES } from "./verdict.ts";
import type { NeedsYouVerdict, SystemKeySurface } from "./verdict.ts";

/** A step as the planner writes it. */
export interface PlanStep {
  verb?: unknown;
  /** the label of the element it acts on */
  target?: unknown;
  text?: unknown;
  keys?: unknown;
  /** the model's note */
  why?: unknown;
}

export interface StepContext {
  /** The identifier of the app in front. */
  app?: unknown;
  targets?: readonly ElementRecord[];
  /** The element that the plan clicked last. */
  field?: ElementRecord | null;
  focused?: ElementRecord | null;
  task?: unknown;
}

const EVERYWHERE = [
  ["win+r", "run-box"],
  ["win+x", "system-menu"],
] as const;

/** Chords that open a system surface, in the key parser's spelling. */
const SYSTEM_KEYS: Readonly<Record<KeyColumn, ReadonlyMap<string, SystemKeySurface>>> = {
  mac: new Map<string, SystemKeySurface>([...EVERYWHERE, ["cmd+alt+escape", "task-manager"]]),
  win: new Map<string, SystemKeySurface>([
    ...EVERYWHERE,
    ["cmd+shift+escape", "task-manager"],
    ["cmd+alt+delete", "system-menu"],
    ["cmd+alt+forwarddelete", "system-menu"],
  ]),
};

export function systemKeySurface(
  keys: unknown,
  column: KeyColumn = runningColumn(),
): SystemKeySurface | null {
  const chord = gateSpec(keys, column);
  if (chord === null) return null;
  const surfaces = SYSTEM_KEYS[column];
  return surfaces.get(chord) ?? surfaces.get(chord.replace("shift+", "")) ?? null;
}

/** True when the keys activate the focused element. Modifiers are ignored, as web buttons ignore them. */
export function activatesFocus(keys: unknown): boolean {
  return /^(?:.+\+)?(?:return|enter|space)$/u.test(gateSpec(keys) ?? "");
}

const PAYMENT_NOTE_RE =
  /(?<!\p{L})(?:(?:complete|confirm|place|submit|finali[sz]e|make|authori[sz]e|finish) (?:the |this |my |your |a |an )?(?:\p{L}+ )?(?:payment|purchase|order|checkout|transaction|transfer|donation|booking)|(?:pays?|paying|buys?|buying|purchas(?:e|es|ing)|charges?) (?:for |the |it|this|now|with|\p{Sc}))/iu;

const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : [value]);

export function actingNeedsYou(labels: unknown, notes?: unknown): NeedsYouVerdict {
  for (const label of listOf(labels)) {
    const money = moneyLabel(label);
    if (money.match) return needsYou("money", { word: money.word });
  }
  for (const note of listOf(notes)) {
    const money = moneyLabel(note);
    const word =
      money.word ?? PAYMENT_NOTE_RE.exec(toText(note).normalize("NFKC"))?.[0].toLowerCase();
    if (word !== undefined) return needsYou("money", { word });
  }
  return PASSES;
}

export function stepNeedsYou(
  step: PlanStep | null | undefined,
  context: StepContext = {},
): NeedsYouVerdict {
  if (typeof step !== "object" || step === null) return PASSES;
  if (step.verb === "click") return clickNeedsYou(step, context);
  if (step.verb === "press") return pressNeedsYou(step, context);
  return step.verb === "type" ? typeNeedsYou(step, context) : PASSES;
}

function clickNeedsYou(
  { target, why }: PlanStep,
  { app, targets = [] }: StepContext,
): NeedsYouVerdict {
  if (namesEntry(target, targets, app)) return PASSES;
  const paying = placedReadings(target, targets).find(({ effect }) => effect === "money");
  const read = paying ?? targetEffect({ label: target });
  if (read.effect === "money")
    return needsYou("money", read.word === null ? {} : { word: read.word });
  if (read.effect === "secret")
    return needsYou("credential-field", read.word === null ? {} : { word: read.word });
  // An amount that is paid was read above.
  const label = withoutAmounts(fold(target));
  return actingNeedsYou(label, read.unreadable || read.generic ? why : []);
}

function pressNeedsYou({ keys, why }: PlanStep, { focused, field }: StepContext): NeedsYouVerdict {
  const surface = systemKeySurface(keys);
  if (surface) return needsYou("system-surface", { surface });
  return activatesFocus(keys) ? actingNeedsYou([focused?.label, field?.label], why) : PASSES;
}

function typeNeedsYou({ target, text, why }: PlanStep, context: StepContext): NeedsYouVerdict {
  const words = [context.task, why];
  // Without a target, the text goes to the element that the plan last clicked, or else to the current focus.
  const fields = toText(target)
    ? [byLabel(context.targets ?? [], target) ?? { label: target }]
    : [context.field ?? null, context.focused ?? null];
  for (const field of fields) {
    const typing = typingNeedsYou({ text, field, context: words });
    if (typing.needsYou) return typing;
    const secret = fieldSecret(field);
    if (secret.secret) return needsYou(secret.why, { word: secret.word });
  }
  const content = contentSecret(text, words);
  return content.secret ? needsYou(content.why) : PASSES;
}

/** Finds the element with a step's target label. Among duplicates, prefers a password field. */
function byLabel(targets: readonly ElementRecord[], label: unknown): ElementRecord | null {
  const wanted = fold(label);
  if (wanted === "") return null;
  const exact = targets.filter((target) => fold(target.label) === wanted);
  const named =
    exact.length > 0 ? exact : targets.filter((target) => fold(target.label).includes(wanted));
  return named.find(isSecure) ?? named[0] ?? null;
}

export type PlanVerdict = Extract<NeedsYouVerdict, { needsYou: true }> & {
  /** The first refused step; 0 when the whole plan is refused. */
  index: number;
};

export function planNeedsYou(
  plan: unknown,
  observation?: { app?: unknown; targets?: readonly ElementRecord[] | null } | null,
  task?: unknown,
): PlanVerdict | null {
  const steps: readonly PlanStep[] = Array.isArray(plan) ? plan : [];
  if (steps.length === 0) return null;
  const app = toText(observation?.app);
  if (systemApp(app)) return { needsYou: true, why: "system-surface", detail: { app }, index: 0 };
  const ask = askNeedsYou(task);
  if (ask.needsYou) return { ...ask, index: 0 };

  const targets = observation?.targets ?? [];
  const focused = targets.find((target) => target.focused === true) ?? null;
  let field: ElementRecord | null = null;
  for (const [index, step] of steps.entries()) {
    const verdict = stepNeedsYou(step, { app, targets, field, focused, task });
    if (verdict.needsYou) return { ...verdict, index };
    if (step?.verb === "click") field = byLabel(targets, step.target) ?? field;
  }
  return null;
}

const VERB_OF: ReadonlyMap<unknown, string> = new Map([
  ["type_text", "type"],
  ["set_value", "type"],
  ["press_key", "press"],
  ["hotkey", "press"],
  ["click", "click"],
  ["right_click", "click"],
  ["drag", "click"],
]);

/** Judges an action for the run's policy, from the step's own text. */
export function actionNeedsYou(
  action:
    | {
        tool?: unknown;
        args?: { chord?: unknown } | null;
        step?: PlanStep | null;
        front?: StepContext;
      }
    | null
    | undefined,
): NeedsYouVerdict {
  const step = action?.step ?? {};
  const verb = VERB_OF.get(action?.tool) ?? step.verb;
  const keys = step.keys ?? action?.args?.chord;
  return stepNeedsYou({ ...step, verb, keys }, verb === "click" ? action?.front : {});
}
