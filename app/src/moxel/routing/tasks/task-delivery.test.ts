import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createTaskDelivery, PAGE_WAIT_MS } from "./task-delivery.ts";

const first = { task: "Open Mail", approved: true };
const second = { task: "Open Notes", approved: true };
const rewrite = { task: "Make this shorter", approved: true, typePayload: true } as const;

test.each([
  { name: "each once", sent: [first, rewrite], does: [first.task, rewrite.task] },
  { name: "only the newest task", sent: [first, second], does: [second.task] },
  { name: "nothing after a stop", sent: [first, rewrite], isStopped: true, does: [] },
  { name: "nothing too late", sent: [first, rewrite], loadMs: 2 * PAGE_WAIT_MS, does: ["told"] },
])("a page that was loading gets $name", async ({ sent, isStopped, loadMs = 1000, does }) => {
  const clock = createTestClock();
  const done: string[] = [];
  let hasLoaded = false;
  const delivery = createTaskDelivery({
    clock,
    push: ({ task }) => hasLoaded && done.push(task) > 0,
    notStarted: () => void done.push("told"),
  });
  for (const message of sent) delivery.send(message);
  if (isStopped) delivery.clear();
  await clock.advance(loadMs);
  hasLoaded = true;
  await clock.advance(1000);
  expect(done).toEqual(does);
});
