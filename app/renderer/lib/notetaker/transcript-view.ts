/**
 * NAME     transcript-view: the Notes page's decisions about its transcript, summary and list
 * PURPOSE  When to follow the newest line, what a find keeps, where dictation marks fall and how a checklist is drawn.
 * SCOPE    Exports TranscriptView. Pure.
 */
import { sessionRow, sessionWhen } from "./session-rows.ts";

const FOLLOW_SLACK_PX = 48;
const MAX_FIND_TERMS = 8;

export const TranscriptView = Object.freeze({
  FOLLOW_SLACK_PX,
  nearBottom,
  findTerms,
  matchesFind,
  withMarks,
  displayChecklist,
  summaryHtml,
  summaryEmpty,
  sessionWhen,
  sessionRow,
});

function nearBottom(
  scrollTop: number,
  clientHeight: number,
  scrollHeight: number,
  slack = FOLLOW_SLACK_PX,
): boolean {
  return scrollHeight - (scrollTop + clientHeight) <= slack;
}

function findTerms(query = ""): string[] {
  return query.toLowerCase().split(/\s+/).filter(Boolean).slice(0, MAX_FIND_TERMS);
}

/** Every term must occur, in the speaker's label or in the text. */
function matchesFind(text: string, speaker: string, query: string | readonly string[]): boolean {
  const line = `${speaker} ${text}`.toLowerCase();
  return (typeof query === "string" ? findTerms(query) : query).every((term) =>
    line.includes(term),
  );
}

/** `marks` are the times at which the user started dictating. The turns keep their order. */
function withMarks<Turn extends { startedAt?: number; ts?: number }>(
  turns: readonly Turn[],
  marks: readonly number[],
): (Turn | { mark: number })[] {
  const waiting = marks
    .filter(Number.isFinite)
    .sort((a, b) => a - b)
    .map((mark) => ({ mark }));
  const rows = turns.flatMap((turn) => {
    const time = [turn.startedAt, turn.ts].find(Number.isFinite) ?? 0;
    return [...waiting.splice(0, waiting.findLastIndex(({ mark }) => mark < time) + 1), turn];
  });
  return [...rows, ...waiting];
}

/** For display only. The Markdown that is edited and saved keeps its brackets. */
function displayChecklist(markdown: string): string {
  return markdown.replace(
    /^([ \t]*[-*+] )\[([ x])\] /gim,
    (_all, bullet: string, state: string) => `${bullet}${state === " " ? "☐" : "☑"} `,
  );
}

function summaryHtml(markdown: string, render: (markdown: string) => string): string {
  return render(displayChecklist(markdown)).replace(/<li>(?=[☐☑] )/g, '<li class="nt-check">');
}

function summaryEmpty({
  summary = "",
  turns = 0,
  listening = false,
  editing = false,
} = {}): boolean {
  return !editing && !listening && summary.trim() === "" && !(turns > 0);
}
