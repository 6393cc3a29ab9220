/**
 * NAME     undo-delete: offers to bring back discussions that were just deleted
 * PURPOSE  Their files are gone at once, so nothing can find them. Only this page's memory holds them, for a few seconds.
 * SCOPE    offerUndo, forgetDeleted
 */
import type { SavedSession } from "#bridge/types/notes.ts";
import { clearNotice, showStatus } from "../../status.ts";
import { restoreRecord } from "./saving.ts";
import { notes } from "../state.ts";

const UNDO_MS = 20_000;
const NOTICE = "notes-deleted";

/** One notice brings back all of them, since a second deletion replaces the notice of the first. */
let deleted: SavedSession[] = [];
let timer = 0;

/** `restored` is called once the discussions are stored again. */
export function offerUndo(record: SavedSession, restored: () => unknown): void {
  deleted.push(record);
  const count = deleted.length;
  offer(count === 1 ? "Discussion deleted." : `${count} discussions deleted.`, restored);
}

/** Also call it when another account is in use. */
export function forgetDeleted(): void {
  window.clearTimeout(timer);
  deleted = [];
  clearNotice(NOTICE);
}

function offer(message: string, restored: () => unknown, failed = false): void {
  window.clearTimeout(timer);
  timer = window.setTimeout(forgetDeleted, UNDO_MS);
  showStatus(message, {
    ...(failed && { kind: "error" }),
    action: { label: failed ? "Try Again" : "Undo", run: () => undo(restored) },
    key: NOTICE,
  });
}

async function undo(restored: () => unknown): Promise<void> {
  const records = deleted;
  const { acctEpoch } = notes;
  forgetDeleted();
  const isStored = await Promise.all(records.map(restoreRecord));
  if (acctEpoch !== notes.acctEpoch) return;
  const lost = records.filter((_record, at) => !isStored[at]);
  if (lost.length > 0) {
    deleted.push(...lost);
    offer("Couldn’t bring the discussion back.", restored, true);
  }
  await restored();
}
