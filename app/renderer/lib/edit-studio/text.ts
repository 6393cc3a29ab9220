/**
 * NAME     text: short texts of the Edit Studio, written the same way everywhere
 */
import { clockTime } from "#page/lib/common/wording.ts";

/** Keeps `max` characters, the last of them "…" when something is missing. */
export function shorten(text: string, max: number): string {
  const characters = Array.from(text);
  if (characters.length <= max) return text;
  return `${characters
    .slice(0, max - 1)
    .join("")
    .trimEnd()}…`;
}

/** "1:05" or "1:02:03", to the nearest second. */
export function clock(seconds: unknown): string {
  return clockTime(Math.max(0, Math.round(Number(seconds) || 0)));
}
