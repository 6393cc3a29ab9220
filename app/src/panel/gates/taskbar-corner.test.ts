/*
 * Checks the panel's placement on a 1920 by 1080 screen with the taskbar on each edge or absent.
 * Edge detection comes first, then the window frame for both backdrops, then the hidden start
 * position and its test against neighbouring displays.
 */
import { expect, test } from "vitest";
import type { Rect } from "#page/lib/common/geometry.ts";
import {
  behind,
  type DisplayArea,
  frameFor,
  onOtherDisplay,
  taskbarEdge,
} from "./taskbar-corner.ts";

const rect = (x: number, y: number, width: number, height: number): Rect => ({
  x,
  y,
  width,
  height,
});
const SCREEN = rect(0, 0, 1920, 1080);
const AT = {
  bottom: rect(0, 0, 1920, 1032),
  top: rect(0, 48, 1920, 1032),
  left: rect(62, 0, 1858, 1080),
  right: rect(0, 0, 1858, 1080),
  none: SCREEN,
};

// The 1872 by 1032 area is 48 points short on two sides, and on a tie the bottom wins. NaN makes
// the area invalid, which gives no edge.
test.each([
  ["bottom", AT.bottom],
  ["top", AT.top],
  ["left", AT.left],
  ["right", AT.right],
  ["none", AT.none],
  ["bottom", rect(0, 0, 1872, 1032)],
  ["none", rect(0, 0, Number.NaN, 1032)],
])("the taskbar is at the %s of %j", (edge, workArea) => {
  expect(taskbarEdge(SCREEN, workArea)).toBe(edge);
});

// For the bottom, x is 1920 - 12 - 576 = 1332 and the solid window is 143 + 8 = 151 high, so y is
// 1032 - 151 = 881. Glass leaves out the 8-point gap.
test.each([
  { at: "bottom", solid: rect(1332, 881, 576, 151), glass: rect(1332, 881, 576, 143) },
  { at: "none", solid: rect(1332, 881, 576, 151), glass: rect(1332, 881, 576, 143) },
  { at: "top", solid: rect(1332, 48, 576, 151), glass: rect(1332, 56, 576, 143) },
  { at: "left", solid: rect(62, 925, 584, 143), glass: rect(70, 925, 576, 143) },
  { at: "right", solid: rect(1274, 925, 584, 143), glass: rect(1274, 925, 576, 143) },
] as const)("places the card just clear of a taskbar at the $at", ({ at, solid, glass }) => {
  const display = { bounds: SCREEN, workArea: AT[at] };
  const card = { width: 576, height: 143 };
  expect(frameFor(display, card, "solid")?.window).toEqual(solid);
  expect(frameFor(display, card, "acrylic")?.window).toEqual(glass);
});

test("rises from behind the taskbar, unless that would cross another display", () => {
  const home: DisplayArea = { id: 1, bounds: SCREEN, workArea: AT.bottom };
  const start = behind(rect(1332, 881, 576, 143), "bottom");
  // 881 + 143 + 8 = 1032, the taskbar's upper edge.
  expect(start).toEqual(rect(1332, 1032, 576, 143));
  const below = { id: 2, bounds: rect(0, 1080, 1920, 1080), workArea: rect(0, 1080, 1920, 1080) };
  const beside = { id: 3, bounds: rect(1920, 0, 1920, 1080), workArea: rect(1920, 0, 1920, 1080) };
  // Same bounds under another id: a mirror must not count as another display.
  const mirror = { ...home, id: 4 };
  expect(onOtherDisplay(start, [home, mirror, beside], home)).toBe(false);
  expect(onOtherDisplay(start, [home, below], home)).toBe(true);
});
