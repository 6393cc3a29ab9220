/*
 * Checks where the window opens, which options it gets, and how it reacts to crashes, lost focus
 * and clicks. The pure functions are called directly with work areas and flags. For the rest,
 * studioOf hands createStudioWindow a fake window built on an event emitter, and the test plays
 * the shell by emitting events on it or on its webContents. Time comes from a test clock, so an
 * hour passes at once.
 */
import { EventEmitter } from "node:events";
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { ShellWindows } from "#main/shell/contract.ts";
import { boundsFor, createStudioWindow, windowOptions } from "./window.ts";

// In the third row, 1000 less two margins of 24 is 952, so the minimum of 960 applies and x is
// (1000 - 960) / 2 = 20. In the fourth, the display is smaller than the minimum and is filled. The
// last row has no usable size, so the fallback area of 1208 by 824 leaves 24 on each side.
test.each([
  { area: [0, 25, 1440, 875], frame: [140, 75, 1160, 776] },
  { area: [0, 25, 1280, 775], frame: [60, 49, 1160, 727] },
  { area: [0, 0, 1000, 700], frame: [20, 24, 960, 652] },
  { area: [0, 0, 800, 600], frame: [0, 0, 800, 600] },
  { area: [-1920, 0, 1920, 1050], frame: [-1540, 137, 1160, 776] },
  { area: [0, 0, 0, Number.NaN], frame: [24, 24, 1160, 776] },
])("opens at $frame in a work area of $area", ({ area, frame }) => {
  // NaN reaches boundsFor as it is, since a default replaces only undefined. Object.values ties
  // the expected frame to the order x, y, width, height.
  const [x = 0, y = 0, width = 0, height = 0] = area;
  expect(Object.values(boundsFor({ x, y, width, height }))).toEqual(frame);
});

// At 1300, 1172 stay clear of the 128. Less the margins, the width is 1124, and the 48 left over
// are halved to x = 24. At 1024, only 896 would stay clear, less than the minimum of 960, so the
// 128 are disregarded.
test.each([
  { name: "stays in the middle where Moxel is beside it", width: 1440, frame: [140, 1160] },
  { name: "gives way to Moxel", width: 1300, frame: [24, 1124] },
  { name: "keeps its smallest size beside Moxel", width: 1090, frame: [1, 960] },
  { name: "takes the whole of a narrow display", width: 1024, frame: [24, 976] },
])("$name", ({ width, frame }) => {
  const bounds = boundsFor({ x: 0, y: 0, width, height: 800 }, 128);
  expect([bounds.x, bounds.width]).toEqual(frame);
});

test("has the system's Close button on both systems", () => {
  // With no work area, boundsFor uses its fallback, which is enough where only the title bar
  // matters.
  const options = (isMac: boolean) =>
    windowOptions({ bounds: boundsFor(undefined), dark: false, isMac, partition: "studio" });
  expect(options(true)).toMatchObject({ titleBarStyle: "hiddenInset" });
  expect(options(false)).toMatchObject({
    titleBarStyle: "hidden",
    titleBarOverlay: { height: expect.any(Number) },
  });
});

test("never uses a browsing session that is kept on disk", () => {
  // Electron keeps a session on disk if its name starts with "persist:". Such a name must leave
  // the key out altogether.
  const preferences = (partition: string) =>
    windowOptions({ bounds: boundsFor(undefined), dark: false, isMac: true, partition })
      .webPreferences;
  expect(preferences("persist:studio")).not.toHaveProperty("partition");
  expect(preferences("studio")).toHaveProperty("partition", "studio");
});

/** Its window is `made`. */
const studioOf = (made: object, clock: ReturnType<typeof createTestClock>, noteRaise = () => {}) =>
  createStudioWindow({
    clock,
    BrowserWindow: function () {
      // A constructor that returns an object makes `new` yield that object. An arrow function
      // could not be called with `new`.
      return made;
    } as unknown as ShellWindows,
    screen: {
      // The two display mocks return undefined, so the window takes the fallback bounds.
      getCursorScreenPoint: () => ({ x: 0, y: 0 }),
      getDisplayNearestPoint: vi.fn(),
      getPrimaryDisplay: vi.fn(),
    },
    moxelRoom: () => 0,
    page: "studio.html",
    partition: "studio",
    dark: () => true,
    isMac: true,
    noteRaise,
    onShown() {},
    onClosed() {},
  });

test("a page that crashes is loaded again, and one that keeps crashing leaves no empty window", async () => {
  const clock = createTestClock();
  const reload = vi.fn();
  let isDestroyed = false;
  const webContents = Object.assign(new EventEmitter(), { setWindowOpenHandler() {}, reload });
  const made = Object.assign(new EventEmitter(), {
    webContents,
    // Read through a closure because the store of the open window asks again on each call. destroy
    // emits no "closed" here, so isOpen turns false through this flag alone.
    isDestroyed: () => isDestroyed,
    destroy: () => void (isDestroyed = true),
    loadFile: async () => {},
  });
  const studio = studioOf(made, clock);
  studio.open();
  // The second crash comes an hour after the first reload, beyond the 60 s limit, and reloads
  // again. The third comes 5 s after that and destroys the window, so the count stays at 2.
  for (const { afterMs, loads, isOpen } of [
    { afterMs: 0, loads: 1, isOpen: true },
    { afterMs: 3_600_000, loads: 2, isOpen: true },
    { afterMs: 5_000, loads: 2, isOpen: false },
  ]) {
    await clock.advance(afterMs);
    webContents.emit("render-process-gone");
    // The reload is put off with a delay of 0, so the clock must run once more before it can be
    // seen.
    await clock.advance(0);
    expect({ loads: reload.mock.calls.length, isOpen: studio.isOpen() }).toEqual({ loads, isOpen });
  }
});

test("the window still counts as the one in front when a click on the typing box has just left it", async () => {
  const clock = createTestClock();
  const isFocused = vi.fn(() => true);
  const webContents = Object.assign(new EventEmitter(), { setWindowOpenHandler() {} });
  const made = { webContents, isFocused, isDestroyed: () => false, loadFile: async () => {} };
  const window = Object.assign(new EventEmitter(), made);
  const studio = studioOf(window, clock);
  studio.open();
  // No blur has happened yet, so only isFocused can make this true.
  expect(studio.wasFocused()).toBe(true);
  isFocused.mockReturnValue(false);
  window.emit("blur");
  // 300 ms after the blur is within the 1500 ms that still count. The next step brings it to 5300
  // ms, which is beyond them.
  await clock.advance(300);
  expect(studio.wasFocused()).toBe(true);
  await clock.advance(5000);
  expect(studio.wasFocused()).toBe(false);
});

test("a click that opens it is reported before the app becomes active, or the app beneath would return", () => {
  const heard: string[] = [];
  const webContents = Object.assign(new EventEmitter(), { setWindowOpenHandler() {} });
  const show = () => heard.push("show");
  const made = { webContents, show, isDestroyed: () => false, loadFile: async () => {} };
  const window = Object.assign(new EventEmitter(), made);
  // open counts as asked for by default, which is what makes it call noteRaise.
  studioOf(window, createTestClock(), () => heard.push("raise")).open();
  expect(heard).toEqual(["raise"]); // the page may take long to load
  window.emit("ready-to-show");
  expect(heard).toEqual(["raise", "show"]);
});
