/**
 * NAME     transcript: the Transcript tab, the whole conversation of the discussion
 * PURPOSE  The view follows the newest line only while the reader is at the bottom.
 * SCOPE    bindTranscript, renderNtTranscript, ntAppendTurn, correctRow, ntNoteDictation, emptyTranscript
 */
import type { CorrectedTurn, LiveTurn, TranscriptTurn } from "#bridge/types/notes.ts";
import { createLog } from "#page/lib/common/log.ts";
import { make } from "#page/lib/dom/make.ts";
import { SpeakerRename } from "#page/lib/notetaker/speaker-rename.ts";
import { TranscriptView } from "#page/lib/notetaker/transcript-view.ts";
import { byId, field } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { ntApplyFind } from "./find.ts";
import { isTabShown, notesOnScreen } from "./screen.ts";
import { hasChip, ntPaintSpeakers, ntRenameLive, onRename } from "./speakers.ts";
import { notes } from "./state.ts";
import { appendRow, ntMarkRow, ntTurnRow } from "./turn-row.ts";

const MAX_DICTATION_MARKS = 500;
const EMPTY = "Nothing captured yet. Start capturing and the conversation lands here.";

const log = createLog("notes");

/** Something arrived that the tab does not show. */
let isStale = false;
/** Counts the reads. Only the latest one is drawn. */
let latest = 0;
let isReading = false;
/** Names that only the call's window gives. The main process does not keep them. */
const screenNames = new Map<number, string>();

export function bindTranscript(): void {
  const pane = byId("nt-transcript");
  field("nt-find").addEventListener("input", () => ntApplyFind());
  const jump = byId("nt-jump");
  jump.addEventListener("click", toNewest);
  pane.addEventListener("scroll", () => {
    if (isAtBottom(pane)) jump.hidden = true;
  });
  onRename((from, to) => {
    // What the user calls a speaker holds on every line, also where the call's window gave another name.
    if (SpeakerRename.isOneVoice(from))
      for (const { speaker, ts } of notes.sessionTurns)
        if (speaker === SpeakerRename.cleanName(to)) screenNames.delete(ts);
    return redrawLines();
  });
}

/** Draws the tab again from the main process's transcript. */
export async function renderNtTranscript(): Promise<void> {
  const mine = ++latest;
  [isReading, isStale] = [true, false];
  ntPaintSpeakers();
  const turns = await readTurns();
  if (mine !== latest) return;
  isReading = false;
  const pane = byId("nt-transcript");
  pane.replaceChildren();
  if (turns.length === 0) pane.append(emptyLine());
  else
    for (const row of TranscriptView.withMarks(turns, notes.ntDictationMarks))
      appendRow(pane, "mark" in row ? markRow(row.mark) : liveRow(row));
  ntApplyFind();
  toNewest();
  refreshTranscript(); // a turn arrived during the read
}

/** A new name keeps the reader's place. */
async function redrawLines(): Promise<void> {
  if (!notesOnScreen() || !isTabShown("transcript")) {
    isStale = true;
    return;
  }
  const pane = byId("nt-transcript");
  const place = isAtBottom(pane) ? null : pane.scrollTop;
  await renderNtTranscript();
  if (place !== null) pane.scrollTop = place;
}

/** Call it when the page comes back on screen. A transcript that has missed nothing keeps the reader's place. */
export function refreshTranscript(): void {
  if (isStale && isTabShown("transcript")) void renderNtTranscript();
}

export function ntAppendTurn(turn: Omit<LiveTurn, "discussion">): void {
  if (turn.screenName) screenNames.set(turn.ts, turn.screenName);
  if (!addRow(() => liveRow(turn), { offerJump: true })) return;
  if (turn.channel !== "you" && !SpeakerRename.isOwnLabel(turn.speaker) && !hasChip(turn.speaker))
    ntPaintSpeakers();
}

/** The words of one line were corrected. */
export function correctRow({ ts, channel, text }: CorrectedTurn): void {
  const row = byId("nt-transcript").querySelector<HTMLElement>(`.tx.${channel}[data-ts="${ts}"]`);
  const words = row?.children[1];
  if (!row || !words) return;
  words.textContent = text;
  ntApplyFind(row);
}

export function ntNoteDictation(): void {
  if (!pageState.listening) return;
  const now = Date.now();
  notes.ntDictationMarks = [...notes.ntDictationMarks, now].slice(-MAX_DICTATION_MARKS);
  addRow(() => markRow(now), { offerJump: false });
}

export function emptyTranscript(): void {
  latest += 1; // a read on its way belongs to what has just left
  isReading = false;
  screenNames.clear();
  isStale = false;
  field("nt-find").value = ""; // it would hide lines of the next discussion
  byId("nt-transcript").replaceChildren(emptyLine());
  ntShowJump(false);
}

export function ntShowJump(show: boolean): void {
  byId("nt-jump").hidden = !show;
}

function liveRow(turn: TranscriptTurn): HTMLElement {
  const screenName = screenNames.get(turn.ts);
  const row = ntTurnRow(
    { ...turn, ...(screenName && { screenName }) },
    {
      async rename(from, to) {
        const isOne = screenName && !SpeakerRename.isOneVoice(from);
        const theirs = isOne
          ? notes.sessionTurns.filter(({ ts }) => screenNames.get(ts) === screenName)
          : [];
        for (const { ts } of [turn, ...theirs]) screenNames.delete(ts);
        await ntRenameLive(from, to, isOne ? { name: screenName, turns: theirs } : undefined);
      },
      repaint: redrawLines,
    },
  );
  row.dataset["ts"] = String(turn.ts);
  row.dataset["startedAt"] = String(turn.startedAt);
  return row;
}

function emptyLine(): HTMLElement {
  return make(document, "p", { class: "logs-empty" }, EMPTY);
}

function markRow(at: number): HTMLElement {
  const row = ntMarkRow();
  row.dataset["startedAt"] = String(at);
  return row;
}

/** Keeps the spoken order, as the main process does. */
function placeRow(pane: HTMLElement, row: HTMLElement): void {
  const startOf = (it: Element) => Number(it.getAttribute("data-started-at"));
  let [block, before] = [pane.lastElementChild, pane.lastElementChild?.lastElementChild];
  while (before && startOf(before) > startOf(row)) {
    if (!before.previousElementSibling) block = block?.previousElementSibling ?? null;
    before = before.previousElementSibling ?? block?.lastElementChild;
  }
  if (before === pane.lastElementChild?.lastElementChild) appendRow(pane, row);
  else if (before) before.after(row);
  else pane.firstElementChild?.prepend(row);
}

/** Returns whether the row was added. If not, the tab is drawn anew when it is next shown. */
function addRow(makeRow: () => HTMLElement, { offerJump }: { offerJump: boolean }): boolean {
  if (isReading || !notesOnScreen() || !isTabShown("transcript")) {
    isStale = true;
    return false;
  }
  const pane = byId("nt-transcript");
  pane.querySelector(".logs-empty")?.remove();
  const follow = isAtBottom(pane);
  const row = makeRow();
  placeRow(pane, row);
  if (row.matches(".tx")) ntApplyFind(row);
  if (follow) toNewest();
  else if (offerJump) ntShowJump(true);
  return true;
}

function isAtBottom({ scrollTop, clientHeight, scrollHeight }: HTMLElement): boolean {
  return TranscriptView.nearBottom(scrollTop, clientHeight, scrollHeight);
}

function toNewest(): void {
  const pane = byId("nt-transcript");
  pane.scrollTop = pane.scrollHeight;
  ntShowJump(false);
}

async function readTurns(): Promise<TranscriptTurn[]> {
  try {
    return await window.ov.ntTranscriptGet();
  } catch (error) {
    log.warn("the transcript was not read:", error);
    return notes.sessionTurns;
  }
}
