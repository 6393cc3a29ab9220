/**
 * NAME     scrub: makes outside text safe to place inside a text for a model
 * PURPOSE  A label or file line must not reorder or hide text, or close its untrusted-data block early.
 * SCOPE    scrub; pure
 */
import { toText } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

/** Control, format and unpaired surrogate characters, and the supplementary variation selectors. */
const UNSAFE_RE = /[\p{Cc}\p{Cf}\p{Cs}\u{E0100}-\u{E01EF}]/gu;
const BLOCK_MARKER_RE = /<<<|>>>/g;

/** Returns one line of visible text, at most `max` UTF-16 units long. */
export function scrub(value: unknown, max: number): string {
  const line = toText(value)
    .normalize("NFKC")
    .replace(UNSAFE_RE, " ")
    .replace(BLOCK_MARKER_RE, " ")
    .replace(/\s+/gu, " ")
    .trim();
  if (line.length <= max) return line;
  return max < 1 ? "" : `${cutText(line, max - 1)}…`;
}
