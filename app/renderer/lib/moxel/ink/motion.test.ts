import { expect, test } from "vitest";
import { fittsMs, flight, pathOfPoints, penHop, strokeTiming } from "./motion.ts";

test.each([
  { D: 0, W: 30, ms: 110 },
  { D: 300, W: 30, ms: 542 },
  { D: 600, W: 30, ms: 659 },
  { D: 24, W: 0, ms: 235 },
  { D: 4, W: 1, ms: 235 },
])("pointing over $D at a target of $W takes $ms ms", ({ D, W, ms }) => {
  expect(Math.round(fittsMs(D, W))).toBe(ms);
});

test("a flight hops up the screen, passes its target by a little and rests exactly on it", () => {
  for (const way of [1, -1]) {
    const { T, at, dir } = flight(0, 0, 300 * way, 0, 30);
    const path = Array.from({ length: 201 }, (_, i) => at((T * i) / 200));
    expect(dir).toBe(way);
    expect(Math.round(T)).toBe(542);
    expect(Math.max(...path.map(({ x }) => x * way))).toBeCloseTo(306, 0);
    expect(Math.min(...path.map(({ y }) => y))).toBeCloseTo(-36, 0);
    expect(at(T)).toEqual({ x: 300 * way, y: 0, u: 1 });
  }
  const down = flight(5, 0, 5, 200, 30);
  expect(down.at(down.T / 3).x).toBe(5);
});

test.each([
  { D: 1.4, ms: 0 },
  { D: 2, ms: 143 },
  { D: 20, ms: 158 },
])("a pen hop of $D takes $ms ms", ({ D, ms }) => {
  expect(Math.round(penHop(0, 0, D, 0).T)).toBe(ms);
});

const circle = Array.from({ length: 361 }, (_, i) => {
  const angle = (i * Math.PI) / 180;
  return [10 * Math.cos(angle), 10 * Math.sin(angle)];
});

test.each([
  {
    stroke: "a line of 100",
    points: [
      [0, 0],
      [100, 0],
    ],
    ms: 261,
  },
  {
    stroke: "the same at twice the pace",
    points: [
      [0, 0],
      [100, 0],
    ],
    pace: 2,
    ms: 131,
  },
  {
    stroke: "the same at no real pace",
    points: [
      [0, 0],
      [100, 0],
    ],
    pace: -3,
    ms: 261,
  },
  {
    stroke: "a line of 300",
    points: [
      [0, 0],
      [300, 0],
    ],
    ms: 726,
  },
  {
    stroke: "a corner",
    points: [
      [0, 0],
      [50, 0],
      [50, 50],
    ],
    ms: 303,
  },
  { stroke: "a circle of radius 10", points: circle, ms: 373 },
  { stroke: "a dot", points: [{ x: "4", y: 5 }], ms: 0 },
])("$stroke takes $ms ms", ({ points, pace, ms }) => {
  const timing = strokeTiming(pathOfPoints(points), pace);
  expect(Math.abs(timing.T - ms)).toBeLessThan(2);
});

test("the nib runs from end to end, trembling the same way each time", () => {
  const path = pathOfPoints([
    [0, 0],
    ["bad", 1],
    [100, 0],
  ]);
  const [one, two] = [strokeTiming(path), strokeTiming(path)];
  expect(one.at(0)).toEqual({ s: 0, x: 0, y: 0 });
  expect(one.at(one.T)).toEqual({ s: 100, x: 100, y: 0 });
  const middle = one.at(120);
  expect(middle).toEqual(two.at(120));
  expect(middle.y).not.toBe(0);
  expect(Math.abs(middle.y)).toBeLessThanOrEqual(0.22);
});
