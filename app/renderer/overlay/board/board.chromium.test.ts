/*
 * Drives the teaching board in a real page by pushing main-process messages and showing lesson
 * beats, then measures the elements that result. Messages and beats are in native pixels, while
 * measured boxes are in points, at half the size, so the sheet's 1600 by 1000 becomes 800 by 500.
 * Tests with a figure open the board first, because beats are fitted only while one is open. The
 * last test calls the fitting arithmetic directly, without a page.
 */
import { expect, test } from "vitest";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { all, boxOf, useLessonPage, VIEW, watch } from "#dev/test-kit/page/lesson-page.chromium.ts";
import { elapse } from "#dev/test-kit/page/page-time.ts";
import { shape } from "#dev/test-kit/page/shape-beat.ts";
import { containsBox, type Pair } from "#page/lib/common/geometry.ts";
import { cursorPivot } from "../cursor/node.ts";
import { boardFitTransform } from "./figure-fit.ts";
import { startBoard } from "./index.ts";

const { main, show } = useLessonPage(startBoard);
const unplaced = document.createElementNS("http://www.w3.org/2000/svg", "g");

const rect = { x: 400, y: 200, w: 1600, h: 1000 };
const close = { x: 1912, y: 232, w: 56, h: 56 };
/**
 * `more` is spread last, so a test can replace any field, even `rect`. Without a shot the board
 * has no capture and ignores copy messages.
 */
const open = (more = {}) => {
  const sheet = { theme: "paper", rect, close, copy: close, view: VIEW } as const;
  main.push("overlay:board", { op: "open", ...sheet, shot: null, image: VIEW, ...more });
};

// `why` lists the reports expected by the main process. The escape case expects none, because a
// close that arrives as a board message is quiet.
test.each([
  { why: ["close"], end: () => document.querySelector("button")?.click() },
  { why: ["clear"], end: () => main.push("overlay:clear", undefined) },
  { why: ["done"], end: () => show(false, [{ kind: "msg", text: "over" }]) },
  { why: [], end: () => main.push("overlay:board", { op: "close", why: "escape" }) },
])("folds and reports $why", async ({ why, end }) => {
  open();
  // The second open replaces the first board at once and without a report. The third has no usable
  // width and must be refused before the standing board is closed, so one sheet and one button
  // remain.
  open();
  open({ rect: { ...rect, w: NaN } });
  expect(all(".moxel-board, .moxel-board-close")).toHaveLength(2);
  end();
  await elapse(61_000);
  expect(all(".moxel-board, .moxel-board-close")).toEqual([]);
  expect(main.sent("boardClosed")).toEqual(why.map((it) => ({ why: it })));
});

test.each([
  { shot: "data:image/png;base64,AAAA", copies: 1 },
  { shot: "https://example.com/shot.png", copies: 0 },
])("makes $copies copies from $shot", ({ shot, copies }) => {
  open({ shot });
  main.push("overlay:board", { op: "copy", box: rect });
  // A second copy replaces the first, so two messages still leave one image.
  main.push("overlay:board", { op: "copy", box: close });
  expect(all(".moxel-board-copy image")).toHaveLength(copies);
});

test("a figure that grows past the edge twice stays joined and on the board", async () => {
  open();
  // The board ends at y 1200. The corner at 1400 only forces a move, but the one at 2200 makes the
  // figure 1600 high on a board of 1000, so it must also shrink.
  const corners: Pair[] = [
    [600, 600],
    [900, 900],
    [1200, 1400],
    [1400, 2200],
  ];
  const sides = corners.slice(1).map((to, i) => shape("line", corners[i] ?? to, to));
  show(false, sides);
  await watch();
  const lines = all(".moxel-pen-line").map(boxOf);
  const board = { x: 200, y: 100, w: 800, h: 500 };
  expect(lines.map((line) => containsBox(board, line))).toEqual([true, true, true]);
  // Each side starts where the one before it ends, so the top of a line should meet the bottom of
  // the previous one. The tolerance leaves room for the drawn stroke.
  const gaps = lines.slice(1).map(({ y }, i) => y - (lines[i]?.y ?? 0) - (lines[i]?.h ?? 0));
  expect(Math.max(...gaps.map(Math.abs))).toBeLessThan(6);
});

test("a square that arrives after its figure has moved onto the board still lies outside it", async () => {
  open();
  const built = (coords: Pair[], square: boolean): SceneBeat => ({
    kind: "shape",
    shape: square ? "path" : "polygon",
    ...(square && { square }),
    coords,
    label: "",
  });
  const top: Pair = [800, 800];
  const corner: Pair = [800, 1100];
  const right: Pair = [1100, 1100];
  const under = built([corner, [800, 1400], [1100, 1400], right], true);
  show(false, [built([top, corner, right], false), under]);
  await watch();
  // These corners lie on the triangle's own side of the edge from `top` to `corner`, so the square
  // has to be drawn on the other side, to the left of x 800.
  show(false, [built([top, [1100, 800], right, corner], true)], { append: true });
  await watch();
  const square = all(".moxel-pen-line").map(boxOf).at(-1);
  // The figure is 600 high and fits unscaled, so it is only lifted and that edge stays at x 800,
  // or 400 points. Ten more points allow for the stroke.
  expect((square?.x ?? 0) + (square?.w ?? 0)).toBeLessThan(410);
});

test("Moxel points at a figure where it lies after it has moved onto the board", async () => {
  open();
  const point: SceneBeat = { kind: "point", x: 1000, y: 1400, label: "" };
  show(false, [shape("line", [600, 800], [1000, 1400]), point]);
  const away: number[] = [];
  await watch(() => {
    const [line] = all(".moxel-pen-line").map(boxOf);
    const nib = cursorPivot(document.querySelector(".moxel-point-cursor--landed") ?? unplaced);
    // The line runs down and to the right, so its end, where the beat points, is the lower right
    // corner of its box. The nib is halved from native pixels to points.
    if (line && nib)
      away.push(Math.hypot(nib.x / 2 - line.x - line.w, nib.y / 2 - line.y - line.h));
  });
  expect(Math.max(...away)).toBeLessThan(12);
  // Without this check a cursor that never landed would pass, since the maximum of an empty list
  // is -Infinity.
  expect(away.length).toBeGreaterThan(5);
});

test("a streamed figure that is repainted stays on the board", () => {
  open();
  show(false, [shape("line", [600, 600], [1400, 1500])], { paintedCount: 1 });
  const board = { x: 200, y: 100, w: 800, h: 500 };
  // Measured straight after `show`, with no wait, so the line must already be painted in its
  // fitted place.
  expect(all(".moxel-pen-line").map((line) => containsBox(board, boxOf(line)))).toEqual([true]);
});

// In the first case 300 shrinks to 200, so the scale is 2/3. Scaling about the centre at x 150
// adds 50, and the right edge at 250 must come back 40 to 210, which leaves 10. The second box
// fits unscaled and only moves 40 to the left.
test.each([
  { box: { x: 0, y: 0, w: 300, h: 100 }, side: 200, fit: [2 / 3, 10, 50 / 3] },
  { box: { x: 250, y: 50, w: 100, h: 100 }, side: 300, fit: [1, -40, 0] },
])("fits a box into a square of $side", ({ box, side, fit }) => {
  const { a, bx, by } = boardFitTransform(box, { x: 10, y: 10, w: side, h: side });
  expect([a, bx, by]).toEqual(fit.map((value) => expect.closeTo(value)));
});
