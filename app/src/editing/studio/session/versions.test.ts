/*
 * Checks Undo, Redo and repeated openings of a made edit while the lane's answer is still on its
 * way. Deferred promises hold revert and revise open, so that a second call can come in between,
 * and are then resolved by hand.
 */
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestStudio } from "#dev/test-kit/video/studio-session.ts";
import { deferred } from "#main/shared/async.ts";

const folder = testFolder();

test("Undo opens the version that the lane shows, and says why there is none", async () => {
  const { session, lane } = createTestStudio(folder);
  await session.openEditor("edit-1");
  expect(await session.redo()).toMatchObject({
    ok: false,
    why: "nothing-to-redo",
    line: "This is the newest version.",
  });
  const moving = deferred<unknown>();
  lane.revert.mockReturnValue(moving.promise);
  const undoing = session.undo();
  // The first Undo still waits for the lane, so the second is refused instead of moving two
  // versions back.
  expect([session.following(), await session.undo()]).toMatchObject([true, { why: "traveling" }]);
  moving.resolve({ ok: true, runId: "edit-0" });
  expect((await undoing).ok).toBe(true);
  expect(lane.editorTimeline).toHaveBeenLastCalledWith("edit-0", { local: true });
  expect(session.runId()).toBe("edit-0");
});

test("asking again for the edit that is shown leaves an Undo and a change of it alone", async () => {
  const { session, lane } = createTestStudio(folder);
  await session.openEditor("edit-1");
  const moving = deferred<unknown>();
  lane.revert.mockReturnValue(moving.promise);
  const undoing = session.undo();
  // Opening edit-1 anew here would put another object in studio.open, and the waiting Undo would
  // then answer closed.
  await session.openEditor("edit-1");
  moving.resolve({ ok: true, runId: "edit-0" });
  expect(await undoing).toMatchObject({ ok: true });
  expect(session.runId()).toBe("edit-0");

  const asking = deferred<unknown>();
  lane.revise.mockReturnValue(asking.promise);
  const asked = session.askChange("shorter", { via: "typed" });
  // The Undo has made edit-0 the shown edit, so this again asks for what is open.
  await session.openEditor("edit-0");
  asking.resolve({ ok: true, runId: "edit-9" });
  expect(await asked).toMatchObject({ ok: true, ask: { asked: true } });
});
