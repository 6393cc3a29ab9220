/*
 * Checks the coordinate steps a scene passes through: scaling from picture to native pixels,
 * converting global points to display pixels, choosing which elements to send, and fitting squares
 * to a line. The squares use stub readers that return a fixed base, so no real pixels are
 * analysed.
 */
import { expect, test } from "vitest";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import {
  scaleBeatCoords,
  squaresOnInk,
  groundedInPixels,
  type SquareOnInk,
  targetsInPixels,
} from "./beat-coordinates.ts";

/**
 * A display away from the origin at scale 2 exposes a missing offset or factor: x 1450 becomes
 * (1450 - 1440) * 2 = 20, and y 120 becomes (120 - 100) * 2 = 40.
 */
const right = { bounds: { x: 1440, y: 100, width: 1280, height: 800 }, scaleFactor: 2 };
const found: SceneBeat = {
  kind: "target",
  token: "n3",
  label: "Save",
  grounded: true,
  bounds: { x: 1450, y: 120, w: 40, h: 20 },
};
const line: SceneBeat = {
  kind: "shape",
  shape: "line",
  label: "",
  coords: [
    [1, 2],
    [3.3, 4],
  ],
};
const said: SceneBeat = { kind: "narrate", text: "Look here." };

test.each([
  {
    k: 2,
    coords: [
      [2, 4],
      [7, 8],
    ],
  },
  { k: 0, coords: line.coords },
  { k: -1, coords: line.coords },
  { k: Number.NaN, coords: line.coords },
])("scales the model's coordinates by $k", ({ k, coords }) => {
  const { beats } = scaleBeatCoords({ beats: [line, said, found] }, k);
  expect(beats).toEqual([{ ...line, coords }, said, found]);
});

test("converts global screen positions to the display's pixels", () => {
  const point: SceneBeat = { ...found, kind: "point", x: 1470, y: 130, label: "Save" };
  expect(groundedInPixels({ beats: [found, point, line] }, right).beats).toMatchObject([
    { bounds: { x: 20, y: 40, w: 80, h: 40 } },
    { x: 60, y: 60, bounds: { x: 20, y: 40 } },
    line,
  ]);
});

test("sends every element for a mark to be placed by, and otherwise those on the display", () => {
  // Lies left of the display, at x (10 - 1440) * 2 = -2860, so it is sent only while a mark is
  // open.
  const elsewhere = { token: "n3", label: "Other", bounds: { x: 10, y: 10, w: 40, h: 20 } };
  const send = { token: "n1", label: "Send", bounds: found.bounds };
  // The entry without bounds is dropped in both cases.
  const read = { targets: [send, { token: "n2" }, elsewhere] };
  const open: SceneBeat = { kind: "target", token: "n1", label: "Send" };
  const here = { n1: { label: "Send", role: "", bounds: { x: 20, y: 40, w: 80, h: 40 } } };
  expect(targetsInPixels({ beats: [line] }, read, right)).toEqual(here);
  expect(targetsInPixels({ beats: [open] }, read, right)).toMatchObject({ ...here, n3: {} });
});

// y grows downward; the square was drawn above its base
const square: SceneBeat = {
  kind: "shape",
  shape: "polygon",
  label: "",
  square: true,
  coords: [
    [0, 100],
    [0, 60],
    [40, 60],
    [40, 100],
  ],
};
const frame = { bmp: new Uint8Array(4), width: 1, height: 1 };
/**
 * The base is 50 long where the drawn one is 40, so the fitted square must have sides of 50.
 */
const base = { p1: [2, 110], p2: [52, 110] } as const;

test.each<{ said: string; ink: SquareOnInk; coords: readonly (readonly number[])[] }>([
  {
    said: "on the page's line it keeps its side and grows with its base",
    // With inside 0 the drawn side decides: the corner at y 60 is above the base at 100, so the
    // new one goes to 110 - 50 = 60.
    ink: () => ({ ...base, moved: true, inside: 0 }),
    coords: [
      [2, 110],
      [2, 60],
      [52, 60],
      [52, 110],
    ],
  },
  {
    said: "it stands away from a figure that lies above the line",
    // The figure's side overrules the drawn one, so the square flips below the line, to 110 + 50 =
    // 160.
    ink: () => ({ ...base, moved: true, inside: -1 }),
    coords: [
      [2, 110],
      [2, 160],
      [52, 160],
      [52, 110],
    ],
  },
  { said: "without a line it stays", ink: () => null, coords: square.coords },
  {
    said: "a reader that fails leaves it",
    ink: () => {
      throw new Error("no pixels");
    },
    coords: square.coords,
  },
])("a square: $said", ({ ink, coords }) => {
  expect(squaresOnInk({ beats: [square] }, frame, ink).beats[0]).toMatchObject({ coords });
});

test("leaves squares unchanged without this turn's picture", () => {
  const scene = { beats: [square] };
  // toBe requires the very same scene object, not an equal copy.
  expect(squaresOnInk(scene, null, () => ({ ...base, moved: true, inside: 0 }))).toBe(scene);
});
