/*
 * Checks which parts of a display are greyed out, how much of the controlled app is left to see,
 * and the rectangle arithmetic under both. The mask cases draw their result as a small map of
 * characters, so that expected and actual pictures can be compared by eye. Window lists run from
 * front to back, and their order decides what covers what.
 */
import { describe, expect, test } from "vitest";
import type { Box } from "#page/lib/common/geometry.ts";
import {
  keptReading,
  MAIN_MENU_LAYER,
  MASK_GREY,
  maskRects,
  type MaskWindow,
  paintRects,
  type ScreenMask,
  subtract,
  toImageRects,
} from "./cu-mask.ts";

/**
 * Lies left of 0, so a mask that forgets the display's origin fails these tests.
 */
const display = { x: -100, y: 0, w: 100, h: 100 };
/**
 * Takes x from the display's left edge: at(20, 20, 60, 60) starts at -80 on the screen.
 */
const at = (x: number, y: number, w: number, h: number): Box => ({ x: x - 100, y, w, h });
const OWN = 1;
/**
 * The pid alone makes a window the app's own or another's; layer or id are added where a case
 * needs them.
 */
const own = (bounds: Box, more: Partial<MaskWindow> = {}) => ({ pid: OWN, bounds, ...more });
const other = (bounds: Box, more: Partial<MaskWindow> = {}) => ({ pid: 2, bounds, ...more });

/** Samples every tenth point of the display: "." is visible, "#" is masked. */
function painted(windows: MaskWindow[], more: Partial<ScreenMask> = {}): string[] {
  const rects = maskRects({ displayBounds: display, windows, targetPid: OWN, ...more });
  // The left and top edges belong to a rectangle, the right and bottom ones do not, so neighbours
  // do not overlap.
  const covers = (x: number, y: number) =>
    rects.some((it) => x >= it.x && x < it.x + it.w && y >= it.y && y < it.y + it.h);
  // Each string is a row of the display from top to bottom. The samples lie at 5, 25 and so on,
  // away from the edges of the windows, which are at multiples of 20.
  return [5, 25, 45, 65, 85].map((y) =>
    [5, 25, 45, 65, 85].map((x) => (covers(x - 100, y) ? "#" : ".")).join(""),
  );
}

describe("what a picture shows", () => {
  // Covers the samples 25, 45 and 65 both ways, which is the block of nine dots in the maps.
  const window = own(at(20, 20, 60, 60));
  const column = other(at(0, 0, 100, 100), { id: 9 });
  // Window 9 spans the display but is said to cover only x from 60 on. So the app stays visible at
  // 25 and 45 and is masked at 65.
  const only = [{ id: 9, cover: [at(60, 0, 40, 100)] }];
  // Swapping two windows in a list changes the map: another app's window masks the app only when
  // it comes first. In the menu bar case the status item at the right end masks the sample at 85,
  // though it lies in the strip that is kept.
  test.each([
    {
      said: "the app alone",
      windows: [window, other(at(0, 0, 100, 100))],
      shows: ["#####", "#...#", "#...#", "#...#", "#####"],
    },
    {
      said: "not what lies over it",
      windows: [other(at(0, 0, 40, 40)), window],
      shows: ["#####", "##..#", "#...#", "#...#", "#####"],
    },
    {
      said: "its windows over each other",
      windows: [own(at(0, 0, 40, 40)), window],
      shows: ["..###", "....#", "#...#", "#...#", "#####"],
    },
    {
      said: "none of ours, wherever they lie",
      windows: [window],
      more: { hide: [at(40, 40, 20, 20)] },
      shows: ["#####", "#...#", "#.#.#", "#...#", "#####"],
    },
    {
      said: "the menu bar, without status items",
      windows: [
        other(at(0, 0, 100, 20), { layer: MAIN_MENU_LAYER }),
        other(at(80, 0, 20, 20), { layer: 25 }),
      ],
      more: { menuBarHeight: 20 },
      shows: ["....#", "#####", "#####", "#####", "#####"],
    },
    {
      said: "what a transparent window leaves free",
      windows: [column, window],
      more: { through: only },
      shows: ["#####", "#..##", "#..##", "#..##", "#####"],
    },
    {
      said: "nothing when the transparency rule fails",
      windows: [column, window],
      more: {
        // A rule that throws must hide everything, the app included, because what covers the app
        // is then unknown.
        through: () => {
          throw new Error("no windows");
        },
      },
      shows: Array(5).fill("#####"),
    },
  ])("$said", ({ windows, more, shows }) => {
    expect(painted(windows, more)).toEqual(shows);
  });
});

describe("how much of the app stays visible", () => {
  const window = own(at(0, 0, 100, 100));
  const read = (windows: MaskWindow[], more: Partial<ScreenMask> = {}) =>
    keptReading({ displayBounds: display, windows, targetPid: OWN, ...more });
  // The share is the visible part of one app window: a foreign window of 50 by 100 over 100 by 100
  // leaves 0.5, and others is 50 percent. At 10 percent the reading is already "none", so more
  // than a tenth must show. When the front window is fully covered, the next one of the app is
  // read instead, while n still counts both.
  test.each([
    {
      said: "all",
      windows: [window],
      is: { kept: "whole", share: 1, of: { w: 100, h: 100, pct: 100, n: 1 } },
    },
    {
      said: "half, under another app",
      windows: [other(at(0, 0, 50, 100)), window],
      is: { kept: "part", share: 0.5, of: { others: 50, ours: 0 } },
    },
    {
      said: "exactly a tenth is not seen",
      windows: [other(at(0, 0, 90, 100)), window],
      is: { kept: "none", of: { pct: 10 } },
    },
    {
      said: "a twentieth, under our own card",
      windows: [window],
      more: { hide: [at(0, 0, 95, 100)] },
      is: { kept: "none", of: { ours: 95, others: 0 } },
    },
    {
      said: "a window behind the hidden one counts",
      windows: [other(at(0, 0, 30, 30)), own(at(0, 0, 30, 30)), own(at(40, 40, 50, 50))],
      is: { kept: "whole", window: at(40, 40, 50, 50), of: { n: 2 } },
    },
    {
      said: "a panel counts only without windows",
      windows: [own(at(0, 0, 9, 9), { layer: 3 })],
      is: { kept: "whole", of: { n: 1 } },
    },
    {
      said: "on another display",
      windows: [own({ x: 500, y: 0, w: 9, h: 9 })],
      is: { kept: null, window: null, share: null, of: null },
    },
  ])("$said", ({ windows, more, is }) => {
    // Only the listed fields are compared, so each case names just what it is about.
    expect(read(windows, more)).toMatchObject(is);
  });
});

test("subtracting leaves up to four pieces, and touching edges subtract nothing", () => {
  const whole = { x: 0, y: 0, w: 10, h: 10 };
  // A hole in the middle leaves a piece on each of its four sides.
  expect(subtract(whole, { x: 2, y: 2, w: 4, h: 4 })).toHaveLength(4);
  expect(subtract(whole, { x: -1, y: -1, w: 20, h: 20 })).toEqual([]);
  // The second box starts at x 10, where the first one ends, so they share no area and the whole
  // comes back.
  expect(subtract(whole, { x: 10, y: 0, w: 4, h: 4 })).toEqual([whole]);
});

test("rounds masked areas outward to whole pixels, clipped to the picture", () => {
  // The picture has 2 pixels to a point. The left edge 20.4 goes down to 20 and the right edge
  // 40.4 up to 41, which makes 21 wide, so no masked pixel is left half covered.
  const [rect] = toImageRects([{ x: 10.2, y: 0, w: 10, h: 5 }], { ...display, x: 0 }, 200, 200);
  expect(rect).toEqual({ x: 20, y: 0, w: 21, h: 10 });
  const paper = new Uint8Array(3 * 2 * 4);
  const grey = [MASK_GREY, MASK_GREY, MASK_GREY, 255];
  const clear = [0, 0, 0, 0];
  // The box starts above the picture and runs past its right side. Inside, only row 0 and column 2
  // remain, so just the third pixel turns grey and opaque.
  const once = [...paintRects(paper, 3, 2, [{ x: 2, y: -4, w: 9, h: 5 }])];
  expect(once).toEqual([...clear, ...clear, ...grey, ...clear, ...clear, ...clear]);
});
