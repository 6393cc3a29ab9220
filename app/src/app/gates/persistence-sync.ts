/**
 * NAME     persistence-sync: whether start-up renews the item that brings the app back
 * PURPOSE  settings that could not be read are no reason to take the user's item away
 * SCOPE    persistenceOp, asked once at start-up
 */
import { isRecord } from "#main/shared/values.ts";

/** Null leaves the item as it is. */
export function persistenceOp(
  store: { getSettings(): unknown; keyPending?(): boolean } | null,
): { on: boolean } | null {
  try {
    const settings = store?.getSettings();
    const isPending = store?.keyPending?.() ?? false; // each read sets it afresh
    if (isPending || !isRecord(settings) || settings["_corrupt"] === true) return null;
    return { on: Boolean(settings["backgroundPersistence"]) };
  } catch {
    return null;
  }
}
