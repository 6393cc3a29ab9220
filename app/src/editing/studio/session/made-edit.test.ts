/*
 * Opens made edits in a test session and checks what the page gets: addresses in place of paths,
 * the kit's logo, and a timeline that is read again after a failure. The lane's mocks and the
 * clock are changed between calls, so the order of the steps matters.
 */
import { mkdirSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestStudio } from "#dev/test-kit/video/studio-session.ts";

const folder = testFolder();
const ADDRESS = /^ot-media:\/\/m\/[0-9a-f]{32}$/;

test("the page can play the edit's own files, by their addresses alone", async () => {
  const { session, addresses } = createTestStudio(folder);
  const state = await session.openEditor("edit-1");
  expect(state).toMatchObject({
    mode: "editor",
    history: { back: { version: 2 }, forward: null },
    edit: {
      logo: { gone: true },
      spec: {
        output: { name: "Talk r3.mp4" },
        media: [
          { id: "a", url: expect.stringMatching(ADDRESS) },
          { id: "b", url: expect.stringMatching(ADDRESS) },
          { id: "c", kind: "video" },
          { id: "s", url: expect.stringMatching(ADDRESS) },
          { id: "d", kind: "image" },
          { id: "e", kind: "image" },
          { id: "e", kind: "video" },
        ],
      },
    },
  });
  expect(JSON.stringify(state)).not.toContain(folder());
  // Only a, b and s get an address. The second e is a video, but its id was already seen as an
  // image, so it's skipped.
  expect(JSON.stringify(state).match(/ot-media/g)).toHaveLength(3);
  expect(await session.set("cut.fillers", false)).toEqual({ ok: false, why: "made-edit" });
  session.cancel();
  expect(addresses.size()).toBe(0);
});

test("the kit's own logo is drawn", async () => {
  const { session, deps } = createTestStudio(folder);
  mkdirSync(folder("account"), { recursive: true });
  // The kit has to hold the logo before the edit opens, because the opening looks for the logo's
  // file and starts reading it.
  deps.kit.write({ logo: { file: folder("logo.png") } });
  expect(await session.openEditor("edit-1")).toMatchObject({ edit: { logo: { has: true } } });
  expect(await session.logo()).toMatchObject({ ok: true, width: 2 });
});

test("a timeline that couldn't be read is read again later, and keeps the change under way", async () => {
  const { session, lane, runs, timeline, clock } = createTestStudio(folder);
  lane.editorTimeline.mockResolvedValue({ ok: false, error: "unavailable" });
  expect(await session.openEditor("edit-1")).toMatchObject({ edit: null, editWhy: "unavailable" });
  await session.askChange("shorter", { via: "typed" });
  runs["edit-9"] = { state: "running" };
  lane.editorTimeline.mockResolvedValue(timeline);
  // The clock hasn't moved, so the timeline isn't read yet, though it would now succeed. After
  // 6000 ms the wait of 5000 is over.
  expect(await session.fresh()).toMatchObject({ edit: null });
  await clock.advance(6000);
  // Opening anew builds a new edit, but the change is kept by run id in the session and is handed
  // on.
  expect(await session.fresh()).toMatchObject({ edit: { revision: 3 }, ask: { change: "making" } });
});
