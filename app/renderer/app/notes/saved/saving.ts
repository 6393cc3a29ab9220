/**
 * NAME     saving: adds what the user typed and asked to the records of discussions
 * PURPOSE  One save runs at a time, so that two first saves of a discussion never make two records.
 * SCOPE    startSaving, ntSaveDiscussion, saveHeld, savesAnswered, dropPageChanges, hasRefused, forgetRefused,
 *          holdDiscussion, deleteRecord, restoreRecord
 * NOTES    The main process tells the user when nothing can be saved.
 */
import type { SavedSession, SessionNotes } from "#bridge/types/notes.ts";
import { createLog } from "#page/lib/common/log.ts";
import { dropChanges, noteChange, startAutosave } from "./autosave.ts";
import { ntOwnNotes } from "./record-parts.ts";
import { blankDiscussion, type HeldDiscussion, notes } from "../state.ts";

const log = createLog("notes");

/** Discussions whose last save was refused. The autosave tries them again. */
const refused = new Set<HeldDiscussion>();
let last = Promise.resolve();

export function startSaving(): void {
  startAutosave(saveAll);
  notes.held = blankDiscussion();
}

export function ntSaveDiscussion(): Promise<void> {
  dropPageChanges();
  return saveHeld(notes.held);
}

/** Call it when the page's discussion is saved or dropped. Refused ones still wait for the autosave. */
export function dropPageChanges(): void {
  dropChanges();
  if (refused.size > 0) noteChange();
}

export const hasRefused = (): boolean => refused.size > 0;

/** Call when another account is in use: what was refused can't be saved any more. */
export const forgetRefused = (): void => refused.clear();

/** Saves the page's discussion, and the earlier ones that could not be saved. */
async function saveAll(): Promise<void> {
  const earlier = [...refused].filter((held) => held !== notes.held);
  refused.clear();
  await Promise.all([ntSaveDiscussion(), ...earlier.map(saveHeld)]);
}

/** Saves what the discussion holds when its turn comes. Never rejects. */
export function saveHeld(held: HeldDiscussion): Promise<void> {
  const { acctEpoch } = notes;
  const write = () => (held.isDropped ? undefined : save(held, acctEpoch));
  last = last.then(write).catch((error: unknown) => log.warn("a save failed:", error));
  return last;
}

async function save(held: HeldDiscussion, epoch: number | null): Promise<void> {
  const own = held.left ?? ntOwnNotes();
  if (!held.isSaved && !isWorthSaving(own, held)) return;
  const { ov } = window;
  const record = { ...own, ...(held.id !== null && { id: held.id }) };
  const answer = await ov
    .sessionSave({ ...record, ...(epoch !== null && { epoch }) })
    .catch((error: unknown) => log.warn("a discussion was not saved:", error));
  if (!answer?.persisted) {
    if (answer?.reason === "account-changed") return;
    refused.add(held);
    noteChange();
    return;
  }
  refused.delete(held);
  Object.assign(held, { id: answer.id, isSaved: true });
  if (held.isDropped) void deleteRecord(answer.id);
}

/** Thoughts alone wait for the recording that they were typed for. */
function isWorthSaving(own: SessionNotes, { isRecorded }: HeldDiscussion): boolean {
  const { notes: thoughts = "", exchanges = [], aiNotes = "" } = own;
  return exchanges.length > 0 || (aiNotes + (isRecorded ? thoughts : "")).trim() !== "";
}

/** Resolves once every save that has been asked for is answered. Each waits for the one before it. */
export const savesAnswered = (): Promise<void> => last;

/** Makes another discussion the page's own. What the old one adds to its record must be kept first. */
export function holdDiscussion(held = blankDiscussion()): void {
  notes.held = held;
}

/** Returns false if the record is still there. */
export async function deleteRecord(id: string): Promise<boolean> {
  // A later try of its save would bring it back.
  for (const held of refused) if (held.id === id) refused.delete(held);
  try {
    return await window.ov.sessionDelete(id);
  } catch (error) {
    log.warn("a discussion was not deleted:", error);
    return false;
  }
}

/** Takes a deletion back. Returns false if the record could not be written. */
export async function restoreRecord(record: SavedSession): Promise<boolean> {
  const { acctEpoch: epoch } = notes;
  const answer = await window.ov
    .sessionSave({ ...record, ...(epoch !== null && { epoch }) })
    .catch((error: unknown) => log.warn("a deleted discussion was not brought back:", error));
  return answer?.persisted === true;
}
