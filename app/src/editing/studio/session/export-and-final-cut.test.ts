/*
 * Drives a test session from opening a made edit to sending it out, and checks what reaches the
 * mocked exporter and lane. Each test opens the edit first, since both ways out work on the open
 * one.
 */
import { realpathSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestStudio } from "#dev/test-kit/video/studio-session.ts";

const folder = testFolder();

test("a movie reads only the files that the edit used, and says which one it misses", async () => {
  const { session, exporter } = createTestStudio(folder);
  await session.openEditor("edit-1");
  await session.exportMovie({ codec: "h264", captions: "none", alsoFinalCut: false });
  const [request] = exporter.start.mock.calls[0] as unknown as [
    { allowed(file: string): boolean; missing: string; name: string; dir: string },
  ];
  expect(request).toMatchObject({ missing: "other", name: "Talk r3", dir: folder() });
  // The exporter's check looks for the exact string in a set, so each name is resolved to its real
  // path before it's asked about.
  const mayRead = (name: string) => request.allowed(realpathSync(folder(name)));
  expect(["talk.mov", "side.mov", "song.m4a", "secret.mov", "logo.png"].map(mayRead)).toEqual([
    true,
    true,
    true,
    false,
    false,
  ]);
});

test("a refused import can be tried again", async () => {
  const { session, lane } = createTestStudio(folder);
  await session.openEditor("edit-1");
  expect(await session.openInFinalCut()).toMatchObject({
    why: "not-imported",
    finalCut: { ready: true, failed: true },
  });
  // The failed try left ready true and opening false, so the same edit can be sent without opening
  // it anew.
  lane.openInFinalCut.mockResolvedValue({ ok: true, imported: "verified" });
  expect(await session.openInFinalCut()).toMatchObject({ ok: true, finalCut: { done: true } });
  expect(await session.openInFinalCut()).toEqual({ ok: false, why: "already-sent" });
});
