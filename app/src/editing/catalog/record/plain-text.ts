/**
 * NAME     plain-text: texts, versions and days as catalogs hold them
 */
import { cutText } from "#page/lib/common/cut-text.ts";

const DAY_MS = 86_400_000;
const RECENT_DAYS = 30;

/** One line of at most `max` characters. "" for anything but a text. */
export function plain(value: unknown, max: number): string {
  if (typeof value !== "string") return "";
  return cutText(value.replace(/[\s\p{Cc}]+/gu, " ").trim(), max).trimEnd();
}

export function wordsOf(text: string): Set<string> {
  return new Set(
    text
      .normalize("NFKC")
      .toLowerCase()
      .match(/[\p{L}\p{M}\p{N}]+/gu),
  );
}

/** Orders "1.9" before "1.10". A part counts as the number that it begins with, so that "25.1 beta" follows "25.0". */
export function cmpVersion(a: string, b: string): number {
  const [ours = [], theirs = []] = [a, b].map((version) =>
    version.split(/[.\s]/).map((part) => Number(/^\d+/.exec(part)?.[0] ?? 0)),
  );
  for (let at = 0; at < Math.max(ours.length, theirs.length); at += 1) {
    const apart = (ours[at] ?? 0) - (theirs[at] ?? 0);
    if (apart !== 0) return apart;
  }
  return 0;
}

/** The day in UTC, as "2026-01-05". */
export function dayOf(ms: number): string {
  return new Date(ms).toISOString().slice(0, 10);
}

/** What menus showed counts for 30 days. */
export function menuSeenRecently(day: unknown, nowMs: number): boolean {
  if (typeof day !== "string" || !/^\d{4}-\d\d-\d\d$/.test(day)) return false;
  const days = (Date.parse(dayOf(nowMs)) - Date.parse(day)) / DAY_MS;
  return Math.abs(days) <= RECENT_DAYS;
}
