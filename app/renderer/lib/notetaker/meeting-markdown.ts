/**
 * NAME     meeting-markdown: writes a saved discussion as one Markdown text
 * PURPOSE  The Copy buttons put this on the clipboard.
 * SCOPE    Exports meetingToMarkdown, and questionsToMarkdown for its part with the questions. Pure.
 */
import type { SavedSession } from "#bridge/types/notes.ts";

export function meetingToMarkdown(record: Partial<SavedSession> | null | undefined): string {
  if (!record) return "";
  const { title, createdAt, profile, aiNotes, notes, exchanges = [], transcript = [] } = record;
  const lines = [`# ${title?.trim() || "Discussion"}`];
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

export function questionsToMarkdown(exchanges: readonly unknown[]): string {
  return exchanges.flatMap(exchangeLines).join("\n");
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
