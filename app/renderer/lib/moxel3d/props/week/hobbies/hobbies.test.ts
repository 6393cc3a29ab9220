/*
 * Checks the hobby props by what they show after an update, and the curve helper by its values. An
 * object is boiled down to a list of rounded world matrices, so two moments can be compared and
 * visible parts counted.
 */
import type { Object3D } from "three";
import { expect, test } from "vitest";
import { held, standing } from "#dev/test-kit/page/props.ts";
import { curve, LOOPS } from "./loops.ts";

/** The parts that show after an update, with their places and sizes. */
function shown(object: Object3D): string[] {
  const parts: string[] = [];
  // Nothing is rendered here, so the world matrices have to be brought up to date by hand.
  object.updateMatrixWorld(true);
  // Skips hidden objects along with their children, so hiding a part shortens the list. Negative
  // zero is rewritten because it would differ from zero as text.
  object.traverseVisible(({ matrixWorld }) =>
    parts.push(
      matrixWorld.elements.map((value) => value.toFixed(3).replace("-0.000", "0.000")).join(),
    ),
  );
  return parts;
}

test.each([
  { x: -1, value: 2 },
  { x: 0.5, value: 3 },
  { x: 1, value: 4 },
  { x: 1.5, value: 7 },
  { x: 9, value: 7 },
])("the curve at $x", ({ x, value }) => {
  // Two points share x 1, which makes a step: exactly there the earlier value 4 holds, and beyond
  // it 7. Outside the points the end values hold.
  const points = [
    [0, 2],
    [1, 4],
    [1, 7],
    [2, 7],
  ] as const;
  expect(curve(points, x)).toBeCloseTo(value);
});

test.each([
  { kind: "wk2-flask", hobby: "science" },
  { kind: "wk2-mixing-bowl", hobby: "bake" },
] as const)("$kind ends its loop as it began", ({ kind, hobby }) => {
  const { object, update } = held(kind);
  const look = (t: number) => (update(t), shown(object));
  const { c0, len } = LOOPS[hobby];
  // Makes sure that the prop moves at all, or the comparison below would pass for a frozen one.
  expect(look(c0 + 0.37 * len)).not.toEqual(look(c0));
  expect(look(c0 + len)).toEqual(look(c0));
});

test("the fish shows only while it leaps", () => {
  const { object, update } = standing("wk2-pond");
  const parts = (leap: number) => (update({ leap }), shown(object).length);
  expect(parts(0.5)).toBeGreaterThan(parts(0));
  expect(parts(1)).toBe(parts(0));
});
