/**
 * NAME     summary: the Summary tab, where the summary is read, changed, updated and asked about
 * PURPOSE  The user's own changes are replaced only on request.
 * SCOPE    bindSummary, ntPaintSummary, paintNoSummary, setSummary, takeSummary, closeSummaryEditor, clearAnswer
 */
import { createLog } from "#page/lib/common/log.ts";
import { RECAP_MIN_TURNS } from "#page/lib/common/recap-floor.ts";
import { onSinglePress } from "#page/lib/dom/single-press.ts";
import { TranscriptView } from "#page/lib/notetaker/transcript-view.ts";
import { OvMarkdown } from "#page/markdown/index.ts";
import { onEscapeFrom } from "../controls/escape.ts";
import { byId, field } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { noteChange, saveChanges } from "./saved/autosave.ts";
import { notes } from "./state.ts";
import { ntSyncThoughts } from "./thoughts.ts";

/** The new summary arrives by itself, so the button only shows that it was asked for. */
const ASKED_MS = 4_000;
const TOO_SHORT_MS = 2_500;
const MISSED = "What did I miss?";

const log = createLog("notes");

let isAsking = false;

export function bindSummary(): void {
  onSinglePress(byId("nt-sum-edit"), () => (isEditing() ? endEdit() : beginEdit()));
  field("notes-ai-edit").addEventListener("input", () => {
    setSummary(field("notes-ai-edit").value, { edited: true });
    noteChange();
  });
  byId("nt-recap-now").addEventListener("click", () => {
    if (isOwnSummary()) byId("nt-sum-confirm").hidden = false;
    else void updateSummary();
  });
  byId("nt-sum-replace").addEventListener("click", () => void updateSummary());
  const keepEdits = () => void (byId("nt-sum-confirm").hidden = true);
  byId("nt-sum-keep").addEventListener("click", keepEdits);
  onEscapeFrom("nt-sum-confirm", keepEdits);
  byId("nt-missed").addEventListener("click", () => void ask(MISSED));
  byId("nt-ask").addEventListener("submit", (event) => {
    event.preventDefault();
    const box = field("meeting-qa-input");
    if (isAsking) return; // the next question may stand there already
    void ask(box.value.trim());
    box.focus(); // the button that was pressed is off now
    if (box instanceof HTMLInputElement) box.select(); // the next question replaces this one
  });
}

export function setSummary(text: string, { edited = false } = {}): void {
  const editor = field("notes-ai-edit");
  // Opened and not changed: its "Done" would put the summary before this one back.
  if (editor.value === notes.aiNotesText) editor.value = text;
  notes.aiNotesText = text;
  notes.aiNotesEdited = edited;
}

/** Shows a new summary, or asks whether it may replace what the user has changed. */
export function takeSummary(text: string): void {
  if (isOwnSummary()) byId("nt-sum-confirm").hidden = false;
  else setSummary(text);
  ntPaintSummary();
}

const isOwnSummary = () => notes.aiNotesEdited && notes.aiNotesText.trim() !== "";

export function ntPaintSummary(): void {
  const { aiNotesText: summary, sessionTurns } = notes;
  const editing = isEditing();
  const view = byId("notes-ai");
  // The renderer escapes every character of its source.
  view.innerHTML = TranscriptView.summaryHtml(summary, OvMarkdown.render);
  view.hidden = editing || summary === "";
  paintNoSummary();
  byId("nt-sum-edit").hidden = !editing && summary === "";
  byId("nt-sum-edit").textContent = editing ? "Done" : "Edit";
  const { listening } = pageState;
  const isEmpty = TranscriptView.summaryEmpty({
    summary,
    turns: sessionTurns.length,
    listening,
    editing,
  });
  byId("nt-summary").classList.toggle("is-empty", isEmpty);
}

/** Says why there is no summary. Call it for each new turn as well. */
export function paintNoSummary(): void {
  const isMissing = !isEditing() && notes.aiNotesText === "";
  const isTooShort = notes.sessionTurns.length < RECAP_MIN_TURNS;
  byId("nt-sum-none").hidden = !isMissing || isTooShort;
  byId("nt-sum-short").hidden = !isMissing || !isTooShort;
}

export function closeSummaryEditor(): void {
  byId("notes-ai-edit").hidden = true;
  byId("nt-sum-confirm").hidden = true;
}

export function clearAnswer(): void {
  byId("meeting-qa-answer").textContent = "";
  byId("meeting-qa-answer").hidden = true;
}

const isEditing = () => !byId("notes-ai-edit").hidden;

function beginEdit(): void {
  const editor = field("notes-ai-edit");
  editor.value = notes.aiNotesText;
  editor.hidden = false;
  ntPaintSummary();
  window.ov.requestFocus().catch(() => {});
  editor.focus();
  if (editor instanceof HTMLTextAreaElement) editor.setSelectionRange(0, 0);
  editor.scrollTop = 0;
}

function endEdit(): void {
  const { value } = field("notes-ai-edit");
  // Dictation can change the text without an event.
  if (value !== notes.aiNotesText) {
    setSummary(value, { edited: true });
    noteChange();
  }
  closeSummaryEditor();
  ntPaintSummary();
}

async function updateSummary(): Promise<void> {
  const button = byId("nt-recap-now");
  closeSummaryEditor(); // else its "Done" would put the old summary back
  ntPaintSummary();
  button.toggleAttribute("disabled", true);
  button.textContent = "Summarising…";
  await saveChanges();
  const answer = await window.ov.recapNow().catch((error: unknown) => {
    log.warn("a summary was not asked for:", error);
    return false;
  });
  if (answer === true) notes.aiNotesEdited = false; // what is there now may be replaced
  const isTooShort = typeof answer === "object" && answer.reason === "too-short";
  if (isTooShort) button.textContent = "Too short to summarise";
  window.setTimeout(
    () => {
      button.toggleAttribute("disabled", false);
      button.textContent = "Update summary";
    },
    isTooShort ? TOO_SHORT_MS : ASKED_MS,
  );
}

async function ask(question: string): Promise<void> {
  if (question === "" || isAsking) return;
  isAsking = true;
  ntSyncThoughts();
  const [button, shown] = [byId("meeting-qa-btn"), byId("meeting-qa-answer")];
  button.toggleAttribute("disabled", true);
  button.textContent = "…";
  shown.textContent = "";
  shown.hidden = false;
  const { aiNotesText: summary, notesText: thoughts, held } = notes;
  const answer = await window.ov
    .meetingAsk({ question, summary, thoughts })
    .then(({ answer: text }) => text || "No answer.")
    .catch((error: unknown) => {
      log.warn("a question was not answered:", error);
      return "Failed to get answer.";
    });
  isAsking = false;
  button.toggleAttribute("disabled", false);
  button.textContent = "Ask";
  if (held !== notes.held) return; // the answer is about a discussion that has left the page
  // The renderer escapes every character of its source.
  shown.innerHTML = OvMarkdown.render(answer);
}
