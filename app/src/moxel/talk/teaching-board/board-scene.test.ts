import { expect, test } from "vitest";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import type { Pair } from "#page/lib/common/geometry.ts";
import { boardBeats, boardPage, figureStep, formatBoardBlock } from "./board-scene.ts";

const shape = (kind: "ellipse" | "polygon", ...coords: Pair[]) =>
  ({ kind: "shape", shape: kind, coords, label: "" }) as const;
const copy = (...coords: [Pair, Pair]) => ({ kind: "copy", coords }) as const;
const text = (words: string, x: number, y: number) =>
  ({ kind: "text", text: words, x, y }) as const;

test("the block states the slot, the first line and the figure's size", () => {
  const block = formatBoardBlock({ w: 1199.6, h: 700.4 });
  expect(block).toMatch(/^\n\n\[BOARD\] .*1200×700 px.*from 720,39 to 958,218.*at y 260 .*\.\n$/);
  expect(block).toContain("at most 233 px tall and 240 px wide, centred near 336,350");
  expect(formatBoardBlock({ w: 0, h: 700 })).toBe("");
});

test("beats move by the board's origin, without copies and marks of the screen", () => {
  const title = { kind: "step", text: "" } as const;
  const beats: SceneBeat[] = [
    title,
    shape("ellipse", [100, 80], [30, 20]),
    copy([50, 40], [10, 10]),
    copy([5, 0], [5, 9]),
    text("A", 1, 2),
    { kind: "target", token: "n1", label: "Share" },
    { kind: "point", x: 1, y: 1, label: "Share", grounded: true },
  ];
  expect(boardBeats(beats, { x: 400, y: 50 }, 2)).toEqual({
    beats: [title, shape("ellipse", [500, 130], [30, 20]), text("A", 401, 52)],
    copies: [{ x: 10, y: 10, w: 40, h: 30 }],
    paintedCount: 1,
    dropped: 2,
  });
});

test("only cells wholly on the board and away from its holes are clear", () => {
  const unread = { edges: null, vedges: null, cedges: null, words: null };
  const base = { cols: 5, rows: 2, cellPx: 10, cells: [], luma: [], ...unread };
  const hole = { x: 32, y: 0, w: 8, h: 5 };
  expect(boardPage(base, { x: 0.5, y: -5, w: 90, h: 30 }, [hole], "ink")).toMatchObject({
    cells: [1, 0, 0, 1, 1, 1, 0, 0, 0, 0],
    luma: [128, 38, 38, 38, 38, 128, 38, 38, 38, 38],
    words: [],
    board: "ink",
  });
});

test("the first polygon is the figure, and single capitals within reach label its corners", () => {
  const triangle = shape("polygon", [0, 0], [0, 30], [40, 30]);
  const first = figureStep(null, [
    shape("polygon", [1, 1], [2, 2]),
    triangle,
    text(" B ", 0, 42.5),
  ]);
  expect(first).toEqual({ fig: { corners: triangle.coords, labels: { 1: "B" } }, changed: true });
  const ignored = [text("B", 0, 30), text("BC", 0, 0), text("a", 0, 0), text("C", 53, 30)];
  expect(figureStep(first.fig, [...ignored, triangle])).toEqual({ ...first, changed: false });
});
