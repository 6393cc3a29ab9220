/**
 * NAME     card-text: a plan in words, as its card shows it
 * PURPOSE  What the user approves is what will run, so the main process writes the card from the plan itself.
 * SCOPE    cardText and its parts; stepWords, stepLabel and consequential for one step; pure
 * NOTES    Steps arrive from a page, so every field may hold anything.
 */
import { toText } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { CARD_TEXT_MAX } from "#page/lib/moxel/say-card/limits.ts";
import { keysText } from "../format-keys.ts";

/** The fields that the card reads of a step. */
export interface StatedStep {
  readonly verb: string;
  readonly target?: unknown;
  readonly text?: unknown;
  readonly keys?: unknown;
  readonly direction?: unknown;
  readonly url?: unknown;
}

const TASK_MAX = 500;
const TYPE_SHOWN = 44;
const PLACE_MAX = 60;

export const SUBLINE = {
  review: "Nothing runs until you approve.",
  restaged: "The screen changed. This is the new plan.",
  lane: "A step in Final Cut. Nothing runs until you approve.",
  waiting: "Every step is routine. Nothing runs until you choose.",
} as const;

export const countdownSubline = (seconds: number): string =>
  `Every step is routine. It starts by itself in ${seconds} ${seconds === 1 ? "second" : "seconds"} unless you cancel.`;

// ---- one step -------------------------------------------------------------------------------------------------------

/** Names keys by their spec, which is what `consequential` reads. `stepLabel` shows them to the user. */
export function stepWords(step: StatedStep | null | undefined): string {
  if (!step) return "";
  const target = oneLine(step.target);
  switch (step.verb) {
    case "click":
      return `Click ${target}`;
    case "type":
      return `Type “${typedShown(toText(step.text))}”${target && ` in ${target}`}`;
    case "press":
      return `Press ${oneLine(step.keys)}`;
    case "scroll":
      return `Scroll ${oneLine(step.direction)}`;
    case "wait":
      return "Wait a moment";
    case "open_url":
      return `Open ${placeOf(toText(step.url))}`;
    default:
      return "Next step";
  }
}

export function stepLabel(step: StatedStep | null | undefined): string {
  const keys = step?.verb === "press" ? keysText(toText(step.keys)) : "";
  return keys ? `Press ${keys}` : stepWords(step);
}

// oxlint-disable-next-line no-control-regex -- control characters are what this looks for
const CONTROL_RE = /[\u0000-\u001f\u007f]/;
// oxlint-disable-next-line no-control-regex -- as above
const CONTROLS_RE = /[\u0000-\u001f\u007f]/g;

/** A line break can run or send what stands before it, so it is shown and never dropped. */
function typedShown(text: string): string {
  const shown = text
    .replace(/\r\n|\r|\n/g, "⏎")
    .replaceAll("\t", "⇥")
    .replace(CONTROLS_RE, "\ufffd");
  return shorten(shown, TYPE_SHOWN);
}

/** Returns the address without its scheme, credentials and query. */
function placeOf(address: string): string {
  if (!URL.canParse(address)) return "a web page";
  const { host, pathname } = new URL(address);
  const place = host + (pathname === "/" ? "" : pathname);
  return shorten(place.replace(/\/$/, ""), PLACE_MAX) || "a web page";
}

const shorten = (text: string, max: number): string =>
  text.length > max ? `${cutText(text, max - 1)}…` : text;

const SUBMIT_CHORD = /(?:^|\+)(?:return|enter)$/i;
/** On a Mac, cmd+backspace moves files to the Trash. */
const COMMITS =
  /\b(?:send|delete|forwarddelete|backspace|pay|buy|purchase|confirm|submit|post|book|transfer|checkout)\b/;
const SHOWN_VERBS: ReadonlySet<string> = new Set([
  "click",
  "type",
  "press",
  "scroll",
  "wait",
  "open_url",
]);

/** Whether a step may have an effect that cannot be taken back, or one that its row does not show. */
export function consequential(step: StatedStep): boolean {
  const { verb } = step;
  if (!SHOWN_VERBS.has(verb)) return true;
  if (verb === "press" && SUBMIT_CHORD.test(toText(step.keys).trim())) return true;
  if (verb === "type" && typedHidden(toText(step.text))) return true;
  return COMMITS.test(`${stepWords(step)} ${toText(step.target)}`.toLowerCase());
}

const typedHidden = (text: string): boolean => text.length > TYPE_SHOWN || CONTROL_RE.test(text);

/** Only a plan without any consequential step may start without a press, and only if the user wants that. */
export function countdownAllowed(
  { cua }: { cua: { alwaysApprove: boolean } },
  plan: readonly StatedStep[],
): boolean {
  return cua.alwaysApprove && plan.length > 0 && !plan.some(consequential);
}

// ---- the whole card -------------------------------------------------------------------------------------------------

export function cardText(task: string, subline: string, plan: readonly StatedStep[]): string {
  const labels = plan.map((step) => oneLine(stepLabel(step))).filter(Boolean);
  const head = [askToRun(task), oneLine(subline)].filter(Boolean).join("\n");
  for (let shown = labels.length; shown > 0; shown--) {
    const text = withRows(head, labels, shown);
    if (text.length <= CARD_TEXT_MAX) return text;
  }
  return withRows(head, labels, 0);
}

/** Returns the task as a question. */
export function askToRun(task: string): string {
  const words = oneLine(task).replace(/[.?!]+$/, "");
  const shown = words.length > TASK_MAX ? `${cutText(words, TASK_MAX).trimEnd()}…` : words;
  return `${shown.replace(/^./u, (first) => first.toUpperCase()) || "Run these steps"}?`;
}

/** Never cuts a row. The ones that are left out are counted. */
export function withRows(head: string, labels: readonly string[], shown: number): string {
  const left = labels.length - shown;
  const more = left > 0 ? [`• And ${left} more ${left === 1 ? "step" : "steps"}`] : [];
  return [head, ...labels.slice(0, shown).map((label) => `• ${label}`), ...more].join("\n");
}

/** Bidirectional controls could make the row read differently from what runs. */
export const oneLine = (value: unknown): string =>
  toText(value)
    .replace(/\p{Bidi_Control}/gu, "")
    .replace(/\s+/g, " ")
    .trim();
