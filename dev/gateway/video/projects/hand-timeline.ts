/**
 * NAME     hand-timeline: what the user cut by hand in their own editor
 * PURPOSE  A change is made on top of the user's own, never over it.
 * SCOPE    namesHands, timelineOf a step's facts, and cutByHand
 */
import { gunzipSync } from "node:zlib";
import type { Rational } from "#main/editing/fcp/media-time.ts";
import { isRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import type { HandEdits } from "../edit/cuts.ts";
import type { Delivered } from "../edit/delivered.ts";
import { playedIn } from "./own-project.ts";

const HANDS =
  /\bmy (?:own )?(?:edits|changes|cuts)\b|\bby hand\b|\bi (?:cut|trimmed|changed|removed|moved)\b/i;
const MAX_BYTES = 8 * 1024 * 1024;

/** The change speaks of the user's own edits. */
export const namesHands = (words: unknown): boolean => HANDS.test(String(words));

/** The user's export, gzipped and in base64. Null when it was not read back. */
export function timelineOf(facts: UnknownRecord | undefined): string | null {
  const [fact] = Object.values(facts ?? {}).filter(isRecord);
  return fact ? toText(fact["gz_b64"]) : null;
}

export function unpacked(timeline: string): string {
  const packed = Buffer.from(timeline, "base64");
  return gunzipSync(packed, { maxOutputLength: MAX_BYTES }).toString();
}

/** The words that the edit keeps and the user's timeline doesn't. Null when that timeline can't be read. */
export function cutByHand(
  timeline: string,
  { params, recording, kept }: Delivered,
): HandEdits["cut"] | null {
  const seconds = ({ num, den }: Rational) => num / den;
  const played = playedIn(unpacked(timeline), params)?.map(({ from, to }) => ({
    from: seconds(from),
    to: seconds(to),
  }));
  if (!played) return null;
  const { num, den } = recording.rate;
  const isIn = (spans: readonly { from: number; to: number }[], at: number) =>
    spans.some(({ from, to }) => at >= from && at < to);
  const cut: HandEdits["cut"] = [];
  for (const [index, { start, end }] of recording.words.entries()) {
    const middle = (start + end) / 2;
    if (!isIn(kept, (middle * num) / den) || isIn(played, middle)) continue;
    const last = cut.at(-1);
    if (last?.last === index - 1) last.last = index;
    else cut.push({ first: index, last: index, why: "you cut it" });
  }
  return cut;
}
