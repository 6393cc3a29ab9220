import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestStudio } from "#dev/test-kit/video/studio-session.ts";
import { deferred } from "#main/shared/async.ts";

const folder = testFolder();

test("one change at a time: the next is refused aloud until the first is made", async () => {
  const { session, lane, runs, deps } = createTestStudio(folder);
  await session.openEditor("edit-1");
  expect(await session.askChange("  ", { via: "typed" })).toMatchObject({ why: "empty" });
  await session.askChange(` ${"x".repeat(600)}`, { via: "typed", inWindow: true });
  expect(lane.revise).toHaveBeenCalledWith("edit-1", "x".repeat(500), {
    via: "typed",
    isShown: true,
  });
  runs["edit-9"] = { state: "awaiting-approval" };
  expect(session.concerns("edit-9")).toBe(true);
  const second = await session.askChange("shorter", { via: "voice" });
  expect(second).toMatchObject({ ok: false, why: "change-waiting", ask: { change: "waiting" } });
  expect(deps.say).toHaveBeenCalledWith(Object(second).line);
  expect(await session.handEdit({ ops: [], base: 3 })).toMatchObject({ why: "change-waiting" });
  runs["edit-9"] = { state: "awaiting-approval", starting: true };
  expect(session.state()).toMatchObject({ ask: { change: "making" } });
  runs["edit-9"] = { state: "stopped", reason: "declined" };
  expect(session.state()).toMatchObject({ ask: { left: true } });
  runs["edit-9"] = { state: "stopped", reason: "change" };
  expect(session.state()).toMatchObject({ ask: { replaced: true } });
  runs["edit-9"] = { state: "delivered" };
  expect(await session.handEdit({ ops: [], base: 3 })).toMatchObject({ why: "bad-ops" });
  const refusal = { ok: false, error: "plan-waiting", line: "There's a plan waiting." };
  lane.reviseOps.mockResolvedValue(refusal);
  const lock = { op: "lock", range: { from: 0, to: 1 } };
  const ops = [{ op: "cut_words", first: 0, last: 0, why: "cut" }, lock];
  const { line } = refusal;
  expect(await session.handEdit({ ops, base: 3 })).toMatchObject({ why: "plan-waiting", line });
});

test("a closed window's change is still known when its edit opens again, until the account changes", async () => {
  const { session, runs } = createTestStudio(folder);
  runs["edit-1"] = { jobId: "job-1" };
  runs["edit-0"] = { jobId: "job-1" };
  const idOf = async (runId: string) => Object(await session.openEditor(runId)).edit.id;
  const id = await idOf("edit-1");
  await session.askChange("shorter", { via: "typed" });
  session.cancel();
  runs["edit-9"] = { state: "stopped", reason: "declined" };
  expect(await session.openEditor("edit-1")).toMatchObject({ edit: { id }, ask: { left: true } });
  expect(await idOf("edit-0")).toBe(id); // another version
  expect(await idOf("edit-5")).not.toBe(id);
  session.forget();
  expect(await idOf("edit-1")).not.toBe(id);
  expect(session.state()).not.toHaveProperty("ask.left");
});

test("a change that is still being priced when its window closes is known in the next window", async () => {
  const { session, lane, runs, deps } = createTestStudio(folder);
  await session.openEditor("edit-1");
  const priced = deferred<unknown>();
  lane.revise.mockReturnValue(priced.promise);
  const asked = session.askChange("shorter", { via: "typed" });
  session.cancel();
  expect(await session.openEditor("edit-1")).toMatchObject({ ask: { change: "asking" } });
  runs["edit-9"] = { state: "awaiting-approval" };
  deps.changed.mockClear();
  priced.resolve({ ok: true, runId: "edit-9" });
  expect(await asked).toEqual({ ok: false, why: "closed", taken: true });
  expect(deps.changed).toHaveBeenCalled();
  expect(session.state()).toMatchObject({ ask: { asked: true, change: "waiting" } });

  runs["edit-9"] = { state: "delivered" }; // and undone, which shows this version again
  lane.revise.mockResolvedValue({ ok: false });
  await session.askChange("warmer", { via: "typed" });
  expect(session.state()).toMatchObject({ ask: { busy: false, asked: false } });
});
