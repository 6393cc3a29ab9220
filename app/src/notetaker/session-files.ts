/**
 * NAME     session-files: the current discussion's context and thoughts, kept across a relaunch
 * PURPOSE  Places the two sealed files in the account's folder, and owns the meeting context in memory.
 * SCOPE    Exports createSessionFiles, for the Notetaker's wire.
 * NOTES    A missing file can still arrive: an earlier build's files move into the account's folder late if another
 *          program holds one of them open at the first sign-in.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { createLog } from "#main/shared/log.ts";
import type { RecapStore } from "./recap-store.ts";

const log = createLog("meeting");

/** The request handlers refuse longer texts. */
export const MAX_MEETING_CONTEXT_BYTES = 16_384;
export const MAX_NOTES_BYTES = 131_072;

export type SessionFiles = ReturnType<typeof createSessionFiles>;

/** `baseDir` is called at every operation: the current account's folder, else the user data folder. */
export function createSessionFiles({
  store,
  baseDir,
}: {
  store: RecapStore;
  baseDir: () => string;
}) {
  const meetingContextPath = () => join(baseDir(), "current-meeting.txt");
  const notesPath = () => join(baseDir(), "current-notes.md");
  let meetingContext = "";
  /** No stored context could be read yet. */
  let isContextUnread = false;
  /** No stored thoughts could be read when the page asked for them, so what it writes lacks any that there are. */
  let unread: { path: string; text: string } | null = null;

  function readNotes(): string {
    const path = notesPath();
    const text = store.readMigrating(path);
    unread = text === "" ? { path, text } : null;
    return text;
  }

  function writeNotes(text: string): boolean {
    const path = notesPath();
    let earlier = "";
    if (unread?.path === path) {
      earlier = unread.text ||= store.readMigrating(path);
      if (earlier === "" && existsSync(path) && !store.setAside(path)) return false;
    }
    const isSaved = store.writeRecap(path, [earlier, text].filter(Boolean).join("\n\n"));
    // Once the file is removed, another can move in.
    if (isSaved && earlier === "") unread = text === "" ? { path, text } : null;
    return isSaved;
  }

  /** Leaves the context as it is when the file is missing, unreadable or too long. */
  function loadMeetingContext(): void {
    const path = meetingContextPath();
    const text = store.readMigrating(path);
    isContextUnread = text === "";
    const bytes = Buffer.byteLength(text);
    if (bytes === 0 || bytes > MAX_MEETING_CONTEXT_BYTES) return;
    meetingContext = text;
    log.debug(`loaded ${bytes} bytes from ${path}`);
  }

  function getMeetingContext(): string {
    if (isContextUnread && meetingContext === "") loadMeetingContext();
    return meetingContext;
  }

  /** Adds the context to a stored one that could not be read when the user typed it. */
  function persistMeetingContext(): boolean {
    const path = meetingContextPath();
    if (isContextUnread && meetingContext !== "") {
      const stored = store.readMigrating(path);
      const both = `${stored}\n\n${meetingContext}`;
      if (stored !== "" && Buffer.byteLength(both) <= MAX_MEETING_CONTEXT_BYTES) {
        meetingContext = both;
        isContextUnread = false;
      } else if (existsSync(path) && !store.setAside(path)) return false;
    }
    const isSaved = store.writeRecap(path, meetingContext);
    // Once the file is removed, another can move in. One that could not be removed must not come back into use.
    if (meetingContext === "") isContextUnread = isSaved;
    else if (isSaved) isContextUnread = false;
    return isSaved;
  }

  /** Older builds kept a second copy of the latest summary, which would outlast its discussion. */
  function removeSummaryCopy(): void {
    store.writeRecap(join(baseDir(), "current-auto-recap.md"), "");
  }

  return {
    removeSummaryCopy,
    meetingContextPath,
    notesPath,
    getMeetingContext,
    setMeetingContext(text: string): void {
      meetingContext = text;
    },
    loadMeetingContext,
    persistMeetingContext,
    readNotes,
    writeNotes,
  };
}
