import { afterEach, expect, test } from "vitest";
import { pageMapOf } from "#dev/test-kit/page/page-map.ts";
import { growBox } from "#page/lib/common/geometry.ts";
import { page } from "../page-state.ts";
import { cleanSurfaceLight } from "./surface-light.ts";

afterEach(() => {
  page.occupancy = null;
});

test("the outline of a control is light on a dark panel, also where a white page ends beside it", () => {
  // Column 5 lies half on the page and half on the panel: the one shade that several of the cells share.
  const lumaAt = (column: number, row: number) =>
    column < 5 ? 255 : column === 5 ? 183 : 40 + column + row;
  page.occupancy = pageMapOf({ lumaAt });
  const control = { x: 124, y: 100, w: 260, h: 36 };
  expect(cleanSurfaceLight(growBox(control, 6), control)).toBe(false);
});
