import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createRoutingRig, type RigOptions } from "#dev/test-kit/routing-rig.ts";
import { isStopRequest } from "#main/moxel/gates/after-stop/stop-words.ts";
import type { Steering } from "./walkthrough.ts";

const clock = createTestClock();

/** An answer has shown the first of its steps. The talk keys have cleared them, so only another answer can show them. */
function duringSteps(options: Pick<RigOptions, "check"> = {}) {
  const walk = { goal: "export the poster", titles: ["Open File", "Press Export"], reached: 1 };
  const keepWalkGoal = vi.fn();
  const rig = createRoutingRig({
    clock,
    walkStopTurn: isStopRequest,
    liveWalk: () => walk,
    keepWalkGoal,
    lane: ["chat", 1],
    ...options,
  });
  return { ...rig, walk, keepWalkGoal };
}

test.each([
  "Continue.",
  "I’ve done it.",
  "Okay, I’ve opened it.",
  "I clicked on it.",
  "Okay, and now?",
  "Okay, and then?",
  "Done, what now?",
  "Go on please, I had to take a call",
  "What do I do now?",
  "Go back.",
  "Wait, go back, I missed that",
  "Skip this step",
  "Next.",
  "Done.",
  "Okay, done.",
  "Weiter.",
  "Suivant.",
  "Siguiente.",
  "Avanti.",
  "Ok, fammi vedere il prossimo passaggio",
  "Próximo.",
  "次へ",
  "下一步",
  "次はどこを押せばいいですか",
  "密码输入了，然后呢？",
  "आगे",
])("“%s” goes on with the steps of an answer, without asking a model", async (said) => {
  const { hear, answers, asked, walk, keepWalkGoal } = duringSteps();
  await hear(said);
  expect(answers).toMatchObject([{ intent: "guide", walk, walkResume: true }]);
  expect(asked).toEqual([]);
  expect(keepWalkGoal).toHaveBeenCalledWith("export the poster");
});

test("other words about the steps become no task, since the check knows of them", async () => {
  const { hear } = duringSteps({ check: (knows) => (knows ? "ASK" : "DO") });
  await hear("How do I export the poster?");
  expect(await hear("Ich war kurz weg, geh noch mal zum Anfang")).toEqual(["answer chat"]);
});

test("“Stop” ends the steps of an answer", async () => {
  const { hear, answers } = duringSteps();
  expect(await hear("Stop.")).toEqual(["end walk stop"]);
  expect(answers).toEqual([]);
});

test.each<[said: string, how: Steering]>([
  ["Hey Moxel, go back.", "back"],
  ["Stop, please", "stop"],
  ["Wait, go back, I missed that", "back"],
  ["Can you repeat the last bit?", "repeat"],
  ["Okay, skip this step", "skip"],
  ["Thanks, I can take it from here", "stop"],
  ["What's the next step?", "next"],
  ["Show me the one before", "back"],
  ["Leave that one out", "skip"],
  ["Pardon?", "repeat"],
  ["Encore.", "repeat"],
  ["Next.", "next"],
  ["Weiter.", "next"],
  ["Siguiente.", "next"],
  ["Suivant.", "next"],
  ["Avanti.", "next"],
  ["Próximo.", "next"],
  ["次へ", "next"],
  ["下一步", "next"],
  ["Zurück.", "back"],
  ["Überspringen.", "skip"],
  ["え、何？もう一回。", "repeat"],
  ["L’ho già fatto, salta", "skip"],
])("a guided session takes “%s” as %s", async (said, how) => {
  const steerSession = vi.fn(() => true);
  const { hear } = createRoutingRig({ clock, steerSession });
  expect(await hear(said)).toEqual([`end walk ${how}`]);
  expect(steerSession.mock.calls).toEqual([[how]]);
});

test("a guided session leaves questions alone", async () => {
  const { hear } = createRoutingRig({ clock, steerSession: () => true });
  expect(await hear("Who wrote Middlemarch?")).toEqual(["answer general"]);
  expect(await hear("What does the last button do?")).toEqual(["answer general"]);
  expect(await hear("What does the back button do?")).toEqual(["answer general"]);
  expect(await hear("Muss ich das vorher machen?")).toEqual(["answer general"]);
  expect(await hear("Pas besoin, merci")).toEqual(["answer chat"]);
});
