/*
 * Checks how a contact sheet is laid out: exact sizes for tiles of a wished length, then limits
 * that must hold when no length is wished.
 */
import { expect, test } from "vitest";
import { sheetLayout } from "./index.ts";

const HD = { width: 1920, height: 1080 };

// The sizes include 4 pixels between and around the tiles: 6 × 320 + 7 × 4 = 1948 wide and 4 × 180
// + 5 × 4 = 740 high.
test.each([
  {
    name: "24 small tiles",
    count: 24,
    shape: { ...HD, tileLong: 320, columns: 6 },
    layout: { tile: [320, 180], size: [1948, 740], decode: [480, 270], font: 14 },
  },
  {
    name: "24 large tiles, shrunk to the sheet's limits",
    count: 24,
    shape: { ...HD, tileLong: 854, columns: 6 },
    layout: { tile: [412, 232], size: [2500, 948], decode: [618, 348], font: 17 },
  },
  {
    name: "tiles of an upright recording",
    count: 4,
    shape: { width: 1080, height: 1920, tileLong: 854, columns: 2 },
    layout: { tile: [480, 854], size: [972, 1720], decode: [480, 854], font: 20 },
  },
])("lays out $name", ({ count, shape, layout }) => {
  const { boxes, ...rest } = sheetLayout(count, shape);
  expect(rest).toMatchObject(layout);
  const [width, height] = rest.tile;
  // Each case fills its last row, so the last box must end 4 pixels from the right and bottom
  // edges.
  expect(boxes.at(-1)).toEqual([
    rest.size[0] - 4 - width,
    rest.size[1] - 4 - height,
    width,
    height,
  ]);
});

test.each([1, 2, 5, 12, 24])("%i tiles without a wish fill a sheet within its limits", (count) => {
  for (const shape of [HD, { width: 1080, height: 1920 }]) {
    const { size, tile } = sheetLayout(count, shape);
    expect(Math.max(...size)).toBeLessThanOrEqual(2576);
    expect(Math.max(...tile)).toBeGreaterThanOrEqual(300);
  }
});
