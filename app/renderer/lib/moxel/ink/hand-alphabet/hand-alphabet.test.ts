/*
 * Checks the hand-alphabet through its public index. The stroke builders are held to exact point
 * counts and the spacing limit STEP, then each hand's whole glyph table to that same limit. Letter
 * heights, the exits of the joined hand and the accents are checked from the finished points, with
 * y running down, so upper edges are negative.
 */
import { expect, test } from "vitest";
import type { Point } from "../../script/beats/beat.ts";
import { ar, cb, dense, glyphs, type Hand, HANDS, JOIN, ln, mark, P, STEP } from "./index.ts";

const hands = Object.values(HANDS);

test.each<{ piece: string; stroke: Point[]; points: number }>([
  { piece: "a line of no length", stroke: ln(3, 4, 3, 4), points: 2 },
  { piece: "an arc of no angle", stroke: ar(0, 0, 5, 5, 30, 30), points: 3 },
  { piece: "a curve of no length", stroke: cb(1, 1, 1, 1, 1, 1, 1, 1), points: 3 },
  { piece: "pieces that meet", stroke: P(ln(0, 0, 3, 0), ln(3, 0, 3, 3)), points: 5 },
  { piece: "pieces apart, led over", stroke: P(ln(0, 0, 0, 0), [], ln(6, 0, 6, 0)), points: 7 },
  {
    piece: "a wide gap, filled",
    stroke: dense([
      [0, 0],
      [0, 4.4],
    ]),
    points: 4,
  },
])("$piece has $points points", ({ stroke, points }) => {
  // An exact count also catches a doubled corner: two pieces of 3 points that meet give 3 + 3 - 1
  // = 5.
  expect(stroke).toHaveLength(points);
  expect(widestGap(stroke)).toBeLessThanOrEqual(STEP + 1e-9);
});

test.each(hands)("$name draws every letter within its measures, its points close", (hand) => {
  const table = glyphs(hand);
  for (const ch of table.characters) {
    for (const stroke of table.get(ch)?.s ?? [])
      expect(widestGap(stroke), ch).toBeLessThanOrEqual(STEP + 1e-9);
  }
  // Q is left out because its tail ends 10% of C below the baseline, 7 units in the neat hand,
  // past the tolerance of 2.
  for (const [letters, top, foot] of [
    ["acemnorsuvwxz", hand.X, 0],
    ["bdhkl", hand.A, 0],
    ["gpqy", hand.X, hand.D],
    ["ABCDEFGHIJKLMNOPRSTUVWXYZ0123456789", hand.C, 0],
  ] as const) {
    for (const ch of letters) {
      const heights = (table.get(ch)?.s ?? []).flat().map(([, y]) => y);
      expect(Math.abs(Math.min(...heights) + top), `top of ${ch}`).toBeLessThan(2);
      expect(Math.abs(Math.max(...heights) - foot), `foot of ${ch}`).toBeLessThan(2);
    }
  }
});

test("a joined letter is left from its last stroke, at the height the next one expects", () => {
  const { joined } = HANDS;
  expect(heightLeft(joined, JOIN.outBase).every((y) => y < 0 && y > -0.3 * joined.X)).toBe(true);
  expect(heightLeft(joined, JOIN.outTop).every((y) => y < -0.75 * joined.X)).toBe(true);
  for (const ch of JOIN.outBase) {
    const { s = [], late = [] } = glyphs(joined).get(ch) ?? {};
    // The exit is read from the last stroke, so a dot or cross there would send the join off from
    // the wrong place.
    expect(late, ch).not.toContain(s.length - 1);
  }
});

test("an accent stands above its letter, a cedilla hangs below it", () => {
  expect(Math.max(...(mark(0x301, 10, -50, 50) ?? []).flat().map(([, y]) => y))).toBeLessThan(-50);
  expect(mark(0x327, 10, -50, 50)).toEqual(mark(0x327, 10, -90, 50));
  expect(mark(0x338, 10, -50, 50)).toBeNull();
});

function heightLeft(hand: Readonly<Hand>, letters: string): number[] {
  // A missing glyph gives NaN, which fails both height comparisons.
  return Array.from(letters, (ch) => glyphs(hand).get(ch)?.s.at(-1)?.at(-1)?.[1] ?? NaN);
}

function widestGap(stroke: readonly Point[]): number {
  return Math.max(
    ...stroke.slice(1).map(([x, y], i) => {
      // After slice(1), index i points at the previous point of the full stroke.
      const [x0, y0] = stroke[i] ?? [x, y];
      return Math.hypot(x - x0, y - y0);
    }),
  );
}
