import { expect, test } from "vitest";
import { createTaskRig, OFFER, TASK } from "#dev/test-kit/task-rig.ts";
import type { CommitResult } from "#main/moxel/talk/talk-mode/types.ts";
import { ROUTING_LINES } from "../lines.ts";
import { TASK_LINES, TYPED_TASK_LINES } from "./lines.ts";

const modelSays = (result: Partial<CommitResult>) => ({
  answerTurn: async () =>
    ({ text: "An answer.", beats: [], task: null, claimed: false, ...result }) as CommitResult,
});

test("a task that the model found asks first, in the user's words and never for a question", async () => {
  const it = createTaskRig(modelSays({ task: "delete everything" }));
  expect(await it.hear("so what time is it")).toEqual([]);
  expect(await it.hear("That old draft needs to go")).toEqual(["clear", OFFER]);
  expect([it.asked, it.sent]).toEqual([[TASK_LINES.runIt("That old draft needs to go")], []]);
});

test("a task that the model found is never offered without its end", async () => {
  const it = createTaskRig(modelSays({ claimed: true }));
  const long = `That old draft needs to go ${"and the next one ".repeat(30)}but not the last`;
  expect(await it.hear(long)).toEqual(["clear", `say ${TYPED_TASK_LINES.tooLong}`]);
  expect(it.asked).toEqual([]);
});

test.each([
  ["perhaps", 1],
  ["ASK", 0],
])("after the check answered %j, %i card follows the answer", async (check, cards) => {
  const it = createTaskRig({ check });
  await it.hear("That old draft needs to go");
  expect(it.asked).toHaveLength(cards);
});

test("without the agent, a task is declined however it was found", async () => {
  const it = createTaskRig({ hasAgent: false, ...modelSays({ claimed: true }) });
  it.cua.enabled = false; // Settings would not help
  expect(await it.hear(TASK)).toEqual([`say ${ROUTING_LINES.noTasks}`]);
  expect(await it.type(TASK)).toEqual([`shown ${ROUTING_LINES.noTasks}`]);
  expect(await it.hear("That old draft needs to go")).toContain(`say ${ROUTING_LINES.noTasks}`);
  expect(it.sent).toEqual([]);
});
