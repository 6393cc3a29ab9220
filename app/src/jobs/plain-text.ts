/**
 * NAME     plain-text: brings a text of the user's into one line
 * PURPOSE  Two texts that look the same compare equal, and have the same length.
 */
import { clockTime } from "#page/lib/common/wording.ts";

export function plainText(text: string): string {
  return text.normalize("NFC").replace(/\s+/gu, " ").trim();
}

/** Counts code points, not UTF-16 units. */
export function characterCount(text: string): number {
  return Array.from(text).length;
}

/** "0:45", "12:30" or "1:02:05" */
export function clockText(seconds: number): string {
  return clockTime(Math.max(0, Math.round(seconds)));
}
