/**
 * NAME     requests: what the walkthroughs' channels have in common
 * PURPOSE  a page's argument is read, and a request refused, in one way
 * SCOPE    field, refused
 */
import { isRecord } from "#main/shared/values.ts";

/** Empty when the page sent no such text. */
export function field(asked: unknown, name: string): string {
  const value = isRecord(asked) ? asked[name] : null;
  return typeof value === "string" ? value : "";
}

export function refused(reason: string): { ok: false; reason: string } {
  return { ok: false, reason };
}
