import { describe, expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createRoutingRig, type RigOptions, standInNotetaker } from "#dev/test-kit/routing-rig.ts";
import { ROUTING_LINES } from "../lines.ts";
import type { CommitResult } from "#main/moxel/talk/talk-mode/types.ts";
import { LESSON_FOLLOWUP_MS } from "../talk-intent/index.ts";

const rig = (options: Partial<RigOptions> = {}) =>
  createRoutingRig({ clock: createTestClock(), ...options });
const declinedTask = (reason: string) => [
  `say ${ROUTING_LINES.noTasks}`,
  `end task-unavailable ${reason}`,
];

test.each([
  ["How do I share this chart?", ["ack guide", "answer guide"]],
  ["Show me how to export the poster", ["ack guide", "answer guide"]],
  ["Teach me the Pythagorean theorem", ["ack teach", "answer teach"]],
  ["Where is the share button?", ["ack point", "answer point"]],
  ["Who wrote Middlemarch?", ["answer general"]],
  ["Hello Moxel", ["answer chat"]],
  ["Open Safari", declinedTask("task-imperative")],
  ["Take notes", [`say ${ROUTING_LINES.noNotes}`, "end notes unavailable"]],
  [
    "Cut the pauses out of my video",
    [`say ${ROUTING_LINES.noVideo}`, "end video-parked video-edit"],
  ],
  ["", []],
])("%j: %j", async (words, expected) => {
  expect(await rig().hear(words)).toEqual(expected);
});

test("passes the mark that the words name to the engine", async () => {
  const { hear, answers } = rig();
  await hear("Underline the title");
  expect(answers).toMatchObject([{ intent: "point", directive: "point", asked: "underline" }]);
});

test("sends words that hold a secret to no model", async () => {
  const { hear, asked } = rig({ lane: ["general", 0.9] });
  const did = await hear("my password is hunter2, is that a good one");
  expect(did).toEqual([`say ${ROUTING_LINES.secret}`, "end needs-you secret"]);
  expect(asked).toEqual([]);
});

describe("the model checks", () => {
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
      did: declinedTask("do-or-ask"),
    },
    {
      name: "a Hindi order becomes a task on a DO",
      words: "क्रोम खोलो",
      with: { check: "DO" },
      did: declinedTask("do-or-ask"),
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
});

describe("a turn that is interrupted while it waits", () => {
  const createProvider = () => ({ ready: true, stream: () => new Promise<string>(() => {}) });
  test.each([
    { by: "a newer turn", expected: [] },
    { by: "Stop", expected: ["end cancelled"] },
  ])("by $by", async ({ by, expected }) => {
    const clock = createTestClock();
    const { hear, supersede, stop } = rig({ clock, createProvider });
    const heard = hear("that old draft needs to go in the bin");
    await clock.advance(10);
    if (by === "Stop") stop();
    else supersede();
    expect(await heard).toEqual(expected);
  });

  test("by Stop, before its words had been heard", async () => {
    const { hear, answers } = rig();
    expect(await hear("Who wrote Middlemarch?", { isStopped: true })).toEqual(["end cancelled"]);
    expect(answers).toEqual([]);
  });
});

test("skips an offer that throws, but fails the turn when the secrets check does", async () => {
  const { hear, steps } = rig();
  const fail = () => Promise.reject(new Error("broken"));
  steps.cardAnswer = fail;
  expect(await hear("Who wrote Middlemarch?")).toEqual(["answer general"]);
  steps.secrets = fail;
  await expect(hear("Who wrote Middlemarch?")).rejects.toThrow("broken");
});

test.each([
  { name: "finished", given: {}, calls: 1 },
  { name: "was cancelled", given: { answerTurn: async () => null }, calls: 0 },
])("runs the model-task step $calls times after an answer that $name", async ({ given, calls }) => {
  const { hear, steps } = rig(given);
  steps.modelTask = vi.fn(() => ({ route: "task" }));
  expect(await hear("Who wrote Middlemarch?")).not.toContain("end task");
  expect(steps.modelTask).toHaveBeenCalledTimes(calls);
});

test.each([
  {
    words: "When did Maria write to me?",
    reply: { task: "open Mail", claimed: true },
    fails: true,
  },
  {
    words: "When did Maria write to me?",
    reply: { text: "At nine.", claimed: true },
    fails: false,
  },
  { words: "Who wrote Middlemarch?", reply: {}, fails: true },
  { words: "I want a tidy inbox", reply: { task: "tidy the inbox" }, fails: false },
])("a reply that leaves nothing is a failure, unless a task follows: $words $reply", async (it) => {
  const result = { text: "", beats: [], task: null, claimed: false, ...it.reply };
  const { hear } = rig({ answerTurn: async () => result as unknown as CommitResult });
  const heard = hear(it.words).then(
    () => false,
    () => true,
  );
  expect(await heard).toBe(it.fails);
});

test("keeps a run paused when the words stopped it", async () => {
  const releaseRun = vi.fn();
  const { hear, steps } = rig({ releaseRun });
  steps.stopRuns = ({ question }) => (question.words === "stop" ? { route: "stop" } : null);
  await hear("stop");
  expect(releaseRun).not.toHaveBeenCalled();
  await hear("Who wrote Middlemarch?");
  expect(releaseRun).toHaveBeenCalledOnce();
});

test("keeps a follow-up in the lane of a recent lesson only", async () => {
  const clock = createTestClock();
  const { hear } = rig({ clock, lane: ["general", 0.4] });
  await hear("Teach me the Pythagorean theorem");
  expect(await hear("one more example")).toContain("answer teach");
  await clock.advance(LESSON_FOLLOWUP_MS + 1);
  expect(await hear("one more example")).toEqual(["answer general"]);
});

describe("during a walkthrough", () => {
  const walk = { goal: "export the poster", titles: ["Open File", "Press Export"], reached: 1 };

  test.each([
    "Continue.",
    "I’ve done it.",
    "I clicked on it.",
    "Okay, and now?",
    "Okay, and then?",
    "Done, what now?",
    "Go on please, I had to take a call",
    "What do I do now?",
    "Go back.",
    "Wait, go back, I missed that",
    "Skip this step",
  ])("“%s” resumes it as a guide, without asking a model", async (said) => {
    const keepWalkGoal = vi.fn();
    const { hear, answers, asked } = rig({ liveWalk: () => walk, keepWalkGoal, lane: ["chat", 1] });
    await hear(said);
    expect(answers).toMatchObject([{ intent: "guide", walk, walkResume: true }]);
    expect(asked).toEqual([]);
    expect(keepWalkGoal).toHaveBeenCalledWith("export the poster");
  });

  test("a guided session takes its commands and leaves questions alone", async () => {
    const { hear } = rig({ steerSession: () => true });
    expect(await hear("Hey Moxel, go back.")).toEqual(["end walk back"]);
    expect(await hear("Stop, please")).toEqual(["end walk stop"]);
    expect(await hear("Wait, go back, I missed that")).toEqual(["end walk back"]);
    expect(await hear("Can you repeat the last bit?")).toEqual(["end walk repeat"]);
    expect(await hear("Okay, skip this step")).toEqual(["end walk skip"]);
    expect(await hear("Thanks, I can take it from here")).toEqual(["end walk stop"]);
    expect(await hear("Who wrote Middlemarch?")).toEqual(["answer general"]);
  });
});

test.each([
  { words: "Take notes", recording: false, otherWork: false, command: "start" },
  { words: "wrap it up", recording: true, otherWork: false, command: "stop" },
  { words: "wrap it up", recording: true, otherWork: true, command: undefined },
  { words: "wrap it up", recording: false, otherWork: false, command: undefined },
])("$words (recording $recording, other work $otherWork): $command", async (row) => {
  const notesByVoice = vi.fn();
  const notetaker = standInNotetaker({ notesByVoice, isRecording: () => row.recording });
  await rig({ neighbours: { notetaker }, otherWorkUnderWay: () => row.otherWork }).hear(row.words);
  expect(notesByVoice.mock.calls[0]?.[0]).toBe(row.command);
});
