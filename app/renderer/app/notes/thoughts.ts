/**
 * NAME     thoughts: the box for the user's own words
 * PURPOSE  Every word is stored as it is typed, for the account in which it was typed.
 * SCOPE    bindThoughts, ntPaintThoughts, ntSyncThoughts, typedForNext, scheduleNotesSave, saveThoughtsNow,
 *          dropThoughtsSave, showThoughtsStatus
 */
import { NotesThoughts } from "#page/lib/notetaker/notes-thoughts.ts";
import { createLog } from "#page/lib/common/log.ts";
import { byId, field } from "../elements.ts";
import { noteChange } from "./saved/autosave.ts";
import { notes } from "./state.ts";

const SAVE_MS = 700;
const SAVED_MS = 1_200;

const log = createLog("notes");

/** The save that waits for a pause in typing. Its text belongs to the account in which it was typed. */
let pending: { timer: number; send: () => Promise<void> } | null = null;

export function bindThoughts(): void {
  field("notes-body").addEventListener("input", takeBox);
}

export function ntPaintThoughts(): void {
  field("notes-body").value = notes.notesText;
  notes.notesPainted = notes.notesText;
}

/** Takes over what reached the box without an event, as dictation can. */
export function ntSyncThoughts(): void {
  const { notesText: held, notesPainted: painted } = notes;
  const { fromBox } = NotesThoughts.keptThoughts({ box: field("notes-body").value, held, painted });
  if (fromBox) takeBox();
}

function takeBox(): void {
  notes.notesText = field("notes-body").value;
  noteChange();
  scheduleNotesSave();
}

/**
 * What was typed since the last stop may be for the next recording. Without a recording, that is all of it. Nobody can know
 * which of the two discussions it was meant for, so it is in both.
 */
export function typedForNext(): string {
  const { held, notesText } = notes;
  if (!held.atStop) return notesText;
  return linesWithout(notesText, held.atStop.thoughts);
}

/** Each line takes one away, so that blank lines and repeated headings stay where they are. */
export function linesWithout(text: string, without: string): string {
  const known = without ? without.split("\n") : [];
  const isNew = (line: string) => {
    const at = known.indexOf(line);
    if (at >= 0) known.splice(at, 1);
    return at < 0;
  };
  return text.split("\n").filter(isNew).join("\n").trim();
}

/** Stores the thoughts for the recording under way or the next one. Those of an earlier one are in its record, once it is saved. */
export function scheduleNotesSave(): void {
  dropThoughtsSave();
  showThoughtsStatus("Saving…");
  const { acctEpoch, held, notesText } = notes;
  const thoughts = held.isSaved ? typedForNext() : notesText;
  const send = async () => {
    const answer = await window.ov.notesSet(thoughts, acctEpoch ?? NaN).catch((error: unknown) => {
      log.warn("the thoughts were not saved:", error);
      return null;
    });
    if (pending) return; // a newer text is on its way
    const { text, failed } = NotesThoughts.saveStatus(answer);
    showThoughtsStatus(text);
    if (failed) return;
    window.setTimeout(() => {
      if (byId("notes-status").textContent === text) showThoughtsStatus("");
    }, SAVED_MS);
  };
  pending = { send, timer: window.setTimeout(() => void saveThoughtsNow(), SAVE_MS) };
}

export async function saveThoughtsNow(): Promise<void> {
  const waiting = pending;
  dropThoughtsSave();
  await waiting?.send();
}

export function dropThoughtsSave(): void {
  window.clearTimeout(pending?.timer);
  pending = null;
}

export function showThoughtsStatus(text: string): void {
  const status = byId("notes-status");
  // Rewriting it at every key press would make the browser's undo take back one letter at a time.
  if (status.textContent !== text) status.textContent = text;
}
