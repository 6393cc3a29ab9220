/**
 * NAME     meeting-markdown: writes a saved discussion as one Markdown text, or its summary as plain text
 * PURPOSE  The Copy buttons put this on the clipboard.
 * SCOPE    Exports meetingToMarkdown, meetingForOthers, questionsToMarkdown for its part with the questions,
 *          discussionTitle and summaryToText. Pure.
 */
import type { SavedSession } from "#bridge/types/notes.ts";
import { capTitle, plainLine } from "./discussion/title.ts";
import { TranscriptView } from "./transcript-view.ts";

export function meetingToMarkdown(record: Partial<SavedSession> | null | undefined): string {
  if (!record) return "";
  const { createdAt, profile, aiNotes, notes, exchanges = [], transcript = [] } = record;
  const lines = [`# ${discussionTitle(record)}`];
  const section = (name: string, body: readonly string[]) =>
    lines.push("", `## ${name}`, "", body.join("\n"));

  if (createdAt)
    lines.push(
      "",
      `_${[new Date(createdAt).toLocaleString(), profile].filter(Boolean).join(" · ")}_`,
    );
  if (aiNotes?.trim()) section("Summary", [aiNotes.trim()]);
  if (notes?.trim()) section("Notes", [notes.trim()]);
  if (exchanges.length > 0) section("Q&A", [questionsToMarkdown(exchanges)]);
  if (transcript.length > 0) section("Transcript", transcript.flatMap(turnLines));
  return `${lines.join("\n")}\n`;
}

/** What is copied may be sent round, so the thoughts and questions stay out of it, unless there is nothing else. */
export function meetingForOthers(record: Partial<SavedSession> | null): string {
  const { aiNotes, transcript = [] } = record ?? {};
  const hasMore = !!aiNotes?.trim() || transcript.length > 0;
  return meetingToMarkdown(hasMore ? { ...record, notes: "", exchanges: [] } : record);
}

/** A record in which nobody spoke is called by its question, so that it doesn't look like a recording. */
export function discussionTitle(record: Partial<SavedSession>): string {
  const { title, exchanges = [], transcript = [] } = record;
  if (title?.trim()) return title.trim();
  const question = transcript.length === 0 ? field(exchanges.at(-1), "question") : "";
  return question ? capTitle(`You asked: ${question.replace(/\s+/g, " ")}`) : "Discussion";
}

export function questionsToMarkdown(exchanges: readonly unknown[]): string {
  return exchanges.flatMap(exchangeLines).join("\n");
}

/** People paste a summary into a mail, which shows Markdown's marks as they are. Lists keep theirs. */
export function summaryToText(markdown: string): string {
  const lines = TranscriptView.displayChecklist(markdown.trim()).split(/\r?\n/);
  // A box is a mark of its own.
  return lines.map((line) => textLine(line).replace(/^(\s*)- (?=[☐☑] )/, "$1")).join("\n");
}

function textLine(line: string): string {
  const [mark = ""] = /^\s*(?:#{1,6}|[-*+]|\d+[.)])\s+/.exec(line) ?? [];
  const words = line.slice(mark.length).replace(/\[([^\]]*)\]\(([^)]*)\)/g, "$1 ($2)");
  // plainLine removes one mark. Without this one, "- 12. March" would lose its day.
  return (mark.includes("#") ? "" : mark.replace(/[*+]/, "-")) + plainLine(`- ${words}`);
}

function exchangeLines(exchange: unknown): string[] {
  const [question, answer] = [field(exchange, "question"), field(exchange, "answer")];
  return [...(question ? [`**Q:** ${question}`] : []), ...(answer ? ["", answer] : []), ""];
}

function turnLines(turn: unknown): string[] {
  const name =
    field(turn, "screenName") ||
    field(turn, "speaker") ||
    (field(turn, "channel") === "you" ? "You" : "Speaker");
  return field(turn, "text") ? [`- **${name}:** ${field(turn, "text")}`] : [];
}

/** The store keeps a record's lists as it was given them, so an entry can be anything. */
function field(entry: unknown, name: string): string {
  const value: unknown =
    typeof entry === "object" && entry !== null ? Reflect.get(entry, name) : undefined;
  return typeof value === "string" ? value.trim() : "";
}
