import { expect, test } from "vitest";
import { createTaskRig, TASK } from "#dev/test-kit/task-rig.ts";

test("a switch that is off gets one card, and a spoken line only for a spoken turn", async () => {
  const it = createTaskRig();
  it.cua.background = false;
  const card = "card Start tasks at once\nIt’s off. Turn it on in Settings, and I can do it.";
  expect(await it.hear(TASK)).toEqual([expect.stringMatching(/^speak I can’t start/), card]);
  expect(await it.type(TASK)).toEqual([card, card.replace("card", "answer").replace("\n", ". ")]);
  expect(it.sent).toEqual([]);
});
