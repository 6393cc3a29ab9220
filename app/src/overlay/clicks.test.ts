import { expect, test } from "vitest";
import { clickHitsTarget, ctlBoxHit } from "./clicks.ts";

const right = { bounds: { x: 1440, y: -300, width: 1280, height: 800 }, scaleFactor: 2 };

test.each([
  { away: 30, hit: true },
  { away: 40, hit: false },
])("a click $away points from a step's target counts: $hit", ({ away, hit }) => {
  const target = { x: 400, y: 200, hitRadius: 64 }; // 200, 100 in the display's points
  expect(clickHitsTarget({ x: 1440 + 200 + away, y: -300 + 100 }, right, target)).toBe(hit);
});

test.each([
  { x: 107, id: "next" },
  { x: 105, id: undefined },
])("a click at $x hits $id", ({ x, id }) => {
  const boxes = [{ id: "next", x: 10, y: 10, w: 40, h: 20, since: 0 }];
  expect(ctlBoxHit({ x, y: -280 }, { x: 100, y: -300 }, boxes)?.id).toBe(id);
});
