/**
 * NAME     mark: records on disk that a confirmed deletion may be in progress
 * PURPOSE  A deletion interrupted by a quit is finished at the next start, for that account only.
 * SCOPE    readMark, writeMark, clearMark, settleConfirmed. None of them throws.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { isAccountKey } from "#main/services/settings/namespaces.ts";
import { createLog } from "#main/shared/log.ts";
import { parseRecord } from "#main/shared/values.ts";
import { discardFileSync, writeFileAtomicSync } from "#main/shared/files.ts";

const log = createLog("account");

export const MARK_FILE = "account-deleted.json";

export interface DeleteMark {
  /** "confirmed" was written by older builds, which erased the local folder next. */
  phase: "requested" | "confirmed";
  /** The account's folder key. */
  ns: string;
  /** When it was written, as ISO 8601. */
  at: string | null;
}

export function readMark(folder: string): DeleteMark | null {
  try {
    const { phase, ns, at } = parseRecord(readFileSync(join(folder, MARK_FILE), "utf8")) ?? {};
    if ((phase !== "requested" && phase !== "confirmed") || !isAccountKey(ns)) return null;
    return { phase, ns, at: typeof at === "string" ? at : null };
  } catch {
    return null;
  }
}

export function writeMark(folder: string, ns: string, now: number): boolean {
  if (!isAccountKey(ns)) return false;
  try {
    const mark: DeleteMark = { phase: "requested", ns, at: new Date(now).toISOString() };
    writeFileAtomicSync(join(folder, MARK_FILE), JSON.stringify(mark));
    return true;
  } catch {
    return false;
  }
}

export function clearMark(folder: string): void {
  try {
    discardFileSync(join(folder, MARK_FILE)); // a leftover mark would restart the deletion
  } catch (error) {
    log.error("could not remove the deletion mark:", error);
  }
}

/** Call once at start. Removes only the mark, and returns its folder key. */
export function settleConfirmed(folder: string): string | null {
  const mark = readMark(folder);
  if (mark?.phase !== "confirmed") return null;
  clearMark(folder);
  return mark.ns;
}
