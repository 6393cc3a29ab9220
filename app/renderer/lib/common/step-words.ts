/**
 * NAME     step-words: says in words what a step of the agent does
 * PURPOSE  The main window and the main process agree on each step's words, and on whether it must be approved.
 * SCOPE    Exports stepWords, consequential, countdownAllowed and oneLine. Pure.
 * NOTES    Steps cross the bridge, so every field may hold anything.
 */
import { cutText } from "./cut-text.ts";
import { toText } from "./to-text.ts";

/** The fields that the card reads of a step. */
export interface StatedStep {
  readonly verb: string;
  readonly target?: unknown;
  readonly text?: unknown;
  readonly keys?: unknown;
  readonly direction?: unknown;
  readonly url?: unknown;
}

const TYPE_SHOWN = 44;
const PLACE_MAX = 60;

/** Names keys by their spec, which is what `consequential` reads. Cards show them in the user's words. */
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

/** Bidirectional controls could make the row read differently from what runs. */
export const oneLine = (value: unknown): string =>
  toText(value)
    .replace(/\p{Bidi_Control}/gu, "")
    .replace(/\s+/g, " ")
    .trim();
