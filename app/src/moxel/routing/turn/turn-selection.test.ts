import { expect, test } from "vitest";
import type { AxSelection } from "#main/screen/ax/reader/types.ts";
import { classifyTalkIntent, type TalkIntentVerdict } from "../talk-intent/index.ts";
import { type SourcesStep, turnSourcesStep } from "./turn-selection.ts";

const READ: AxSelection = {
  available: true,
  granted: true,
  app: "mail",
  pid: 4,
  text: "Dear Sam",
  truncated: false,
  secure: false,
  source: "selected-text",
  role: "AXTextArea",
};
const UNSURE = { intent: "teach", confidence: 0.5, reason: "fallback" } as const;
const BROKEN = { available: false, error: "timeout" };

interface Given {
  read?: Partial<AxSelection> | undefined;
  folder?: Partial<SourcesStep> | undefined;
  intent?: TalkIntentVerdict;
}

/** Says the words over a mail with selected text. A rewrite begins with "Make". */
function sourcesOf(words: string, { read, folder, intent = UNSURE }: Given) {
  const question = { words, work: { selection: Promise.resolve({ ...READ, ...read }) } };
  return turnSourcesStep(
    { question, intent, app: "mail" },
    {
      sayTurnLine: () => {},
      holdAt: () => 0,
      isLive: () => true,
      scene: () => null,
      isRewriteCandidate: (_selection, turn) => turn.words.startsWith("Make"),
      folderStep: async (turn) => ({ intent: turn.intent, ...folder }),
    },
  );
}

interface Case extends Given {
  name: string;
  words: string;
  gives: string[];
}

test.each<Case>([
  { name: "a question about the selection", words: "What does this mean?", gives: ["source"] },
  { name: "a question in German", words: "Worum geht es hier?", gives: ["source"] },
  { name: "an unrelated question", words: "Why is the sky blue?", gives: [] },
  {
    name: "a task with the text",
    words: "Can you send this paragraph to Maya and check it",
    gives: [],
  },
  { name: "a rewrite", words: "Make it shorter", gives: ["candidate"] },
  {
    name: "a rewrite that a folder took",
    words: "Make it shorter",
    folder: { declined: true },
    gives: ["declined"],
  },
  {
    name: "a read that broke",
    words: "Explain the selected text",
    read: BROKEN,
    gives: ["unread"],
  },
  {
    name: "a broken read beside a folder",
    words: "Explain my selection",
    read: BROKEN,
    folder: { source: {} },
    gives: ["source"],
  },
  {
    name: "a read without the permission",
    words: "Explain my selection",
    read: { granted: false },
    gives: [],
  },
  {
    name: "a password field",
    words: "Read my selection",
    read: { secure: true, secureBy: "role", text: "" },
    gives: ["declined"],
  },
])("$name gives $gives", async ({ words, read, folder, gives }) => {
  const step = await sourcesOf(words, { read, folder });
  expect(Object.keys(step)).toEqual(["intent", ...gives]);
});

test.each([
  ["How do I make this text bold?", "guide"],
  ["Show me how to centre this line", "guide"],
  ["How do I reply to this email?", "guide"],
  ["Where is the bold button for this text?", "point"],
  ["Mark this email as read", "task"],
  ["Delete this sentence because it is too long", "task"],
  ["What does this message mean?", "general"],
  ["Translate this message", "general"], // from the selected text, though it is shaped like a task
])("“%s” keeps its lane while text is selected: %s", async (words, lane) => {
  const { intent } = await sourcesOf(words, { intent: classifyTalkIntent(words, { app: "mail" }) });
  expect(intent.intent).toBe(lane);
});
