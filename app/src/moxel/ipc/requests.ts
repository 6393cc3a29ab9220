/**
 * NAME     requests: helpers shared by the walkthrough channels
 * PURPOSE  Reads page arguments and refuses requests consistently.
 * SCOPE    field, refused
 */
import { isRecord } from "#main/shared/values.ts";

/** Returns an empty string when the field is missing or not a string. */
export function field(asked: unknown, name: string): string {
  const value = isRecord(asked) ? asked[name] : null;
  return typeof value === "string" ? value : "";
}

export function refused(reason: string): { ok: false; reason: string } {
  return { ok: false, reason };
}
