import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createRunApprovals, RUN_IT_APPROVAL_MS } from "./run-approvals.ts";

const run = { task: "Rename this file to budget", pid: 70, displayId: 2 };

function setUp() {
  const clock = createTestClock();
  return { clock, approvals: createRunApprovals(clock) };
}

test("only a full and timely match spends a note, and any request spends the folder", async () => {
  const { approvals, clock } = setUp();
  approvals.approve(run);
  expect(approvals.takeJobApproval({ ...run, boxMs: 0 })).toBe(false);
  const asks = [{ ...run, displayId: 3 }, { ...run, pid: 9 }, { ...run, displayId: "2" }, run];
  expect(asks.map(approvals.takeRunItApproval)).toEqual([false, false, true, false]);
  approvals.keepFolder(run.task, ["a.txt"]);
  expect([{ task: "other" }, run].map(approvals.takeRunFolder)).toEqual([undefined, undefined]);
  approvals.approve(run);
  await clock.advance(RUN_IT_APPROVAL_MS + 1);
  expect(approvals.takeRunItApproval(run)).toBe(false);
});

test("a stop withdraws the task that is slow to start, not the one before it", async () => {
  const { approvals, clock } = setUp();
  const slow = { ...run, task: "Rename this file to costs" };
  approvals.approve(run);
  approvals.takeRunItApproval(run);
  approvals.approve(slow);
  await clock.advance(RUN_IT_APPROVAL_MS + 1);
  expect(approvals.takeRunItApproval(slow)).toBe(false); // its run asks the user instead
  expect([approvals.clear(true), approvals.takeWithdrawal(slow)]).toEqual([slow.task, true]);
});

test("a task stopped before its run starts is withdrawn, until it is approved again", () => {
  const { approvals } = setUp();
  approvals.approve(run);
  approvals.clear(false);
  expect([{ task: "other" }, run, run].map(approvals.takeWithdrawal)).toEqual([false, true, false]);
  approvals.approve(run);
  approvals.clear(false);
  approvals.approve(run);
  expect(approvals.takeWithdrawal(run)).toBe(false);
});
