/**
 * NAME     meeting-context: an agenda that frames the answers and notes of the current conversation
 * PURPOSE  It applies until it is cleared, also after a restart.
 * SCOPE    bindMeetingContext, refreshMeetingContext; the row is on the Notetaker page
 */
import { createLog, noAnswerIn } from "#page/lib/common/log.ts";
import { onAccountChange } from "../account/account-change.ts";
import { byId, field } from "../elements.ts";
import { clearNotice, showStatus } from "../status.ts";

const log = createLog("meeting");
const noAnswer = noAnswerIn(log);
const DEFAULT_MAX_BYTES = 16_384;
const ALMOST_FULL = 0.9;
const IN_USE = "Context for this conversation set. It applies until you clear it.";
/** Names the notice that the context is in use, which must not outlast the context. */
const KEY = "meeting-context";
const NOT_KEPT = "Context set, but it couldn’t be saved. It applies until Ottervale closes.";

/** The box holds text that is not in use yet. */
let isEdited = false;
let reading = 0;

export function bindMeetingContext(): void {
  field("mc-text").addEventListener("input", () => (isEdited = true));
  byId("mc-use").addEventListener("click", () => void use());
  byId("mc-clear").addEventListener("click", () => void clear());
  // At once, so that no text can be used for the next account.
  onAccountChange(() => {
    reading += 1;
    isEdited = false;
    field("mc-text").value = "";
    clearNotice(KEY);
  });
}

/** Never rejects. A status that cannot be read leaves the row as it was. */
export async function refreshMeetingContext(): Promise<void> {
  const mine = ++reading;
  const status = await window.ov.meetingStatus().catch(noAnswer);
  if (!status || mine !== reading) return;
  if (!isEdited) field("mc-text").value = status.text;
  byId("mc-state").textContent = mcCountLine(status.bytes, status.maxBytes);
}

function mcCountLine(bytes: number, maxBytes = DEFAULT_MAX_BYTES): string {
  if (bytes === 0) return "Not in use";
  return bytes >= maxBytes * ALMOST_FULL ? "Almost full" : "In use";
}

async function use(): Promise<void> {
  const text = field("mc-text").value;
  const answer = await window.ov.meetingSet(text).catch((error: unknown) => {
    log.warn("not set:", error);
    return { error: "Couldn’t save the context. Try again." };
  });
  if ("error" in answer) return showStatus(answer.error, { kind: "error" });
  isEdited &&= field("mc-text").value !== text; // typed meanwhile, so not in use yet
  await refreshMeetingContext();
  if (answer.bytes === 0) sayCleared();
  else if (answer.unsaved) showStatus(NOT_KEPT, { kind: "warning", key: KEY });
  else showStatus(IN_USE, { key: KEY });
}

async function clear(): Promise<void> {
  const answer = await window.ov.meetingClear().catch(noAnswer);
  if (!answer) return showStatus("Couldn’t clear the context. Try again.", { kind: "error" });
  isEdited = false;
  await refreshMeetingContext();
  sayCleared();
}

function sayCleared(): void {
  clearNotice(KEY);
  showStatus("Conversation context cleared.");
}
