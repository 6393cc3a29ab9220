/*
 * Checks what is read from a screenshot on two kinds of input: painted canvases where pixels
 * matter, and grids typed as text where only the layout of busy and free cells does. The typed
 * grids go straight to the region, overlap and formatting functions, so those cases don't depend
 * on how a bitmap is turned into cells. Controls are converted from points to pixels first, and
 * rectangles are then laid over a grid.
 */
import { describe, expect, test } from "vitest";
import { busyFraction } from "#page/lib/common/cell-grid.ts";
import { formatSpaceBlock, freeRegions } from "./free-regions.ts";
import { controlRects, lightFromBitmap, occupancyFromBitmap, withBusyRects } from "./grid.ts";
import { createCanvas } from "#dev/test-kit/page/canvas.ts";

/** Rows of "." for free and "#" for busy cells, 10 pixels wide. */
function gridOf(...rows: string[]) {
  // Cells run row by row in one array, so each string must be as long as the first, which alone
  // sets `cols`.
  const cells = Uint8Array.from(rows.join(""), (mark) => (mark === "#" ? 1 : 0));
  return { cols: rows[0]?.length ?? 0, rows: rows.length, cellPx: 10, cells };
}

test("marks cells with text busy and blank cells free, and records each cell's luminance", () => {
  const page = createCanvas(100, 50, 240);
  const { bmp, width, height } = page;
  page.fill(72, 0, 28, 24, 100);
  page.write(2, 2, 18, 12);
  const grid = occupancyFromBitmap(bmp, width, height);
  // Partial cells count: 100 / 24 gives 4 whole columns and a fifth of 4 pixels, and 50 / 24 gives
  // 3 rows.
  expect([grid.cols, grid.rows, grid.cellPx]).toEqual([5, 3, 24]);
  // Only the cell with writing is busy. The darker fill starts at 72 = 3 × 24, on a cell border,
  // so its cells are flat and stay free.
  expect([...grid.cells]).toEqual([1, 0, 0, 0, 0, ...Array(10).fill(0)]);
  expect([grid.luma[1], grid.luma[3], grid.luma[11]]).toEqual([240, 100, 0]); // the last row has no samples
  // A buffer one byte short gives a grid without columns, which `overlayPage` turns into null.
  expect(occupancyFromBitmap(bmp.subarray(1), width, height).cols).toBe(0);
});

test.each([
  { said: "inside one busy cell", box: { x: 11, y: 1, w: 5, h: 5 }, share: 1 },
  { said: "half on it", box: { x: 5, y: 0, w: 10, h: 9 }, share: 0.5 },
  { said: "a side between two cells touches both", box: { x: 0, y: 0, w: 10, h: 9 }, share: 0.5 },
  { said: "beside the page", box: { x: 90, y: 0, w: 10, h: 10 }, share: 0 },
])("busy share: $said", ({ box, share }) => {
  expect(busyFraction(gridOf(".#.", "..."), box)).toBe(share);
});

describe("free regions", () => {
  test("come largest first, without overlapping, and stop at small ones", () => {
    const grid = gridOf("....#...", "....#...", "....#...", "....#...", "########");
    expect(freeRegions(grid)).toEqual([
      { x: 0, y: 0, w: 40, h: 40 },
      { x: 50, y: 0, w: 30, h: 40 },
    ]);
    expect(freeRegions(grid, { max: 1 })).toHaveLength(1);
    // The larger region has 4 × 4 = 16 cells, one below this minimum.
    expect(freeRegions(grid, { minCells: 17 })).toEqual([]);
  });

  test("prefer the one that ends higher on a tie", () => {
    // Both free regions have 3 × 2 = 6 cells, exactly the minimum. The upper ends at 20, the lower
    // at 50.
    const [first] = freeRegions(gridOf("...#", "...#", "####", "#...", "#..."), { minCells: 6 });
    expect(first).toEqual({ x: 0, y: 0, w: 30, h: 20 });
  });

  test("are described to the model, excluding the bars at the top", () => {
    const block = formatSpaceBlock(gridOf("....", "....", "....", "...."), 40, 39);
    // The grid is 40 pixels high but the region is cut at 39, and 39 − 4 leaves 35.
    expect(block).toMatch(/^\n\n\[FREE_SPACE\] .*\n- from 0,4 to 40,39 \(40×35 px\)\n$/);
    expect(formatSpaceBlock(gridOf("....", "....", "...."), 40, 400)).toBe("");
    expect(formatSpaceBlock(gridOf("####"), 40, 40)).toBe("");
  });
});

test("controls count as busy where they lie on their own display, surfaces don't", () => {
  const frame = { displayScale: 2, displayBounds: { x: -100, y: 0, w: 100, h: 100 } };
  const at = (role: string, w: number, h: number) => ({ role, bounds: { x: -90, y: 5, w, h } });
  const rects = controlRects(
    [
      at("AXButton", 20, 10),
      at("AXTextField", 90, 90),
      at("AXStaticText", 5, 5),
      { role: "AXButton" },
    ],
    frame,
  );
  // The button starts 10 points right of the display's left side at −100, so at scale 2 its x is
  // 20. The 90 × 90 field covers 81% of the display and is left out, as are the static text and
  // the entry without bounds.
  expect(rects).toEqual([{ x: 20, y: 10, w: 40, h: 20 }]);
  const grid = gridOf("........");
  expect([...withBusyRects(grid, [{ x: 12, y: 0, w: 15, h: 5 }]).cells].join("")).toBe("01100000");
  expect(withBusyRects(grid, [])).toBe(grid);
  // The busy cells went into a copy; the grid passed in keeps its own.
  expect([...grid.cells]).not.toContain(1);
});

test("a page is light above a mean of 150", () => {
  const of = (level: number) => {
    const { bmp, width, height } = createCanvas(16, 16, level);
    return lightFromBitmap(bmp, width, height)?.light;
  };
  expect([of(149), of(152)]).toEqual([false, true]);
  expect(lightFromBitmap(null, 9, 9)).toBeNull();
});
