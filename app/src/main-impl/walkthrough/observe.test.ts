/*
 * Runs the observer on a stubbed reader and shell, and changes what the reader returns between
 * calls. A granted read gives an observation; a refused, unavailable or failing one gives null
 * from both functions.
 */
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { type AxFrontmostRead, noFrontmost } from "#main/screen/ax/reader/index.ts";
import { createObserve } from "./observe.ts";

const LAPTOP = { bounds: { x: 0, y: 0, width: 1000, height: 800 }, scaleFactor: 2 };
const front = (more: Partial<AxFrontmostRead> = {}): AxFrontmostRead => ({
  ...noFrontmost({ reason: "" }),
  available: true,
  granted: true,
  app: "com.inkwell.charts",
  pid: 512,
  ...more,
});

test("returns null for an unreadable app, and measures the pointer from the main display", async () => {
  const readFrontmost = vi.fn(async () => front());
  const shell = {
    screen: { getCursorScreenPoint: () => ({ x: 1400, y: 50 }), getPrimaryDisplay: () => LAPTOP },
    BrowserWindow: { getFocusedWindow: () => expect.fail("no browser is in front") },
  };
  // only the parts of the shell that it uses
  const deps = { shell, readFrontmost, clock: createTestClock() } as unknown as Parameters<
    typeof createObserve
  >[0];
  const { moxelObserve, workflowObs, isOwnApp } = createObserve(deps);
  // The pointer at 1400, 50 is to the right of the 1000-wide main display. It is not clamped to
  // it, and the scale factor of 2 makes it 2800, 100.
  expect(await moxelObserve()).toMatchObject({
    app: "com.inkwell.charts",
    cursorPos: { x: 2800, y: 100 },
  });

  for (const read of [front({ granted: false }), noFrontmost({ reason: "no-output" })]) {
    readFrontmost.mockResolvedValue(read);
    expect([await moxelObserve(), await workflowObs()]).toEqual([null, null]);
  }
  readFrontmost.mockRejectedValue(new Error("hangs"));
  expect([await moxelObserve(), await workflowObs()]).toEqual([null, null]);

  readFrontmost.mockResolvedValue(front({ app: "com.ottervale.app", pid: process.pid }));
  // Our own app id is learned from a read that carries this process's pid, so this call must come
  // before `isOwnApp` is asked.
  await moxelObserve();
  expect(["com.ottervale.app", "com.inkwell.charts"].map(isOwnApp)).toEqual([true, false]);
});
