import { readFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createRoutingRig, type RigOptions, standInNotetaker } from "#dev/test-kit/routing-rig.ts";
import { ROUTING_LINES } from "../lines.ts";

const rig = (options: Partial<RigOptions> = {}) =>
  createRoutingRig({ clock: createTestClock(), ...options });
const TASK_DECLINED = [`say ${ROUTING_LINES.noTasks}`, "end task-unavailable do-or-ask"];
/** A packaged build leaves English to the rules. */
const IN_GERMAN = { isPackaged: true, usualLanguage: "de" };
const GERMAN_ORDER = "Lösche den markierten Text";
const UNPLACED = "This spreadsheet makes no sense to me at all";

test.each<{ name: string; words: string; with: Partial<RigOptions>; did: string[] }>([
  {
    name: "a confident router model moves the turn, which is then acknowledged",
    words: UNPLACED,
    with: { lane: ["teach", 0.8] },
    did: ["ack teach", "answer teach"],
  },
  {
    name: "an unsure one does not",
    words: UNPLACED,
    with: { lane: ["teach", 0.79] },
    did: ["answer general"],
  },
  {
    name: "it never makes a task",
    words: UNPLACED,
    with: { lane: ["task", 1] },
    did: ["answer general"],
  },
  {
    name: "it never makes a how-to a video job",
    words: "How do I trim this clip?",
    with: { lane: ["video", 1] },
    did: ["ack guide", "answer guide"],
  },
  {
    name: "it can take a turn out of the video lane",
    words: "Cut the pauses out of my video",
    with: { lane: ["general", 0.9] },
    did: ["answer general"],
  },
  {
    name: "a moved turn is acknowledged only once",
    words: "How do I share this chart?",
    with: { lane: ["point", 0.9] },
    did: ["ack guide", "answer point"],
  },
  {
    name: "a DO outranks the router model",
    words: "that old draft needs to go in the bin",
    with: { lane: ["general", 0.95], check: "DO" },
    did: TASK_DECLINED,
  },
  {
    name: "a Hindi order becomes a task on a DO",
    words: "क्रोम खोलो",
    with: { check: "DO" },
    did: TASK_DECLINED,
  },
  {
    name: "so does a German one, whatever lane the router model gives it",
    words: GERMAN_ORDER,
    with: { ...IN_GERMAN, lane: ["guide", 0.95], check: "DO" },
    did: TASK_DECLINED,
  },
  {
    name: "an unsure router model moves no German turn",
    words: "Erklär mir die Photosynthese",
    with: { ...IN_GERMAN, lane: ["teach", 0.6] },
    did: ["answer general"],
  },
  {
    name: "a packaged build doesn't ask it about English words",
    words: UNPLACED,
    with: { ...IN_GERMAN, lane: ["teach", 0.9] },
    did: ["answer general"],
  },
  {
    name: "a question is never put to the check",
    words: "Who wrote Middlemarch?",
    with: { check: "DO" },
    did: ["answer general"],
  },
])("$name", async ({ words, with: options, did }) => {
  expect(await rig(options).hear(words)).toEqual(did);
});

test("acknowledges at once, and answers when the router model's budget runs out", async () => {
  const clock = createTestClock();
  const decideSafe = () => new Promise<null>(() => {});
  const router = { isEnabled: () => true, skipsRoutingLanes: () => false, decideSafe };
  const { hear, did } = rig({ clock, router });
  void hear("How do I share this chart?");
  await clock.advance(349);
  expect(did).toEqual(["ack guide"]);
  await clock.advance(1);
  expect(did).toEqual(["ack guide", "answer guide"]);
});

test("leaves a turn that has a source in its lane", async () => {
  const source = { folder: { name: "Taxes" } };
  const intent = { intent: "general", confidence: 1, reason: "folder" } as const;
  const turnSourcesStep = async () => ({ intent, source });
  const { hear, answers } = rig({ lane: ["chat", 1], check: "DO", turnSourcesStep });
  await hear("the second one");
  expect(answers).toMatchObject([{ intent: "general", given: source }]);
});

test.each(["es", "fr", "de", "pt", "it", "ja", "zh", "hi"])(
  "in %s, 9 in 10 guides and lessons get their lane in a packaged build",
  async (language) => {
    const sentences = readFileSync(new URL("guides-and-lessons.tsv", import.meta.url), "utf8");
    const said = sentences
      .trim()
      .split("\n")
      .map((line) => line.split("\t"))
      .filter(([of]) => of === language);
    const missed: string[] = [];
    for (const [, lane = "", words = ""] of said) {
      const { hear, answers } = rig({
        isPackaged: true,
        usualLanguage: language,
        lane: [lane, 0.9],
      });
      await hear(words);
      if (answers[0]?.intent !== lane) missed.push(words);
    }
    expect(missed.length / said.length, missed.join("\n")).toBeLessThanOrEqual(0.1);
  },
);

test("a late router model and a late check leave the answer to the words", async () => {
  const clock = createTestClock();
  const never = () => new Promise<never>(() => {});
  const router = { isEnabled: () => true, skipsRoutingLanes: () => true, decideSafe: never };
  const { hear, did } = rig({
    ...IN_GERMAN,
    clock,
    router,
    createProvider: () => ({ ready: true, stream: never }),
  });
  void hear(GERMAN_ORDER);
  await clock.advance(1499);
  expect(did).toEqual([]);
  await clock.advance(1);
  expect(did).toEqual(["answer general"]);
});

test.each([
  { words: "Halte bitte alles fest, was wir besprechen", lane: "begin notes", command: "start" },
  { words: "Jetzt brauchst du nichts mehr festzuhalten", lane: "end notes", command: "stop" },
])("the router model knows that “$words” is for the notes", async ({ words, lane, command }) => {
  const notesByVoice = vi.fn();
  const neighbours = { notetaker: standInNotetaker({ notesByVoice }) };
  await rig({ ...IN_GERMAN, neighbours, lane: [lane, 0.9], check: "DO" }).hear(words);
  expect(notesByVoice.mock.calls).toEqual([[command]]);
});
