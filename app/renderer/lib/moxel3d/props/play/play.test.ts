/*
 * Poses single play props at chosen parameters or times and compares where their parts end up.
 * Parts are found by child index, so the order in which a prop lists its parts matters here.
 */
import { expect, test } from "vitest";
import { held, partOf, standing } from "#dev/test-kit/page/props.ts";
import * as T from "../../three.module.ts";

const near = (place: readonly number[]) => place.map((value) => expect.closeTo(value, 3));

// The bounce starts at fly = 1 and is halfway at 1.25; null stands for a hidden ball.
test.each([
  { fly: 1, at: [1.65, 0.078, 0.22] },
  { fly: 1.25, at: [1.95, 0.298, 0.26] },
  { fly: 1.49, at: null },
])("the kicked ball at $fly", ({ fly, at }) => {
  const { object, update } = standing("play-kick-ball");
  update({ fly, show: 1 });
  const ball = partOf(object, 0);
  expect(ball.visible ? ball.position.toArray() : null).toEqual(at && near(at));
});

test("the rope lies on the floor when slack and is straight when taut", () => {
  const { object, update } = standing("play-rope-stake");
  // Skips the peg and the knot, which come before the rods.
  const lowest = () => Math.min(...object.children.slice(2).map((rod) => rod.position.y));
  update({ show: 1 });
  expect(lowest()).toBeGreaterThanOrEqual(0.0139);
  update({ show: 1, taut: 1, nx: 0, ny: 0.5 });
  // The ninth rod runs from 8/16 to 9/16 of the rope, just past the middle, hence the loose
  // tolerance.
  const middle = partOf(object, 2 + 8).position.y;
  expect(middle).toBeCloseTo((0.14 + 0.5) / 2, 1);
});

test("the thrown ball leaves the hand and is back in the fist afterwards", () => {
  const { object, update } = held("play-throw-ball");
  const ball = partOf(object, 0);
  const height = (t: number) => (update(t), Math.round(ball.position.y * 1000) / 1000);
  // This call also records where the flight at 1.5 s starts.
  expect(height(0.5)).toBe(-0.062);
  expect(height(1.5)).toBeGreaterThan(0.9);
  expect(height(3)).toBe(-0.062);
});

test("the zipline's trolley rides the cable above the hand", () => {
  const { object, update } = held("play-zip-handle");
  const hand = new T.Group();
  hand.add(object);
  hand.position.set(0.4, 0.9, 0.1);
  hand.rotation.z = 1.2;
  update(1);
  expect(object.visible).toBe(false);
  // The tilted corner hangs at about y = 0.81, low enough for the rod to reach the cable.
  update(2);
  const trolley = object.children.at(-1)?.getWorldPosition(new T.Vector3());
  const corner = object.localToWorld(new T.Vector3(0, -0.24, 0));
  expect(trolley?.toArray()).toEqual(near([corner.x, 2.032, corner.z]));
});
