/*
 * Checks where the overlay lands beside a meeting window, and how soon it may move again. Each row
 * gives a meeting rectangle on one fixed screen and the exact anchor expected, or null.
 */
import { expect, test } from "vitest";
import { type Anchor, computeAnchor, type Edge, throttleAnchor } from "./overlay-anchor.ts";

const screenBounds = { x: 0, y: 0, width: 1000, height: 800 };
const overlaySize = { width: 200, height: 100 };

test.each<{
  when: string;
  meeting: [x: number, y: number, width: number, height: number];
  preferred?: Edge;
  /**
   * The odd height pins the rounding: 401 / 2 - 50 = 150.5 becomes 151, so y is 351. In the fourth
   * row, x 800 is the right-hand position 958 clamped to the screen, and y 703 is the window's
   * bottom 695 plus the gap of 8.
   */
  stands: Anchor | null;
}>([
  {
    when: "there is room on the right",
    meeting: [100, 200, 500, 401],
    stands: { x: 608, y: 351, edge: "right" },
  },
  {
    when: "the right is full",
    meeting: [300, 200, 600, 400],
    stands: { x: 92, y: 350, edge: "left" },
  },
  {
    when: "above is asked for",
    meeting: [100, 200, 500, 400],
    preferred: "above",
    stands: { x: 250, y: 92, edge: "above" },
  },
  {
    when: "it fits nowhere with its gap, but below without",
    meeting: [50, 50, 900, 645],
    stands: { x: 800, y: 703, edge: "below" },
  },
  { when: "the meeting fills the screen", meeting: [0, 0, 1000, 800], stands: null },
])("when $when", ({ meeting: [x, y, width, height], preferred, stands }) => {
  const meetingBounds = { x, y, width, height };
  const wish = preferred ? { preferred } : {};
  expect(computeAnchor({ meetingBounds, overlaySize, screenBounds, ...wish })).toEqual(stands);
});

test("moves at most once every two seconds", () => {
  const computed: Anchor = { x: 1, y: 2, edge: "left" };
  // 1,999 ms is still too soon; exactly 2,000 ms passes.
  expect(throttleAnchor({ lastMoveAt: 5_000, now: 6_999, computed })).toBeNull();
  expect(throttleAnchor({ lastMoveAt: 5_000, now: 7_000, computed })).toBe(computed);
});
