import { expect, test } from "vitest";
import { type Beat, orientSquares, parseBeat, type Point, snapSquarePolygon } from "./index.ts";

test.each<{ said: string; corners: Point[]; exact: Point[] | null }>([
  {
    said: "corners drifted by 10 px come back exact",
    corners: [
      [0, 0],
      [100, 0],
      [110, 100],
      [10, 100],
    ],
    exact: [
      [0, 0],
      [100, 0],
      [100, 100],
      [0, 100],
    ],
  },
  {
    said: "an exact square stays",
    corners: [
      [0, 0],
      [100, 0],
      [100, 100],
      [0, 100],
    ],
    exact: null,
  },
  {
    said: "a window's outline stays",
    corners: [
      [0, 0],
      [500, 0],
      [500, 400],
      [0, 400],
    ],
    exact: null,
  },
  {
    said: "a rectangle near a square stays",
    corners: [
      [0, 0],
      [100, 0],
      [100, 110],
      [0, 110],
    ],
    exact: null,
  },
  {
    said: "drift beyond 28 px is no square",
    corners: [
      [0, 0],
      [200, 0],
      [240, 200],
      [0, 200],
    ],
    exact: null,
  },
  {
    said: "three corners are no square",
    corners: [
      [0, 0],
      [100, 0],
      [100, 100],
    ],
    exact: null,
  },
])("$said", ({ corners, exact }) => {
  expect(snapSquarePolygon(corners)).toEqual(exact);
});

const TRIANGLE = beat("[SHAPE:polygon:400,300;400,500;550,500]");
const INSIDE = beat("[SHAPE:square:400,300;400,500;500,400]");
const OUTSIDE = beat("[SHAPE:square:400,300;400,500;300,400]");

test("a square stands outside the figure, wherever that was drawn", () => {
  expect(orientSquares([TRIANGLE, INSIDE, OUTSIDE])).toEqual([
    TRIANGLE,
    { ...OUTSIDE, __outward: true },
    OUTSIDE,
  ]);
  expect(orientSquares([INSIDE], [beat("[SHAPE:line:400,500;550,500]")])).toEqual([
    { ...OUTSIDE, __outward: true },
  ]);
  expect(orientSquares([TRIANGLE, INSIDE], [], { figure: false })[1]).toBe(INSIDE);
});

test.each([
  {
    said: "turns from busy to clear ground",
    busy: [0.5, 0.1],
    bounds: { w: 900, h: 900 },
    turns: true,
  },
  { said: "stays on clear ground", busy: [0.02, 0], bounds: null, turns: false },
  { said: "stays when the other side is as busy", busy: [0.5, 0.4], bounds: null, turns: false },
  { said: "never leaves the screen", busy: [0.5, 0.1], bounds: { w: 900, h: 450 }, turns: false },
  { said: "stays when the page can't be read", busy: [0.5, NaN], bounds: null, turns: false },
])("with no figure a square $said", ({ busy, bounds, turns }) => {
  const answers = [...busy];
  const [turned] = orientSquares([INSIDE], [], { busyIn: () => answers.shift(), bounds });
  expect(turned).toEqual(turns ? { ...OUTSIDE, __clearSide: true } : INSIDE);
});

function beat(line: string): Beat {
  const read = parseBeat(line);
  if (!read) throw new Error(`no beat: ${line}`);
  return read;
}
