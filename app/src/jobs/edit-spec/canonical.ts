/**
 * NAME     canonical: gives equal specs the same text and hash
 * PURPOSE  The user's approval is bound to exactly the choices that were shown.
 */
import { isRecord, sha256 } from "#main/shared/values.ts";
import type { EditSpec } from "./types.ts";

/** JSON with the keys of every object sorted. */
export function canonical(spec: EditSpec): string {
  return JSON.stringify(spec, (_, value: unknown) =>
    isRecord(value)
      ? Object.fromEntries(Object.entries(value).toSorted(([a], [b]) => (a < b ? -1 : 1)))
      : value,
  );
}

export function specHash(spec: EditSpec): string {
  return sha256(canonical(spec));
}
