/**
 * NAME     sessions-list: the list of saved discussions
 * PURPOSE  Each can be opened, copied or deleted. One that cannot be read is still listed, and can be deleted if it is
 *          damaged.
 * SCOPE    renderNtSessions, followSavedSessions, catchUpNtSessions, replaceNtSessions
 */
import type { SessionSummary } from "#bridge/types/notes.ts";
import { createLog } from "#page/lib/common/log.ts";
import { make } from "#page/lib/dom/make.ts";
import { onSinglePress } from "#page/lib/dom/single-press.ts";
import { meetingForOthers } from "#page/lib/notetaker/meeting-markdown.ts";
import { NotesCopy } from "#page/lib/notetaker/notes-copy.ts";
import { TranscriptView } from "#page/lib/notetaker/transcript-view.ts";
import { byId, field } from "../../elements.ts";
import { deleteDiscussion } from "../discussion.ts";
import { isTabShown, notesOnScreen } from "../screen.ts";
import { ntSessionDetail } from "./session-detail.ts";
import { notes } from "../state.ts";
import { offerUndo } from "./undo-delete.ts";

const EMPTY = "No saved discussions yet. Capture one and it lands here.";
const LOCKED = "It can’t be opened right now. Try again later.";
const UNREADABLE = "Another copy of Ottervale saved it, or it is damaged. You can delete it.";

/** Every discussion that is listed must be read, so older ones are listed on request. */
const LIST_STEP = 50;

const log = createLog("notes");

let listed = LIST_STEP;
/** A discussion was saved while the page was hidden. */
let isBehind = false;

export async function renderNtSessions(): Promise<void> {
  isBehind = false;
  const sessions = await window.ov.sessionList(listed).catch((error: unknown) => {
    log.warn("the discussions were not listed:", error);
    return [];
  });
  const now = Date.now();
  const rows = sessions.map((session) => makeRow(session, now));
  const pane = byId("nt-sessions");
  const place = placeOfFocus(pane);
  pane.classList.remove("nt-detail");
  if (isTabShown("sessions")) field("nt-find").hidden = true; // only an open discussion can be searched
  pane.replaceChildren(
    ...(rows.length > 0 ? rows : [make(document, "p", { class: "logs-empty" }, EMPTY)]),
    ...(rows.length >= listed ? [makeOlder()] : []),
  );
  if (place) returnFocus(rows, place);
}

interface Place {
  id: string | undefined;
  row: number;
  button: number;
}

/** Null while the keyboard is not used here. In an open discussion, the place is that discussion's row. */
function placeOfFocus(pane: HTMLElement): Place | null {
  const focused = pane.querySelector(":focus-visible");
  if (!focused) return null;
  if (pane.classList.contains("nt-detail")) return { id: pane.dataset["id"], row: 0, button: 0 };
  const row = [...pane.children].findIndex((it) => it.contains(focused));
  const item = pane.children[row];
  const button = [...(item?.children ?? [])].indexOf(focused);
  return { id: item?.getAttribute("data-id") ?? undefined, row, button };
}

/** In place of a deleted discussion, the next one's title takes the focus, so that a second Return deletes nothing. */
function returnFocus(rows: readonly HTMLElement[], { id, row, button }: Place): void {
  const same = rows.find((it) => it.dataset["id"] === id);
  const next = rows[Math.min(row, rows.length - 1)]?.querySelector(".nt-open:not(:disabled)");
  const found = same?.children[button] ?? next ?? byId("nt-tab-sessions");
  if (found instanceof HTMLElement) found.focus();
}

/** A new discussion joins the list at once while the user is looking at it, and a new summary appears. */
export function followSavedSessions(): void {
  window.ov.on("session:saved", ({ id }) => noteSaved(id));
}

function noteSaved(id: string): void {
  if (notesOnScreen()) refreshNtSessions();
  else isBehind = true;
  const pane = byId("nt-sessions");
  const isOpen = pane.classList.contains("nt-detail") && pane.dataset["id"] === id;
  const isNaming = pane.querySelector("input:focus") !== null;
  if (isOpen && !isNaming) void ntSessionDetail(id, renderNtSessions);
}

/** Call as the page comes on screen. A list that is up to date stays, or a click on it could be lost. */
export function catchUpNtSessions(): void {
  if (isBehind) refreshNtSessions();
}

function refreshNtSessions(): void {
  const isOpen = byId("nt-sessions").classList.contains("nt-detail");
  if (notesOnScreen() && isTabShown("sessions") && !isOpen) void renderNtSessions();
}

/** Call when another account is in use. Not even an open discussion of the previous one stays, since it could be restored. */
export function replaceNtSessions(): void {
  listed = LIST_STEP;
  byId("nt-sessions").replaceChildren();
  void renderNtSessions();
}

function makeOlder(): HTMLElement {
  const button = make(
    document,
    "button",
    { type: "button", class: "ot-btn is-quiet nt-older" },
    "Show older",
  );
  onSinglePress(button, () => {
    listed += LIST_STEP;
    void renderNtSessions();
  });
  return button;
}

function makeRow(session: SessionSummary, now: number): HTMLElement {
  const { id, locked, turnCount } = session;
  const { title, when, opens, actions } = TranscriptView.sessionRow(session, { now });
  const open = make(
    document,
    "button",
    {
      type: "button",
      class: "nt-open",
      disabled: !opens,
      "data-tip": opens ? null : locked ? LOCKED : UNREADABLE,
    },
    // Calls stand out from what was only asked, of which there is more.
    make(document, turnCount > 0 ? "b" : "span", {}, title),
    when ? make(document, "small", {}, when) : null,
  );
  open.addEventListener("click", () => void ntSessionDetail(id, renderNtSessions));
  const buttons = actions.map((action) => (action === "copy" ? copyButton(id) : deleteButton(id)));
  return make(document, "div", { class: "nt-session", "data-id": id }, open, ...buttons);
}

function copyButton(id: string): HTMLElement {
  const button = NotesCopy.button(document);
  button.classList.add("ot-icon");
  const read = async () => meetingForOthers(await window.ov.sessionLoad(id));
  button.addEventListener("click", () => void NotesCopy.run(button, window.ov, read));
  return button;
}

async function deleteRow(id: string): Promise<void> {
  const { acctEpoch } = notes;
  const record = await deleteDiscussion(id);
  await renderNtSessions();
  if (record && acctEpoch === notes.acctEpoch) offerUndo(record, () => showRestored(id));
}

/** The notice that had the focus is gone. */
async function showRestored(id: string): Promise<void> {
  if (byId("nt-sessions").classList.contains("nt-detail")) return;
  await renderNtSessions();
  const rows = [...byId("nt-sessions").querySelectorAll<HTMLElement>(".nt-session")];
  rows
    .find((row) => row.dataset["id"] === id)
    ?.querySelector<HTMLElement>(".nt-open")
    ?.focus();
}

function deleteButton(id: string): HTMLElement {
  const words = "Delete this discussion";
  const button = make(
    document,
    "button",
    { type: "button", class: "ot-icon nt-delete", "data-tip": words, "aria-label": words },
    "✕",
  );
  onSinglePress(button, () => void deleteRow(id));
  return button;
}
