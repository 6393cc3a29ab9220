/**
 * NAME     story: tells what the team did for an edit, in short sentences
 * PURPOSE  The user can read it at the edit's card. The records hold nothing of the recording.
 * SCOPE    teamStory. Pure.
 */
import { isRecord, type UnknownRecord } from "../../common/records.ts";
import { countOf, lineOf, textOf } from "./reading.ts";
import { reasonWords, STATE_LINES } from "./run-words.ts";

const MAX_SENTENCES = 40;
const FILE_MAX = 80;

const VIA: ReadonlyMap<unknown, string> = new Map([
  ["click", "with a click"],
  ["voice", "out loud"],
]);
const STATES: ReadonlyMap<string, string> = new Map([
  ["analysing", "The team looked at the recording"],
  ["reading", "The team read your clips"],
  ["verifying", "The team checked the edit"],
  ["interrupted", "The edit was paused"],
  ["importing", "The project went to Final Cut"],
  ["rendering", "Final Cut made the movie"],
  ["delivered", "The edit was delivered"],
  ["delivered-with-gaps", "The edit was delivered, with some things left open"],
]);
const QUESTIONS: ReadonlyMap<string, string> = new Map([
  ["start", "whether to start"],
  ["budget", "before spending more"],
  ["open", "whether to open the edit"],
  ["by-hand", "about your own changes"],
  ["add", "whether to add the project to Final Cut"],
  ["import", "whether to add the project to Final Cut"],
  ["export", "whether to export the movie"],
  ["carry-on", "whether to carry on"],
  ["price", "about the price"],
  ["storyboard", "about the storyboard"],
  ["broll", "which cutaways to use"],
]);

type Tell = (record: UnknownRecord) => string | null;

const RECORDS: ReadonlyMap<string, Tell> = new Map<string, Tell>([
  ["transition", transition],
  [
    "plan",
    ({ stages }) => {
      const count = countOf(stages);
      if (count === null) return "Turquoise wrote the plan";
      return `Turquoise planned ${count} ${count === 1 ? "step" : "steps"}`;
    },
  ],
  ["approval", ({ via }) => withWay("You said yes", via)],
  [
    "question",
    ({ kind }) => {
      const asked = QUESTIONS.get(textOf(kind) ?? "");
      return asked ? `Moxel asked ${asked}` : "Moxel asked you a question";
    },
  ],
  ["answer", () => "You answered"],
  [
    "file",
    ({ file }) => {
      const name = isRecord(file) ? lineOf(file["name"], FILE_MAX) : "";
      return name ? `Yellow wrote ${name}` : null;
    },
  ],
  [
    "xmllint",
    ({ xmllint }) =>
      isRecord(xmllint) && xmllint["ok"] === true
        ? "White checked the project file"
        : "White found a problem in the project file",
  ],
  ["apple-event", () => "White opened the project in Final Cut"],
  [
    "inventory",
    ({ inventory }) =>
      isRecord(inventory) && inventory["status"] === "verified"
        ? "White found the project in your library"
        : "White could not confirm the project in your library",
  ],
  ["offer", () => "White asked before a step in Final Cut"],
  ["consent", ({ via }) => withWay("You approved the Final Cut step", via)],
  [
    "postcondition",
    ({ verdict }) => {
      if (!textOf(verdict)) return null;
      if (verdict === "verified") return "White checked the result";
      return verdict === "declined"
        ? "You kept it out of Final Cut"
        : "White could not confirm the result";
    },
  ],
  ["accept", () => "Coral ticked the checklist"],
  ["qc", () => "White checked the finished movie"],
  [
    "revision",
    ({ r }) => {
      const number = countOf(r);
      return `You asked for changes${number === null ? "" : ` (version ${number})`}`;
    },
  ],
  ["stop", ({ reason }) => `It stopped: ${lowered(endWords("stopped", reason))}`],
  ["fail", () => "It did not finish"],
]);

/** Told in the records' order. What is not a record, and what would be said twice in a row, is left out. */
export function teamStory(records: unknown): string[] {
  const story: string[] = [];
  for (const record of Array.isArray(records) ? records : []) {
    if (!isRecord(record)) continue;
    const sentence = RECORDS.get(textOf(record["type"]) ?? "")?.(record);
    if (sentence && sentence !== story.at(-1)) story.push(sentence);
    if (story.length === MAX_SENTENCES) break;
  }
  return story;
}

function transition({ from, to, reason, via }: UnknownRecord): string | null {
  const state = textOf(to) ?? "";
  if (state === "stopped" || state === "failed" || state === "blocked")
    return `It ended: ${lowered(endWords(state, reason))}`;
  if (state === "running" && from === "awaiting-approval")
    return withWay("You approved the plan", via);
  if (state === "running" && (from === "interrupted" || from === "failed"))
    return "You asked the team to carry on";
  return STATES.get(state) ?? null;
}

function endWords(state: string, reason: unknown): string {
  return reasonWords(textOf(reason)) ?? STATE_LINES.get(state) ?? "";
}

function withWay(sentence: string, via: unknown): string {
  const way = VIA.get(via);
  return way ? `${sentence} ${way}` : sentence;
}

/** “Ottervale” and “Final Cut” keep their capitals. */
function lowered(words: string): string {
  return /^(Ottervale|Final Cut)\b/.test(words)
    ? words
    : words.charAt(0).toLowerCase() + words.slice(1);
}
