/*
 * Pins the exact times, values and eases in the key lists that three rhythm builders return.
 */
import { expect, test } from "vitest";
import { snaps, times, track } from "./rhythm.ts";

test("holds a pose on each beat and goes home", () => {
  const home = [
    [4.3, 10, "inOut2"],
    [4.46, 0],
    [4.8, 0],
  ];
  expect(snaps(0, [[1, 10]])).toEqual([[0, 0], [1, 0, "inOut2"], [1.09, 10], ...home]);
  // The kick aims at 10 + (10 - 0) * 0.2 = 12, then settles at 1 + 2.2 * 0.09 = 1.198.
  expect(snaps(0, [[1, 10]], { kick: 0.2 })).toEqual([
    [0, 0],
    [1, 0, "inOut2"],
    [1.09, 12, "inOut2"],
    [1.198, 10],
    ...home,
  ]);
});

test("repeats a pattern without a second key where two rounds meet", () => {
  const frames = times(2, [
    [0, 1],
    [50, 2],
    [100, 1],
  ]);
  expect(frames).toEqual([
    [0, 1],
    [25, 2],
    [50, 1],
    [75, 2],
    [100, 1],
  ]);
});

test("lays loop frames between rest and home", () => {
  const keys = track(
    0.6,
    3.6,
    4.65,
    4.8,
  )(6, [
    [0, 1],
    [50, 2, "in"],
  ]);
  // Percent 50 lands at 0.6 + 50 * 3.6 / 100 = 2.4.
  expect(keys).toEqual([
    [0, 6, "inOut2"],
    [0.6, 1, "sine"],
    [2.4, 2, "in"],
    [4.65, 6],
    [4.8, 6],
  ]);
});
