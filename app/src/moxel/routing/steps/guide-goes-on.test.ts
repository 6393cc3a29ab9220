import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createRoutingRig } from "#dev/test-kit/routing-rig.ts";
import { isStopRequest } from "#main/moxel/gates/after-stop/stop-words.ts";

const walk = { goal: "export the poster", titles: ["Open File", "Press Export"], reached: 0 };

/** The talk keys have cleared the steps from the screen, so only the answer can show them again. */
const hear = (words: string) => {
  const rig = createRoutingRig({
    clock: createTestClock(),
    steerSession: () => false,
    walkStopTurn: isStopRequest,
    liveWalk: () => walk,
  });
  return rig.hear(words).then(() => rig.answers);
};

test.each([
  "Next.",
  "Done.",
  "Okay, done.",
  "Weiter.",
  "Suivant.",
  "Siguiente.",
  "Avanti.",
  "Próximo.",
  "次へ",
  "下一步",
  "आगे",
])("“%s” takes the steps of an answer on", async (words) => {
  expect(await hear(words)).toMatchObject([{ intent: "guide", walk, walkResume: true }]);
});

test("“Stop” still ends them", async () => {
  expect(await hear("Stop.")).toEqual([]);
});
