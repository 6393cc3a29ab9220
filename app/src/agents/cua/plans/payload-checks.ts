/**
 * NAME     payload-checks: whether a held text may be typed over a selection, and in which parts
 * PURPOSE  A rewrite replaces the text that the user asked about, and nothing else.
 * SCOPE    sameSelection, payloadProblem, typeChunks, rewriteRows; pure
 */
import { typeChunks as splitAtLetters } from "#main/platform/windows/type-chunks.ts";
import type { AxSelection } from "#main/screen/ax/reader/types.ts";
import { isSameData, sha256 } from "#main/shared/values.ts";

export const REWRITE_TAPE_TITLE = "Rewrite";
const REWRITE_ROW = "Typing the rewrite";
const PART_MAX_LENGTH = 1000;

/** A rewrite, and the selection that it was written for. */
export interface TypePayload {
  /** The user's words, trimmed. */
  readonly task: string;
  readonly text: string;
  readonly pid: number;
  readonly app: string;
  readonly role: string;
  readonly field: NonNullable<AxSelection["field"]> | null;
  /** SHA-256 of the selected text. */
  readonly hash: string;
}

export type SelectionNow = Pick<
  AxSelection,
  "available" | "granted" | "pid" | "role" | "field" | "text" | "secure" | "truncated"
>;
type Moved = "unread" | "secure" | "app" | "field" | "text";

/** Returns how the selection has moved, or null if it is still the held one. */
export function sameSelection(held: TypePayload, now: SelectionNow | null): Moved | null {
  const moved = sameField(held, now);
  if (moved || !now) return moved;
  // Two fields without ids can hold the same words.
  if (!isSameData(held.field?.frame ?? null, now.field?.frame ?? null)) return "field";
  return !now.truncated && sha256(now.text) === held.hash ? null : "text";
}

/** Ignores the field's frame, which grows as text is typed into it. */
export function sameField(held: TypePayload, now: SelectionNow | null): Moved | null {
  if (!now?.available || !now.granted) return "unread";
  if (now.secure) return "secure";
  if (now.pid !== held.pid) return "app";
  const identity = ({ role, field }: TypePayload | SelectionNow) => [
    role,
    field?.id ?? "",
    field?.window ?? null,
  ];
  return isSameData(identity(held), identity(now)) ? null : "field";
}

/** Returns why the text cannot be typed, or an empty string. A line break can send a message. */
export function payloadProblem(text: string, { newlineOk }: { newlineOk: boolean }): string {
  if (!text.trim()) return "empty";
  if (/[\n\u2028\u2029]$/.test(text)) return "trailing-line-break";
  if (!newlineOk && /[\n\u2028\u2029]/.test(text)) return "line-break";
  return /(?!\n)\p{Cc}|\p{Bidi_Control}|\p{Cs}/u.test(text) ? "control-character" : "";
}

export const typeChunks = (text: string): string[] => splitAtLetters(text, PART_MAX_LENGTH);

/** The tape's rows, which never quote the text. */
export function rewriteRows(parts: number): string[] {
  if (parts === 1) return [REWRITE_ROW];
  return Array.from({ length: parts }, (_, at) => `${REWRITE_ROW} (${at + 1} of ${parts})`);
}
