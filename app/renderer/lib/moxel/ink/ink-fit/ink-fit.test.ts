import { expect, test } from "vitest";
import { type Box, boxesIntersect, boxOf, unionOf } from "#page/lib/common/geometry.ts";
import type { Point } from "../../script/beats/beat.ts";
import { type MarkBeat, markFor } from "../mark-kit/index.ts";
import {
  cleanGeometry,
  columnOf,
  fitKitMark,
  fitMark,
  type FitOptions,
  fitShape,
  markLinePoints,
  noteSpot,
  pageInk,
  placeNote,
  regionOf,
  withoutBody,
  wordHits,
} from "./index.ts";

/** Words of 60 by 14, 6 apart; the lines' tops stand `pitch` apart. */
function text(lines: number, words: number, pitch: number, x = 200, y = 200): Box[] {
  return Array.from({ length: lines * words }, (_, i) => ({
    x: x + (i % words) * 66,
    y: y + Math.floor(i / words) * pitch,
    w: 60,
    h: 14,
  }));
}
const free = (shape: "circle" | "ellipse" | "rect" | "line" | "path", ...coords: Point[]) =>
  ({ kind: "shape", shape, coords, label: "" }) satisfies MarkBeat;
const around = ({ x, y, w, h }: Box, shape: "ellipse" | "rect", gap = 3) =>
  shape === "rect"
    ? free("rect", [x - gap, y - gap], [x + w + gap, y + h + gap])
    : free("ellipse", [x + w / 2, y + h / 2], [w * 0.55, h]);

/** What the capture shows: a cell counts if one of the boxes touches it. */
function captureOf(boxes: readonly Box[], { cols = 60, rows = 30, cellPx = 24 } = {}) {
  const cells = Array.from({ length: cols * rows }, (_, i) => {
    const cell = { x: (i % cols) * cellPx, y: Math.floor(i / cols) * cellPx, w: cellPx, h: cellPx };
    return boxes.some((box) => boxesIntersect(box, cell)) ? 1 : 0;
  });
  return { cols, cellPx, cells };
}

const lone = text(1, 3, 0);
const dense = text(5, 5, 20);
const tight = text(5, 5, 15);
const spread = text(5, 3, 60);
const tower: Box[] = [{ x: 200, y: 200, w: 300, h: 90 }, ...text(1, 3, 0, 220, 240)];

test.each<{
  said: string;
  words: Box[];
  drawn: MarkBeat;
  options?: FitOptions;
  becomes: string | null;
  about?: Partial<Box>;
}>([
  {
    said: "an ellipse around a line that stands alone",
    words: lone,
    drawn: around({ x: 200, y: 200, w: 192, h: 14 }, "ellipse"),
    becomes: "oval",
    about: { x: 200, w: 192 },
  },
  {
    said: "a box around three lines with space around them",
    words: [...text(3, 3, 20), ...text(2, 3, 20, 200, 340)],
    drawn: around({ x: 200, y: 200, w: 192, h: 54 }, "rect"),
    becomes: "box",
    about: { h: 54 },
  },
  {
    said: "a circle around one short word",
    words: [{ x: 200, y: 200, w: 16, h: 14 }],
    drawn: free("circle", [208, 207], [222, 207]),
    becomes: "ring",
  },
  {
    said: "an ellipse on words of a dense line",
    words: dense,
    drawn: around({ x: 266, y: 240, w: 126, h: 14 }, "ellipse"),
    becomes: "underline",
    about: { x: 266, w: 126, y: 240 },
  },
  {
    said: "the same where no line of ink has room",
    words: tight,
    drawn: around({ x: 266, y: 230, w: 126, h: 14 }, "ellipse"),
    becomes: "highlight",
  },
  {
    said: "a circle on a few words of running text, as tall as it is wide",
    words: dense,
    drawn: free("circle", [329, 247], [392, 247]),
    becomes: "underline",
    about: { y: 240, h: 14 },
  },
  {
    said: "a line through words",
    words: spread,
    drawn: free("line", [204, 267], [320, 268]),
    becomes: "underline",
    about: { x: 204, w: 116 },
  },
  {
    said: "a line through words to be struck out",
    words: spread,
    drawn: free("path", [204, 267], [320, 268]),
    options: { asked: "cross" },
    becomes: "strike",
  },
  {
    said: "a line across a printed figure",
    words: tower.slice(0, 1),
    drawn: free("line", [190, 245], [520, 245]),
    becomes: null,
  },
  {
    said: "a slanted line",
    words: spread,
    drawn: free("line", [204, 250], [320, 290]),
    becomes: null,
  },
  {
    said: "a line under words",
    words: spread,
    drawn: free("line", [204, 277], [320, 277]),
    becomes: null,
  },
  {
    said: "a constructed square",
    words: lone,
    drawn: { ...around({ x: 200, y: 200, w: 192, h: 14 }, "rect"), square: true },
    becomes: null,
  },
  {
    said: "an ellipse in free space",
    words: lone,
    drawn: free("ellipse", [800, 600], [40, 30]),
    becomes: null,
  },
])("$said becomes: $becomes", ({ words, drawn, options, becomes, about }) => {
  const fitted = fitShape(drawn, words, options);
  expect(fitted?.mark ?? null).toBe(becomes);
  if (!fitted) return;
  if (about) expect(fitted.box).toMatchObject(about);
  expect(fitted.__pageFit).toBe(drawn.shape);
  expect(fitShape(drawn, words, options)).toEqual(fitted);
  expect(fitShape(fitted, words, options) ?? fitKitMark(fitted, words, options)).toBeNull();
});

test("a later loop never lies in, around or across an earlier one", () => {
  const words = text(3, 3, 26);
  const whole = { x: 200, y: 200, w: 192, h: 66 };
  const ringed = fitShape(around({ x: 200, y: 226, w: 192, h: 14 }, "ellipse"), words);
  expect(ringed?.mark).toBe("oval");
  if (!ringed) return;
  const within = fitShape(around({ x: 200, y: 226, w: 192, h: 14 }, "rect"), words, {
    placed: [ringed],
  });
  expect(within).toMatchObject({ mark: "highlight", __nested: true });
  const outside = fitShape(around(whole, "rect"), words, { placed: [ringed] });
  expect(outside).toMatchObject({ mark: "bracket", __nested: true, box: whole });

  const link = { box: { x: 200, y: 226, w: 192, h: 14 }, token: "t4", label: "Read on" };
  const again = markFor(link, { kind: "ring" });
  expect(again && fitKitMark(again, words, { placed: [ringed] })).toMatchObject({
    __nested: true,
    __grounded: true,
    __token: "t4",
    label: "Read on",
  });
});

test("a loop takes in a bracket that stands on its words already", () => {
  const bracket = fitShape(around({ x: 200, y: 200, w: 192, h: 74 }, "rect"), text(4, 9, 20));
  const words = text(4, 3, 20);
  expect(bracket?.mark).toBe("bracket");
  const box = { x: 200, y: 200, w: 192, h: 74 };
  const loop = fitShape(around(box, "rect"), words, { placed: bracket ? [bracket] : [] });
  expect(loop?.mark).toBe("box");
  expect(loop?.box?.x).toBeLessThan(200);
});

test("the kit's mark on a control stays; one on words keeps what it knew and goes around them", () => {
  const target = { box: { x: 198, y: 198, w: 196, h: 18 }, role: "AXLink", token: "t4" };
  const ring = markFor(target, { kind: "ring", step: 3, color: "coral" });
  if (!ring) throw new Error("no ring");
  expect(fitKitMark(ring, spread.slice(6))).toBeNull();
  const fitted = fitKitMark(ring, lone);
  expect(fitted).toMatchObject({ __pageFit: "kit:ring", __token: "t4", __step: 3 });
  expect(fitted?.parts).toMatchObject([{ mark: "oval", box: target.box }, { mark: "badge" }]);
  expect(fitted?.parts?.[1]).toEqual(ring.parts?.[1]);
});

test("a marker gets as thin as the gaps about its line, and keeps its width where it has room", () => {
  const marker = (words: Box[]) => {
    const box = { x: 200, y: 230, w: 324, h: 14 };
    const mark = markFor({ box }, { kind: "highlight" });
    return mark && fitKitMark(mark, words);
  };
  expect(marker(tight)?.width).toBe(14);
  expect(marker(tight.filter(({ y }) => y === 230))).toBeNull();
});

test.each<{ said: string; words: Box[]; drawn: MarkBeat; asked?: string; clean: string; box: Box }>(
  [
    {
      said: "an ellipse on one line",
      words: spread,
      drawn: around({ x: 200, y: 260, w: 192, h: 14 }, "ellipse"),
      clean: "outline",
      box: { x: 192, y: 254, w: 208, h: 26 },
    },
    {
      said: "a rough circle across a paragraph",
      words: [...text(4, 4, 18), ...text(4, 4, 18, 200, 340)],
      drawn: free("circle", [330, 234], [370, 234]),
      clean: "outline",
      box: { x: 192, y: 194, w: 274, h: 80 },
    },
    {
      said: "a line of a paragraph",
      words: dense,
      drawn: around({ x: 266, y: 240, w: 126, h: 14 }, "ellipse"),
      clean: "underline",
      box: { x: 266, y: 256.5, w: 126, h: 2 },
    },
    {
      said: "a line through words",
      words: tight,
      drawn: free("line", [270, 237], [390, 237]),
      clean: "highlight",
      box: { x: 267, y: 229.5, w: 126, h: 15 },
    },
    {
      said: "a strike",
      words: spread,
      drawn: free("line", [200, 267], [326, 267]),
      asked: "strike",
      clean: "strike",
      box: { x: 200, y: 266, w: 126, h: 2 },
    },
  ],
)("where ink is clean, $said gets: $clean", ({ words, drawn, asked, clean, box }) => {
  const fitted = fitShape(drawn, words, { clean: true, ...(asked ? { asked } : {}) });
  expect(fitted?.clean).toBe(clean);
  for (const [key, value] of Object.entries(box)) {
    expect(fitted?.cleanBox).toHaveProperty(key, expect.closeTo(value, 0));
  }
  expect(fitted && cleanGeometry(fitted)?.parts).toHaveLength(1);
});

test("a clean outline keeps off an earlier one, and is never drawn across it", () => {
  const words = text(2, 3, 31);
  const line = (y: number, placed: MarkBeat[]) =>
    fitShape(around({ x: 200, y, w: 192, h: 14 }, "ellipse"), words, { clean: true, placed });
  const upper = line(200, []);
  expect(upper?.cleanBox).toEqual({ x: 192, y: 194, w: 208, h: 26 });
  const lower = line(231, upper ? [upper] : []);
  expect(lower?.clean).toBe("outline");
  expect(lower?.cleanBox?.y).toBeGreaterThanOrEqual(225);
  expect(line(231, lower ? [lower] : [])?.clean).not.toBe("outline");
});

test("clean geometry writes short numbers, and has nothing for what stays the kit's own", () => {
  const geometry = (drawn: MarkBeat) => cleanGeometry(drawn)?.parts;
  expect(geometry(free("rect", [-4, 10.04], [36, 30]))).toEqual([
    {
      d: "M4 10H28A8 8 0 0 1 36 18V22A8 8 0 0 1 28 30H4A8 8 0 0 1 -4 22V18A8 8 0 0 1 4 10Z",
      width: 2.5,
    },
  ]);
  expect(geometry({ ...free("path", [0, 0], [100, 0]), mark: "underline" })).toEqual([
    { d: "M0 0L100 0", width: 2 },
  ]);
  const arrow = { ...free("path", [0, 0], [100, 0]), shape: "arrow" } as const;
  expect(geometry(arrow)?.[1]?.d).toBe("M88 7L100 0L88 -7");
  expect(
    geometry({
      ...arrow,
      coords: [
        [5, 5],
        [5, 5],
      ],
    }),
  ).toBeUndefined();
  expect(geometry(free("circle", [5, 5], [5, 5]))).toBeUndefined();
  expect(geometry({ ...arrow, shape: "spot" })).toBeUndefined();
});

test("a path encloses something only when it comes back to its start", () => {
  const loop: Point[] = [
    [0, 0],
    [100, 0],
    [100, 100],
    [0, 100],
  ];
  expect(regionOf(free("path", ...loop))).toBeNull();
  const region = regionOf(free("path", ...loop, [0, 10]));
  expect([region?.inside(50, 50), region?.inside(150, 50)]).toEqual([true, false]);
  expect(regionOf(free("circle", [5, 5], [5, 5]))).toBeNull();
});

test("a line touches a word within its half width, and a loop within its drift as well", () => {
  const line = markLinePoints(free("path", [0, 0], [300, 0]));
  const word = [{ x: 250, y: 6, w: 40, h: 12 }];
  expect(boxOf(line)).toEqual({ x: 0, y: 0, w: 300, h: 0 });
  expect(wordHits(line, word, 5)).toEqual([]);
  expect(wordHits(line, word, 6)).toEqual([0]);
  expect(wordHits(line, word, 2, { centre: { x: 0, y: 0 }, drift: 0.02 })).toEqual([0]);
});

test("a window's rim that was read as one huge word is none, and large print is", () => {
  const rim = { x: 20, y: 20, w: 340, h: 200 };
  const poster = { x: 60, y: 60, w: 100, h: 80 };
  const line = { x: 200, y: 100, w: 140, h: 14 };
  const capture = captureOf([poster, { ...rim, h: 1 }], { cols: 20, rows: 15, cellPx: 20 });
  const { words, lines } = pageInk(capture, [rim, poster, line]);
  expect(words).toEqual([poster, line]);
  expect(lines).toContainEqual({ x: 20, y: 20, w: 20, h: 20 });
});

test.each([
  {
    said: "drops words detected on the character's body",
    word: { x: 100, y: 100, w: 60, h: 40 },
    left: [],
  },
  {
    said: "keeps the uncovered part of a line that the character stands on",
    word: { x: 0, y: 110, w: 140, h: 14 },
    left: [{ x: 0, y: 110, w: 100, h: 14 }],
  },
])("$said", ({ word, left }) => {
  expect(withoutBody([word], { x: 100, y: 90, w: 80, h: 80 })).toEqual(left);
});

// ---- notes ----------------------------------------------------------------------------------------------------------

const bounds = { x: 0, y: 0, w: 800, h: 600 };
const note = { x: 300, y: 300, w: 100, h: 20 };
test.each<{ said: string; blocks?: Box[]; words?: Box[]; maxDy?: number; at: object }>([
  { said: "stays where it covers nothing", at: { dx: 0, dy: 0, clear: true, dist: 0 } },
  {
    said: "moves up, the nearer way, off a block",
    blocks: [{ x: 200, y: 310, w: 400, h: 60 }],
    at: { dx: 0, dy: -16, clear: true },
  },
  {
    said: "never looks like the end of a line of text",
    words: [{ x: 180, y: 303, w: 100, h: 14 }],
    at: { dx: 0, clear: true, dy: -24 },
  },
  {
    said: "covers as little as it can where nothing is free",
    blocks: [{ x: -10, y: -10, w: 900, h: 900 }],
    at: { dx: 0, dy: 0, clear: false },
  },
  {
    said: "moves sideways only, when asked to stay level",
    blocks: [{ x: 200, y: 310, w: 250, h: 60 }],
    maxDy: 0,
    at: { dy: 0, clear: true },
  },
])("a note $said", ({ blocks = [], words = [], maxDy, at }) => {
  const level = maxDy === undefined ? {} : { maxDy };
  expect(noteSpot(note, blocks, { bounds, words, ...level })).toMatchObject(at);
});

test("a note larger than its bounds stays, and is not called clear", () => {
  expect(noteSpot({ ...note, w: 900 }, [], { bounds })).toMatchObject({ dx: 0, clear: false });
  expect(noteSpot(note, [], { bounds: { ...bounds, w: NaN } })).toEqual({
    dx: 0,
    dy: 0,
    clear: true,
  });
});

test.each([
  { said: "a gutter two lines wide parts two columns", gap: 28, w: 200 + 192 + 14 },
  { said: "a narrower one does not", gap: 27, w: 800 },
])("$said", ({ gap, w }) => {
  const words = [...text(6, 3, 20), ...text(6, 3, 20, 392 + gap)];
  expect(columnOf({ x: 250, y: 240 }, words, bounds)).toEqual({ ...bounds, w });
});

test.each([
  { said: "steps off a control that is in its way", control: { w: 120, h: 30 }, moves: true },
  { said: "stays on a picture too large to leave", control: { w: 700, h: 500 }, moves: false },
])("a note $said", ({ control: { w, h }, moves }) => {
  const note = { x: 350, y: 290, w: 100, h: 20 };
  const clutter = [{ x: 400 - w / 2, y: 300 - h / 2, w, h }];
  const { clear, dist } = placeNote(note, { bounds, k: 1, words: [], blocks: [], clutter });
  expect([clear, dist !== 0]).toEqual([true, moves]);
});

test("a bar with its name right beneath gets a soft box: a pill drawn so close would cut its corners", () => {
  const box = { x: 200, y: 100, w: 42, h: 200 };
  const pill = markFor({ box, role: "AXButton" });
  const fitted = pill && fitMark(pill, [{ x: 208, y: 307, w: 26, h: 12 }]);
  expect([pill?.mark, fitted?.mark]).toEqual(["pill", "box"]);
});

/** Seven rows of a budget: what it is for, who sees to it, and the sum. */
const rows = Array.from({ length: 7 }, (_, at): Box[] => [
  { x: 988, y: 599 + 35 * at, w: 60 + 20 * (at % 4), h: 12 },
  { x: 1208, y: 599 + 35 * at, w: 28, h: 12 },
  { x: 1370, y: 599 + 35 * at, w: 24, h: 10 },
]);

test.each([
  { what: "three rows", meant: rows.slice(1, 4) },
  { what: "one row", meant: rows.slice(2, 3) },
  {
    what: "three names in the first column",
    meant: rows.slice(1, 4).map((row) => row.slice(0, 1)),
  },
])("a box drawn around $what of a table marks them all", ({ meant }) => {
  const all = unionOf(meant.flat()) ?? expect.fail("The table has words.");
  const drawn = around(all, "rect", 8);
  const marked = [true, false].map((clean) => fitMark(drawn, rows.flat(), { clean }).box);
  expect(marked).toEqual([all, all]);
});

test("a box drawn around one entry of a list marks that entry, and not the window", () => {
  // The list stands at the left edge of its window, and that edge is read along with the words.
  const edge = { x: 59, y: 79, w: 2, h: 543 };
  const mails = Array.from({ length: 5 }, (_, at): Box[] => [
    { x: 80, y: 137 + 58 * at, w: 96, h: 12 },
    { x: 80, y: 155 + 58 * at, w: 132, h: 14 },
  ]);
  const boxes = [edge, ...mails.flat()];
  const meant = unionOf(mails[1] ?? []) ?? expect.fail("The list has entries.");
  const { words } = pageInk(captureOf(boxes), boxes);
  expect(fitMark(around(meant, "rect", 8), words, { clean: true }).box).toEqual(meant);
});
