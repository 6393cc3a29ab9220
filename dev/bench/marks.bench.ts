/**
 * NAME     marks.bench: fitting marks and a note on a page full of words
 * PURPOSE  Ink is fitted while a scene is painted, between two frames.
 * SCOPE    npm run bench -- marks
 */
import { bench } from "vitest";
import { type MarkBeat, markFor } from "#page/lib/moxel/ink/mark-kit/index.ts";
import { columnOf, fitMark, noteSpot } from "#page/lib/moxel/ink/ink-fit/index.ts";

/** 1,500 words in two columns of a Retina display. */
const words = Array.from({ length: 1500 }, (_, i) => {
  const [column, row, place] = [i % 2, Math.floor(i / 30), Math.floor(i / 2) % 15];
  return { x: 100 + column * 1400 + place * 88, y: 100 + row * 34, w: 76, h: 24 };
});
const viewBox = { w: 2880, h: 1800 };
const rough: MarkBeat[] = [
  {
    kind: "shape",
    shape: "ellipse",
    coords: [
      [500, 520],
      [180, 40],
    ],
    label: "",
  },
  {
    kind: "shape",
    shape: "rect",
    coords: [
      [90, 700],
      [1400, 860],
    ],
    label: "",
  },
  {
    kind: "shape",
    shape: "circle",
    coords: [
      [2000, 900],
      [2120, 900],
    ],
    label: "",
  },
  {
    kind: "shape",
    shape: "line",
    coords: [
      [1500, 1222],
      [1900, 1220],
    ],
    label: "",
  },
];
const link = markFor({ box: { x: 98, y: 98, w: 430, h: 28 }, role: "AXLink" }, { k: 2 });
const beats = link ? [...rough, link] : rough;

function mark(clean: boolean): void {
  const placed: MarkBeat[] = [];
  for (const beat of beats) placed.push(fitMark(beat, words, { k: 2, viewBox, placed, clean }));
}

bench("five marks fitted on a page of 1,500 words, within 16 ms", () => mark(false));
bench("the same with clean ink, within 16 ms", () => mark(true));
bench("a note placed on it, within 16 ms", () => {
  const bounds = columnOf({ x: 500, y: 520 }, words, { x: 0, y: 0, ...viewBox }, { k: 2 });
  noteSpot({ x: 400, y: 560, w: 320, h: 60 }, [], { bounds, words, k: 2 });
});
