/*
 * Checks which edit a session answers for when openings overlap, when the open edit is cancelled,
 * and when another edit opens before the page has read it.
 */
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestStudio } from "#dev/test-kit/video/studio-session.ts";

const folder = testFolder();

test("of two openings the last stands, and a closed edit answers nothing", async () => {
  const { session } = createTestStudio(folder);
  // Neither opening is awaited here, so the second begins while the first is under way and the
  // first must give up.
  const first = session.open("edit-1");
  const second = session.open("edit-5");
  expect([await first, (await second).ok, session.runId()]).toEqual([
    { ok: false, why: "closed" },
    true,
    "edit-5",
  ]);
  session.cancel();
  expect(await session.set("cut.fillers", false)).toEqual({ ok: false, why: "closed" });
});

test("what a page was typing when another edit opened doesn't change that edit", async () => {
  const { session } = createTestStudio(folder);
  await session.open("edit-1");
  await session.fresh();
  expect(await session.set("cut.fillers", false)).toMatchObject({ ok: true });
  await session.open("edit-5");
  // The page hasn't called fresh since edit-5 opened, so this choice was meant for edit-1.
  expect(await session.set("cut.fillers", false)).toEqual({ ok: false, why: "closed" });
  await session.fresh();
  expect(await session.set("cut.fillers", false)).toMatchObject({ ok: true });
});
