/**
 * NAME     notes-page: the Notes page, with the main process's half
 * PURPOSE  Tests of the page's parts record calls, type, and read what was saved, on fake time.
 * SCOPE    Call useNotesPage at the top of a test file. It works in happy-dom, too.
 */
import { afterEach, beforeEach, vi } from "vitest";
import type { Discussion } from "#main/notetaker/recording/discussion.ts";
import { byId, field } from "#page/app/elements.ts";
import { forgetConversation } from "#page/app/exchanges.ts";
import { startAutoSummary } from "#page/app/listeners/auto-summary.ts";
import { startCaptureState } from "#page/app/listeners/capture-state.ts";
import { startMeetingTurns } from "#page/app/listeners/meeting-turns.ts";
import { startNotes } from "#page/app/notes/index.ts";
import { notes } from "#page/app/notes/state.ts";
import { pageState } from "#page/app/page-state.ts";
import { testFolder } from "../folder.ts";
import { createNotesMain } from "../notes-main.ts";
import { openMainWindow } from "./main-window.chromium.ts";

/** Another one after each launch. */
export let main: ReturnType<typeof createNotesMain>;
const clipboardWrite = vi.fn(async (_text: string) => ({ ok: true }));
let folder: () => string;

export function useNotesPage(): void {
  folder = testFolder();
  beforeEach(async () => {
    vi.useFakeTimers();
    localStorage.clear();
    await launch();
  });
  afterEach(async () => {
    main.stop();
    forgetConversation();
    await settle(60_000);
    vi.useRealTimers();
  });
}

/** Starts the app, with what it has saved. */
export async function launch(): Promise<void> {
  main = createNotesMain(folder);
  Object.assign(main.ov, { clipboardWrite, requestFocus: async () => true });
  await loadPage();
}

/** Also loads it again, while the main process goes on. */
export async function loadPage(): Promise<void> {
  main.forgetListeners();
  openMainWindow({ ov: main.ov });
  Object.assign(notes, {
    notesText: "",
    notesLoaded: false,
    notesPainted: "",
    aiNotesText: "",
    aiNotesEdited: false,
    sessionTurns: [],
    ntSpeakers: [],
    acctEpoch: null,
  });
  pageState.windowOpen = true;
  byId("page-notes").hidden = false;
  startNotes();
  startMeetingTurns();
  startAutoSummary();
  await startCaptureState();
  await settle();
}

/** Lets time pass, and everything that is due then. */
export async function settle(ms = 0): Promise<void> {
  await vi.advanceTimersByTimeAsync(ms);
}

/** Each recording has a start time of its own. */
export async function start(): Promise<Discussion> {
  await settle(1_000);
  return main.start();
}

/** Records a call in which somebody else says `lines`. */
export async function call(...lines: string[]): Promise<Discussion> {
  const discussion = await start();
  for (const line of lines) {
    await settle(1);
    main.say(line);
  }
  return discussion;
}

export const click = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();
/** Clicks, and waits for what it does. */
export async function press(selector: string): Promise<void> {
  click(selector);
  await settle();
}
export function typeInto(id: string, text: string): void {
  field(id).value = text;
  field(id).dispatchEvent(new Event("input"));
}
export const typeThoughts = (text: string) => typeInto("notes-body", text);

export async function openOldest(): Promise<void> {
  await press("#nt-tab-sessions");
  await press(".nt-session:last-child .nt-open");
}
export async function restoreOldest(): Promise<void> {
  await openOldest();
  document.querySelector<HTMLElement>(".nt-detail-bar .ot-btn:last-child")?.focus();
  await press(".nt-detail-bar .ot-btn:last-child");
}

/** What was copied last. */
export const copied = () => clipboardWrite.mock.lastCall?.[0] ?? "";
/** A summary is marked as new. */
export const isMarked = () => !byId("notes-dot").hidden || !!document.querySelector(".has-new");
