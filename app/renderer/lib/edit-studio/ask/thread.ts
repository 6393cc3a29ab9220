/**
 * NAME     thread: keeps the conversation about an edit, and the words and changes that aren't sent yet
 * PURPOSE  What the user was doing outlasts a reload of the page.
 * NOTES    The conversation is kept for as long as the window is open, words that aren't sent and changes made by
 *          hand until the app quits: the window's browsing session is in memory only. What can't be read back is
 *          dropped.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { isRecord, type UnknownRecord } from "#page/lib/common/records.ts";
import { toText } from "#page/lib/common/to-text.ts";
import { readPending } from "../hand-edits/index.ts";
import { type Hands, noHands, type PageState } from "../shell/page-state.ts";
import type { MadeEditView } from "../studio-state.ts";
import type { Message, Tone } from "../view/index.ts";

export const ASK_KEY = "ask.field";
export const CHANGE_TAKEN = "Moxel has your change on its card";
const CHANGE_LEFT = "Your edit is as it was.";
const HANDS_LEFT = "Your edit is as it was. Your own changes are still on the timeline.";

const STORAGE_KEY = "edit-studio:conversation";
/** Each edit has its own. */
const HANDS_KEY = "edit-studio:by-hand:";
const MAX_KEPT = 60;
const TONES: readonly Tone[] = ["done", "notice", "held", "error"];

export function saveThread({ thread, threadFor, seenVersion, typed, hands }: PageState): void {
  const kept = {
    thread: thread.slice(-MAX_KEPT),
    for: threadFor,
    seen: seenVersion,
    ask: typed.get(ASK_KEY) ?? "",
  };
  attempt(() => sessionStorage.setItem(STORAGE_KEY, JSON.stringify(kept)));
  if (threadFor === null) return;
  const { base, pending, sent, isUnanswered, sending } = hands;
  const made = sending
    ? { base, pending: [], sent: pending, isUnanswered: true }
    : { base, pending, sent, isUnanswered };
  const unsent = JSON.stringify({ ...made, ask: kept.ask });
  attempt(() => localStorage.setItem(HANDS_KEY + threadFor, unsent));
}

function readUnsent(edit: string): UnknownRecord {
  const kept: unknown = attempt(() => JSON.parse(localStorage.getItem(HANDS_KEY + edit) ?? "null"));
  return isRecord(kept) ? kept : {};
}

/** For an edit that the window no longer shows. Newer words of its own stay. */
export function keepUnsent(edit: string, ask: string): void {
  const kept = readUnsent(edit);
  if (toText(kept["ask"])) return;
  attempt(() => localStorage.setItem(HANDS_KEY + edit, JSON.stringify({ ...kept, ask })));
}

function readHands({ base, pending, sent, isUnanswered }: UnknownRecord): Hands {
  return {
    ...noHands(versionIn(base)),
    pending: readPending(pending),
    sent: readPending(sent),
    isUnanswered: isUnanswered === true,
  };
}

export function readThread(state: PageState): void {
  const kept: unknown = attempt(() => JSON.parse(sessionStorage.getItem(STORAGE_KEY) ?? "null"));
  if (!isRecord(kept) || !Array.isArray(kept["thread"])) return;
  const { thread, for: about, seen, ask } = kept;
  state.thread = thread.flatMap(readMessage).slice(-MAX_KEPT);
  state.threadFor = typeof about === "string" ? about : null;
  state.seenVersion = versionIn(seen);
  if (typeof ask === "string" && ask) state.typed.set(ASK_KEY, ask);
  if (state.threadFor !== null) state.hands = readHands(readUnsent(state.threadFor));
}

const versionIn = (value: unknown) => (Number.isInteger(value) ? Number(value) : null);

function readMessage(message: unknown): Message[] {
  const { who, text, tone, version } = isRecord(message) ? message : {};
  if ((who !== "me" && who !== "moxel") || typeof text !== "string" || !text) return [];
  const known = TONES.find((it) => it === tone);
  const opened = versionIn(version);
  return [
    { who, text, ...(known && { tone: known }), ...(opened !== null && { version: opened }) },
  ];
}

export function keep(state: PageState, message: Message): void {
  state.thread.push(message);
  saveThread(state);
}

/** Takes what waits over to the version that is shown now. What doesn't fit there is left out. */
type CarryOver = (hands: Hands) => Pick<Hands, "pending" | "typed">;

/** Follows the version that is shown. Moxel tells of each newer one once. */
export function threadVersion(
  state: PageState,
  { id, revision }: MadeEditView,
  carryOver: CarryOver,
): void {
  if (state.threadFor !== id) {
    state.thread = [];
    state.threadFor = id;
    state.seenVersion = revision;
    const unsent = readUnsent(id);
    state.hands = readHands(unsent);
    state.typed.set(ASK_KEY, toText(unsent["ask"]));
    saveThread(state);
  } else if (state.seenVersion === null || revision > state.seenVersion) {
    state.seenVersion = revision;
    const text = `Version ${revision} is ready.`;
    keep(state, { who: "moxel", text, tone: "done", version: revision });
  }
  const { left, replaced } = state.st?.ask ?? {};
  if (left && state.thread.at(-1)?.text === CHANGE_TAKEN)
    keep(state, { who: "moxel", text: CHANGE_LEFT, tone: "notice" });
  if (state.hands.base !== revision) leaveVersion(state, revision, carryOver);
  else if (left || replaced || isRefused(state)) takeBack(state);
}

/** The page that sent the changes has missed the answer. */
const isRefused = ({ st, hands }: PageState): boolean =>
  hands.isUnanswered && !st?.ask?.busy && !st?.ask?.asked;

/**
 * After a no to the price, or a change that failed or was replaced. Newer changes may touch the same words, so they
 * stay alone.
 */
function takeBack(state: PageState): void {
  const { hands } = state;
  if (hands.sent.length === 0) return;
  const isAlone = hands.pending.length === 0;
  if (isAlone) hands.pending = hands.sent;
  hands.sent = [];
  hands.isUnanswered = false;
  keep(state, { who: "moxel", text: isAlone ? HANDS_LEFT : CHANGE_LEFT, tone: "notice" });
}

function leaveVersion(state: PageState, revision: number, carryOver: CarryOver): void {
  const { hands } = state;
  state.hands = noHands(revision);
  const before = waitingIn(hands);
  // Undo and Redo leave them behind on purpose.
  if (before === 0 || state.travelling) return saveThread(state);
  const kept = carryOver(hands);
  Object.assign(state.hands, kept, { chosen: kept.typed?.id ?? null });
  const lost = before - waitingIn(kept);
  if (lost === 0) return saveThread(state);
  const text =
    lost === before
      ? `Your own changes were for version ${hands.base}. Make them again here.`
      : `${lost} of your own changes didn’t fit version ${revision}. The rest is still on the timeline.`;
  keep(state, { who: "moxel", text, tone: "held" });
}

const waitingIn = ({ pending, typed }: Pick<Hands, "pending" | "typed">): number =>
  pending.length + (typed ? 1 : 0);
