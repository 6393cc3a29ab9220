import { afterEach, expect, test } from "vitest";
import { pageMapOf } from "#dev/test-kit/page/page-map.ts";
import { growBox } from "#page/lib/common/geometry.ts";
import { page } from "../page-state.ts";
import { cleanSurfaceLight } from "./surface-light.ts";

afterEach(() => {
  page.occupancy = null;
});

const control = { x: 100, y: 100, w: 60, h: 20 };
const isControl = (column: number, row: number) => row === 5 && column >= 5 && column <= 7;
const darkPill = (column: number, row: number) =>
  isControl(column, row) ? (column === 7 ? 240 : 30) : 200;
const rims = (by: number) => [100 - by, 120 + by].map((y) => ({ x: 90, y, w: 80, h: 0 }));

test.each([
  { name: "a surface of luma 122", map: pageMapOf({ lumaAt: () => 122 }), isLight: false },
  { name: "a surface of luma 123", map: pageMapOf({ lumaAt: () => 123 }), isLight: true },
  {
    name: "a light surface with dark, busy neighbours",
    map: pageMapOf({ lumaAt: (_, row) => (row === 4 ? 230 : 10), isBusy: (_, row) => row !== 4 }),
    isLight: true,
  },
  {
    name: "a dark control whose edges are unread",
    map: pageMapOf({ lumaAt: darkPill }),
    isLight: true,
  },
  {
    name: "a dark pill under the ring",
    map: pageMapOf({ lumaAt: darkPill, edges: rims(8) }),
    isLight: false,
  },
  {
    name: "the rims of other rows",
    map: pageMapOf({ lumaAt: darkPill, edges: rims(18) }),
    isLight: true,
  },
])("$name: near-black ink is $isLight", ({ map, isLight }) => {
  page.occupancy = map;
  expect(cleanSurfaceLight(growBox(control, 6), control)).toBe(isLight);
});

test("the outline of a control is light on a dark panel, also where a white page ends beside it", () => {
  // Column 5 lies half on the page and half on the panel: the one shade that several of the cells share.
  const lumaAt = (column: number, row: number) =>
    column < 5 ? 255 : column === 5 ? 183 : 40 + column + row;
  page.occupancy = pageMapOf({ lumaAt });
  const beside = { x: 124, y: 100, w: 260, h: 36 };
  expect(cleanSurfaceLight(growBox(beside, 6), beside)).toBe(false);
});
