/**
 * NAME     persistence-sync: decides whether start-up renews the login agent
 * PURPOSE  Unreadable settings must not remove the user's login agent.
 * SCOPE    persistenceOp, asked once at start-up
 */
import { isRecord } from "#main/shared/values.ts";

/** Null leaves the item as it is. */
export function persistenceOp(
  store: { getSettings(): unknown; keyPending?(): boolean } | null,
): { on: boolean } | null {
  try {
    const settings = store?.getSettings();
    const isPending = store?.keyPending?.() ?? false; // updated by each read
    if (isPending || !isRecord(settings) || settings["_corrupt"] === true) return null;
    return { on: Boolean(settings["backgroundPersistence"]) };
  } catch {
    return null;
  }
}
