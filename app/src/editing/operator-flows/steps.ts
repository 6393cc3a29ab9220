/**
 * NAME     steps: what every keyboard plan inside an editor is made of
 * PURPOSE  A plan presses, types and waits. Each step says on the card what it does.
 */
import { isCount, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { KEYSPEC_RE } from "#main/editing/catalog/record/key-chords.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

export type FlowStep =
  | {
      verb: "press";
      keys: string;
      why: string;
      expect?: { appears: string };
      /** The keys are not pressed while the window shows this text. */
      unless?: string;
    }
  /** The text goes to whatever holds the keyboard focus. */
  | { verb: "type"; text: string; target: null; why: string }
  | { verb: "wait"; ms: number; why: string };

export interface FlowRun {
  task: string;
  steps: FlowStep[];
  optional?: true;
}

export interface OperatorPlan extends FlowRun {
  ok: true;
  recipe: string;
  /** How the command is reached. */
  route: "own-key" | "help-search" | "dialog";
  /** The postcondition that judges the step. */
  post: string;
  expect: UnknownRecord;
  preconditions: readonly string[];
  /** Each part goes on a card of its own. */
  runs?: FlowRun[];
  consent?: "per-run";
  labels?: "seen" | "unmeasured";
  [more: string]: unknown;
}
/** `line` can be said to the user. */
export interface FlowRefusal {
  ok: false;
  why: string;
  line?: string;
}
export type Compiled = OperatorPlan | FlowRefusal;

/** What a plan is made from, as its caller has read it. What is missing is unknown, and refuses. */
export interface FlowContext {
  /** The editor's catalog, with its live menus laid over it. */
  catalog?: unknown;
  /** The input helper's answer on what it can do. */
  caps?: unknown;
  /** The names in the folder that the plan writes into. */
  existing?: readonly string[];
  now?: number;
  /** An import dialog that is on the screen. */
  dialog?: unknown;
  scene?: unknown;
  /** The plan's first part has run. */
  isLater?: boolean;
  /** Landing labels that were measured on this computer. */
  labels?: unknown;
  command?: unknown;
  share?: unknown;
}

export const MAX_STEPS = 12;
const WAIT_MAX_MS = 5000;
export const MAX_DIR = 1000;
const TYPE_MAX = 1000;
const EXPECT_MAX = 80;
const MAX_WORDS = 140;

/** The characters that make a text more than one plain line. */
export const CTRL_RE = /[\u0000-\u001f\u007f\u2028\u2029]/; // eslint-disable-line no-control-regex
/** A file name that a save panel may be given. A tilde in front would open another panel, and a dot would hide the file. */
export const NAME_RE =
  // eslint-disable-next-line no-control-regex -- a name is one line
  /^[^\s.~/\\:\u0000-\u001f\u007f\u2028\u2029][^/\\:\u0000-\u001f\u007f\u2028\u2029]{0,199}$/u;

/** A name as it is compared. "" for anything but a text. */
export const comparedName = (name: unknown): string =>
  typeof name === "string" ? name.normalize("NFC").trim() : "";

export const refuse = (why: string, line?: string): FlowRefusal => ({
  ok: false,
  why,
  ...(line && { line }),
});
export const press = (keys: string, why: string, appears?: string): FlowStep => ({
  verb: "press",
  keys,
  why: cutText(why, MAX_WORDS),
  ...(appears && { expect: { appears } }),
});
export const type = (text: string, why: string): FlowStep => ({
  verb: "type",
  text,
  target: null,
  why,
});
export const wait = (ms: number, why: string): FlowStep => ({ verb: "wait", ms, why });

/** A Mac's disks take "Trip" and "trip" for one name. */
export const isSameFile = (one: string, other: string): boolean =>
  one.normalize("NFC").toLowerCase() === other.normalize("NFC").toLowerCase();

/** The measured label of that name, or the usual one. */
export function labelOf({ labels }: FlowContext, name: string, usual: string): string {
  const measured = isRecord(labels) ? labels[name] : null;
  const isPlain = typeof measured === "string" && measured.trim() && !CTRL_RE.test(measured);
  return isPlain ? cutText(measured.trim(), EXPECT_MAX) : usual;
}

export const areLabelsSeen = ({ labels }: FlowContext): "seen" | "unmeasured" =>
  isRecord(labels) && labels["seen"] === true ? "seen" : "unmeasured";

export function checkPlanShape(
  plan: unknown,
  allowed: ReadonlySet<string>,
): { ok: true } | FlowRefusal {
  if (!Array.isArray(plan) || plan.length === 0) return refuse("no steps");
  if (plan.length > MAX_STEPS) return refuse(`more than ${MAX_STEPS} steps`);
  for (const step of plan) {
    const why = badStep(step, allowed);
    if (why) return refuse(why);
  }
  return { ok: true };
}

function badStep(step: unknown, allowed: ReadonlySet<string>): string | null {
  const { verb, keys, text, ms, expect } = isRecord(step) ? step : {};
  if (verb === "press") {
    const isIn = typeof keys === "string" && KEYSPEC_RE.test(keys) && allowed.has(keys);
    if (!isIn) return `a key outside the recipe: ${typeof keys === "string" ? keys : ""}`;
  } else if (verb === "type") {
    const isLine =
      typeof text === "string" && text && text.length <= TYPE_MAX && !CTRL_RE.test(text);
    if (!isLine) return "typed text that is not one plain line";
  } else if (verb === "wait") {
    if (!isCount(ms) || ms > WAIT_MAX_MS) return "a wait the runner would cut";
  } else return "a step the recipe does not use";
  if (!isRecord(step) || !("expect" in step)) return null;
  const label = isRecord(expect) && Object.keys(expect).length === 1 ? expect["appears"] : null;
  const isLabel = typeof label === "string" && label !== "" && label.length <= EXPECT_MAX;
  return isLabel ? null : "an expect the runner cannot check";
}
