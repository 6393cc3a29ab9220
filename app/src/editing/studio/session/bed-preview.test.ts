import { writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestStudio } from "#dev/test-kit/video/studio-session.ts";
import { deferred } from "#main/shared/async.ts";

const folder = testFolder();

test("the music's preview of another version waits for the one that is being stopped", async () => {
  const { session, deps, timeline } = createTestStudio(folder);
  const loop = folder("loop.caf");
  writeFileSync(loop, "a loop");
  timeline.spec.media = [{ id: "l", kind: "loop", file: loop }];
  Object.assign(timeline.spec, { music: { pieces: [{ media: "l", seq: { start: 0, end: 9 } }] } });
  const stopped = deferred<unknown>();
  const renderBed = vi.fn(async (_: unknown, file: string): Promise<unknown> => {
    if (renderBed.mock.calls.length === 1) return stopped.promise;
    writeFileSync(file, "music");
    return { ok: true, file };
  });
  const bed = { ...deps.bed, renderBed, folder: () => folder() };
  Object.assign(deps, { bed, loopFiles: async () => [loop], loopRoots: [folder()] });
  await session.openEditor("edit-1");
  await vi.waitFor(() => expect(renderBed).toHaveBeenCalled());
  await session.openEditor("edit-0");
  expect(bed.cancelBed).toHaveBeenCalled();
  stopped.resolve({ ok: false, code: "cancelled", words: null });
  expect(await session.bed()).toMatchObject({ bed: { state: "ready" } });
});
