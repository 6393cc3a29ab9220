import { expect, test, vi } from "vitest";
import { partOf } from "#dev/test-kit/video/editing-lane.ts";
import type { RenderSpecWire } from "#main/shared/render-spec-wire.ts";
import { createExports } from "./exports.ts";

test("the computer doesn't go to sleep by itself while a movie is made, and may again afterwards", async () => {
  const powerSaveBlocker = { start: vi.fn(() => 7), stop: vi.fn() };
  const exports = createExports(
    partOf({
      dataFolder: "/data",
      shell: { powerSaveBlocker },
      settings: { getSettings: () => ({ video: {} }) },
      busy: { contribute: () => {} },
      onStartup: () => {},
      onQuit: () => {},
    }),
  );
  const movie = exports.render(partOf<RenderSpecWire>({})); // fails: this computer has no exporter
  // Checked before anything is awaited, so `render` has to start the blocker synchronously.
  expect(powerSaveBlocker.start).toHaveBeenCalledOnce();
  expect(powerSaveBlocker.stop).not.toHaveBeenCalled();
  expect(await movie).toMatchObject({ ok: false });
  // The release may come shortly after the result, hence the wait. The 7 is the id that `start`
  // gave out, and it must come back to `stop` once.
  await vi.waitFor(() => expect(powerSaveBlocker.stop).toHaveBeenCalledExactlyOnceWith(7));
});
