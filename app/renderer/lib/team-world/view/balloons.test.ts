/*
 * Checks layoutSays, the function that finds a free place for each balloon on a 760 by 560 stage.
 * `say` builds a balloon of 160 by 48 from its tail alone, with the feet 80 below it, so a larger
 * y also means a nearer Moxel. `placed` runs the layout and joins each place with its size, in the
 * order given, which lets the tests compare whole boxes.
 */
import { expect, test } from "vitest";
import { type Box, boxesIntersect } from "../../common/geometry.ts";
import { layoutSays, type Say } from "./balloons.ts";

const STAGE = { w: 760, h: 560 };
const say = (x: number, y: number): Say => ({
  size: { w: 160, h: 48 },
  tail: { x, y },
  feetY: y + 80,
});
const placed = (says: Say[], taken: Box[] = []) => {
  const places = layoutSays(says, STAGE, taken);
  return says.map((it) => ({
    ...(places.get(it) ?? { x: NaN, y: NaN, lifted: false }),
    ...it.size,
  }));
};

test("the balloons of neighbours never cover each other", () => {
  // The last say has its tail at y 400 and the lowest feet, so it is laid out first and hangs at
  // 400 - 48 = 352.
  const boxes = placed([200, 260, 320, 380, 440].map((x, i) => say(x, 300 + i * 25)));
  for (const [i, box] of boxes.entries())
    for (const other of boxes.slice(i + 1)) expect(boxesIntersect(box, other)).toBe(false);
  expect(boxes.at(-1)).toMatchObject({ x: 440, y: 352, lifted: false }); // the nearest keeps its place
});

test("a balloon that steps aside for a card covers no other balloon", () => {
  const card = { x: 512, y: 8, w: 232, h: 180 };
  // Beside the card the far balloon would land at x 344, y 82, on top of the near one, so it must
  // also move up.
  const [near, far] = placed([say(220, 150), say(400, 130)], [card]);
  if (!near || !far) expect.fail();
  for (const other of [near, card]) expect(boxesIntersect(far, other)).toBe(false);
});

// With its tail at y 160 the balloon hangs at 112, so an expected y of 112 means that it moved
// only sideways.
test.each([
  {
    name: "to the nearer side",
    card: { x: 300, y: 100, w: 100, h: 100 },
    expected: { x: 408, y: 112 },
  },
  {
    name: "to the side that has room",
    card: { x: 520, y: 0, w: 232, h: 200 },
    at: 560,
    expected: { x: 352, y: 112 },
  },
  {
    name: "below if no side has room",
    card: { x: 100, y: 100, w: 560, h: 60 },
    expected: { x: 380, y: 168 },
  },
])("a balloon over a card steps aside $name", ({ card, at = 380, expected }) => {
  expect(placed([say(at, 160)], [card])[0]).toMatchObject(expected);
});
