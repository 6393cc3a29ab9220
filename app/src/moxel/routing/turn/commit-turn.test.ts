/*
 * Speaks sentences to a rig around the turn router and compares the events it records, in order:
 * "ack", "say", "answer" and "end". Some tests replace single steps or the engine's answer to
 * reach the router's branches for stale, cancelled, failed and handled turns. The rig's clock is a
 * test clock, so a waiting turn moves on when the test says so.
 */
import { describe, expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createRoutingRig, type RigOptions } from "#dev/test-kit/routing-rig.ts";
import { ROUTING_LINES } from "../lines.ts";
import type { CommitResult } from "#main/moxel/talk/talk-mode/types.ts";

const rig = (options: Partial<RigOptions> = {}) =>
  createRoutingRig({ clock: createTestClock(), ...options });
/**
 * A declined task is first told to the user and then ended, with the classifier's reason kept in
 * the end event.
 */
const declinedTask = (reason: string) => [
  `say ${ROUTING_LINES.noTasks}`,
  `end task-unavailable ${reason}`,
];

// A rig without neighbours has no tasks, notes or video, so those rows get a spoken refusal and an
// end. The empty words give no event at all: the router runs the video step alone and returns
// without ending the turn.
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
  // The lane has a verdict ready, so an empty `asked` means that the secrets step took the words
  // before a model was consulted.
  const { hear, asked } = rig({ lane: ["general", 0.9] });
  const did = await hear("my password is hunter2, is that a good one");
  expect(did).toEqual([`say ${ROUTING_LINES.secret}`, "end needs-you secret"]);
  expect(asked).toEqual([]);
});

describe("a turn that is interrupted while it waits", () => {
  // This stream never settles, so the turn can't finish by getting a reply. It has to be
  // interrupted.
  const createProvider = () => ({ ready: true, stream: () => new Promise<string>(() => {}) });
  test.each([
    { by: "a newer turn", expected: [] },
    { by: "Stop", expected: ["end cancelled"] },
  ])("by $by", async ({ by, expected }) => {
    const clock = createTestClock();
    const { hear, supersede, stop } = rig({ clock, createProvider });
    const heard = hear("that old draft needs to go in the bin");
    // Lets the turn get as far as its wait before it is interrupted.
    await clock.advance(10);
    if (by === "Stop") stop();
    else supersede();
    // The router tests `isStale` before `signal.aborted`. A superseded turn therefore leaves
    // without an event, while a stopped one still has to end as cancelled.
    expect(await heard).toEqual(expected);
  });

  test("by Stop, before its words had been heard", async () => {
    const { hear, answers } = rig();
    // The signal is already aborted when routing begins, so the turn ends before the first step
    // runs.
    expect(await hear("Who wrote Middlemarch?", { isStopped: true })).toEqual(["end cancelled"]);
    expect(answers).toEqual([]);
  });
});

test("skips an offer that throws, but fails the turn when the secrets check does", async () => {
  const { hear, steps } = rig();
  const fail = () => Promise.reject(new Error("broken"));
  // Steps are looked up by name at each turn, so a replacement made after the rig was built takes
  // effect. `cardAnswer` is not in `ESSENTIAL`, so its error is logged and routing goes on;
  // `secrets` is, so its error reaches the caller.
  steps.cardAnswer = fail;
  expect(await hear("Who wrote Middlemarch?")).toEqual(["answer general"]);
  steps.secrets = fail;
  await expect(hear("Who wrote Middlemarch?")).rejects.toThrow("broken");
});

test.each([
  { name: "finished", given: {}, calls: 1 },
  { name: "was cancelled", given: { answerTurn: async () => null }, calls: 0 },
])("runs the model-task step $calls times after an answer that $name", async ({ given, calls }) => {
  // A finished answer sets `turn.result`, and the loop continues to the later steps without ending
  // the turn again. That is why the route returned by `modelTask` gives no "end task". A null
  // result returns from the loop at once, so the step is not reached.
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
  // Each row states what differs from an empty reply. Text is enough to succeed. A task is enough
  // for the wish about the inbox, but not for the question about Maria, which would be left
  // without an answer.
  const result = { text: "", beats: [], task: null, claimed: false, ...it.reply };
  const { hear } = rig({ answerTurn: async () => result as unknown as CommitResult });
  // Turns a rejected turn into true and a resolved one into false, to compare with `fails`.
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
  // The spy counts both turns, so one call means that the second turn released the run and the
  // stop did not.
  expect(releaseRun).toHaveBeenCalledOnce();
});
