/**
 * NAME     text: names, times and lists as a card says them
 */
import { clockText as clock } from "#main/jobs/plain-text.ts";
import { isNumber, toText } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

export { capitalised, listed } from "#page/lib/common/wording.ts";

const MAX_NAME = 60;
const ASK_MAX = 40;

const CONTROLS = /[\u0000-\u001f\u007f-\u009f\u2028\u2029]/g; // eslint-disable-line no-control-regex
const INVISIBLE = /[\u00ad\u200b-\u200f\u202a-\u202e\u2060-\u2069\ufeff]/g;

/** One printable line of what the screen, a file or the engine says. */
export function cleanName(label: unknown, max = MAX_NAME): string {
  const line = toText(label ?? "")
    .replace(CONTROLS, " ")
    .replace(INVISIBLE, "")
    .replace(/[<>]/g, " ")
    .replace(/\s+/g, " ")
    .trim();
  return cutText(line, max).trim();
}

/** "2:09" */
export function clockText(seconds: unknown): string | null {
  return isNumber(seconds) && seconds >= 0 ? clock(Math.floor(seconds)) : null;
}

/** "about 3 min", or "" when there is no time. */
export function minutesText(seconds: unknown): string {
  if (!isNumber(seconds) || seconds <= 0) return "";
  return seconds < 60 ? "under a minute" : `about ${Math.round(seconds / 60)} min`;
}

/** Typographic quotes, as the app's own texts have them. */
export function curl(text: string): string {
  return text
    .replace(/(^|[\s(“‘])"/g, "$1“")
    .replace(/"/g, "”")
    .replace(/(^|[\s(“])'/g, "$1‘")
    .replace(/'/g, "’");
}

/** Cut at a word, with "…". */
export function shortened(text: string, max: number): string {
  if (text.length <= max) return text;
  const cut = text.slice(0, Math.max(0, max - 1));
  const atWord = cut.replace(/\s+\S*$/, "");
  return `${(atWord || cut).replace(/[\s,;:.]+$/, "")}…`;
}

export function askText(ask: unknown): string {
  return shortened(curl(cleanName(ask, 400)), ASK_MAX);
}

/** A project's name without the tag of its version. */
export function movieName(name: unknown, max = MAX_NAME): string {
  return shortened(cleanName(name, 300).replace(/ \(Ottervale r\d+\)/, ""), max);
}

/** "24 fps", "29.97 fps" */
export function rateText(rate: { num: number; den: number } | null | undefined): string {
  if (!rate || !(rate.num > 0) || !(rate.den > 0)) return "";
  return `${Math.round((rate.num / rate.den) * 100) / 100} fps`;
}
