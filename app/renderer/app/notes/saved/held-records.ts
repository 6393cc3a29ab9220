/**
 * NAME     held-records: changes a saved discussion that the page still writes
 * PURPOSE  The next save rewrites such a record from the page's copy, so the copy changes too.
 * SCOPE    ntRenameHeld and ntDismissHeld, for the view of a saved discussion. Each resolves to true if the page wrote
 *          the record.
 */
import type { SavedSession } from "#bridge/types/notes.ts";
import { NotesDiscussion } from "#page/lib/notetaker/discussion/index.ts";
import { SpeakerRename } from "#page/lib/notetaker/speaker-rename.ts";
import { saveHeld } from "./saving.ts";
import { dismissLive, ntRenameLive } from "../speakers.ts";
import { type HeldDiscussion, notes } from "../state.ts";

export async function ntRenameHeld(
  record: SavedSession,
  from: string,
  to: string,
): Promise<boolean> {
  if (isOnPage(record)) return (await ntRenameLive(from, to)) !== null;
  const held = earlierOf(record);
  if (!held?.parts) return false;
  const { parts } = held;
  (held.renamed ??= []).push({ from, to });
  SpeakerRename.renameTurns(parts.turns, from, to);
  const speakers = SpeakerRename.speakersOf(parts.turns);
  parts.summary = SpeakerRename.renameInText(parts.summary, from, to, speakers);
  parts.speakers = SpeakerRename.withoutSuggestion(parts.speakers, from);
  // `record` can be older than what the page has heard since.
  return (await saveHeld(held)) !== null;
}

export async function ntDismissHeld(record: SavedSession, label: string): Promise<boolean> {
  const suggestion = record.speakerSuggestions?.find((it) => it.label === label);
  if (!suggestion) return false;
  if (isOnPage(record)) return (await dismissLive(suggestion)) !== null;
  const held = earlierOf(record);
  if (!held?.parts) return false;
  held.parts.speakers = SpeakerRename.withoutSuggestion(held.parts.speakers, label);
  held.discussion = NotesDiscussion.withDismissal(held.discussion, suggestion);
  return (await saveHeld(held)) !== null;
}

function isOnPage(record: SavedSession): boolean {
  return NotesDiscussion.heldBy(record, notes.held.discussion, null) === "page";
}

function earlierOf(record: SavedSession): HeldDiscussion | undefined {
  return notes.earlier.find(({ discussion }) => discussion.id === record.id);
}
