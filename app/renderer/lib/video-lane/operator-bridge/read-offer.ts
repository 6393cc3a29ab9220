/**
 * NAME     read-offer: reads the steps that the main process wants done inside an editor
 * PURPOSE  What the card shows is exactly what runs. An offer with anything odd in it is refused whole.
 */
import { cutText } from "../../common/cut-text.ts";
import { isRecord, type UnknownRecord } from "../../common/records.ts";

export const MAX_STEPS = 12;
const TASK_MAX = 500;
const TEXT_MAX = 2000;
const LABEL_MAX = 512;
const WHY_MAX = 140;
const APPEARS_MAX = 80;
const WAIT_MAX_MS = 5000;
/**
 * One letter or digit and up to 95 more characters, so an id has 1 to 96. The i flag lets capitals
 * through.
 */
export const ID_RE = /^[a-z\d][\w.:-]{0,95}$/i;
/**
 * Names joined by single plus signs: cmd+shift+e passes, cmd++e and a trailing plus do not.
 * Whether a name is a real key is not checked here.
 */
const KEYS_RE = /^[a-z\d]+(?:\+[a-z\d]+)*$/i;
// oxlint-disable-next-line no-control-regex -- one would press a key that the card never showed
const CONTROL_RE = /[\u0000-\u001f\u007f]/;
// oxlint-disable-next-line no-control-regex -- as above
const CONTROLS_RE = /[\u0000-\u001f\u007f]+/g;

/**
 * The fields of each verb, such as keys or ms, stay untyped. The checks in readStep are what vouch
 * for them.
 */
export interface OfferedStep extends UnknownRecord {
  verb: "press" | "type" | "click" | "wait";
  why: string;
}
export interface Offer {
  offerId: string;
  task: string;
  plan: OfferedStep[];
}

/**
 * Blankness is tested on trimmed text, but the value itself is passed on with its outer spaces.
 */
const isLabel = (value: unknown): value is string =>
  typeof value === "string" &&
  value.trim() !== "" &&
  value.length <= LABEL_MAX &&
  !CONTROL_RE.test(value);

/**
 * Builds a new offer from checked fields, so unknown fields of the input go no further. One null
 * from readStep refuses the whole plan, since a plan with a step missing would do something other
 * than what was offered.
 */
export function readOffer(given: unknown): Offer | null {
  if (!isRecord(given)) return null;
  const { offerId, plan } = given;
  const task = taskOf(given["task"]);
  if (typeof offerId !== "string" || !ID_RE.test(offerId) || !task) return null;
  if (!Array.isArray(plan) || plan.length === 0 || plan.length > MAX_STEPS) return null;
  const steps = plan.map(readStep);
  return steps.every((step) => step !== null) ? { offerId, task, plan: steps } : null;
}

function taskOf(value: unknown): string | null {
  if (typeof value !== "string") return null;
  // The task is only text to read, so control characters are replaced rather than refused. Two
  // lines become one, and a task of nothing but white space ends as null.
  const task = value.replace(CONTROLS_RE, " ").replace(/\s+/g, " ").trim();
  return task.length > TASK_MAX ? `${cutText(task, TASK_MAX - 1).trimEnd()}…` : task || null;
}

function readStep(given: unknown): OfferedStep | null {
  if (!isRecord(given)) return null;
  // A missing target becomes null, so for type both mean that no target was given. For click,
  // isLabel refuses null, which makes the target required.
  const { verb, why = "", keys, unless, text, target = null, ms } = given;
  if (typeof why !== "string") return null;
  const note = { why: cutText(why.replace(CONTROLS_RE, " ").trim(), WHY_MAX) };
  const expect = readExpect(given["expect"]);
  if (expect === null) return null;
  switch (verb) {
    case "press":
      if (typeof keys !== "string" || !KEYS_RE.test(keys)) return null;
      if (unless !== undefined && !isLabel(unless)) return null;
      // Spreading undefined adds nothing, so a step without unless has no such key at all.
      return { verb, keys: keys.toLowerCase(), ...note, ...expect, ...(unless && { unless }) };
    case "type": {
      // The text is not trimmed or repaired, because it is typed as it stands. A tab or line break
      // refuses the step.
      const isLine =
        typeof text === "string" &&
        text !== "" &&
        text.length <= TEXT_MAX &&
        !CONTROL_RE.test(text);
      if (!isLine || (target !== null && !isLabel(target))) return null;
      return { verb, text, ...(target !== null && { target }), ...note };
    }
    case "click":
      return isLabel(target) ? { verb, target, ...note, ...expect } : null;
    case "wait":
      // Written as a negated range so that NaN, which fails every comparison, is refused too.
      if (typeof ms !== "number" || !(ms >= 0 && ms <= WAIT_MAX_MS)) return null;
      return { verb, ms: Math.round(ms), ...note };
    default:
      return null;
  }
}

/** Returns nothing for a step that expects nothing, and null for a malformed one. */
function readExpect(given: unknown): { expect?: UnknownRecord } | null {
  if (given === undefined) return {};
  if (!isRecord(given)) return null;
  const { appears, disappears } = given;
  const expect: UnknownRecord = {};
  if (appears !== undefined) {
    if (typeof appears !== "string" || CONTROL_RE.test(appears)) return null;
    // Cut rather than refused when long: 100 letters become 80. Blank text is malformed.
    const label = cutText(appears.trim(), APPEARS_MAX);
    if (!label) return null;
    expect["appears"] = label;
  }
  if (disappears !== undefined) {
    if (!isLabel(disappears)) return null;
    expect["disappears"] = disappears;
  }
  // An empty record counts as expecting nothing, not as malformed.
  return Object.keys(expect).length > 0 ? { expect } : {};
}
