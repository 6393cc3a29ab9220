/*
 * Runs the start tint through arming, painting, release and timeout on a hand-driven clock. A fake
 * window logs the colours it is given, so the length of that log tells how often the tint was
 * cleared.
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { CLEAR } from "#main/app/page-window.ts";
import { createStartBackground } from "./start-background.ts";

function tinted() {
  const clock = createTestClock();
  const colors: string[] = [];
  const win = {
    isDestroyed: () => false,
    setBackgroundColor: (color: string) => void colors.push(color),
  };
  const background = createStartBackground({ clock, platformColor: () => "#01000000" });
  background.arm(win);
  return { clock, colors, win, background };
}

test("clears the tint one second after the first paint, however many paints follow", async () => {
  const { clock, colors, win, background } = tinted();
  expect(background.notePainted(win, [])).toBe(false);
  expect(background.notePainted(win, [{}])).toBe(true);
  // 600 + 400 ms is the full second from the first paint; the paint in between must not restart
  // it.
  await clock.advance(600);
  expect(background.notePainted(win, [{}])).toBe(false);
  await clock.advance(400);
  expect(colors).toEqual([CLEAR]);
  // Clearing also cancels the 8-second fallback, so no timer is left.
  expect(clock.waiting).toBe(0);
});

test("clears the tint before the window takes the mouse, or after a timeout if nothing is painted", async () => {
  const { clock, colors, win, background } = tinted();
  background.release(win);
  expect(colors).toEqual([CLEAR]);
  background.arm(win);
  await clock.advance(5_000);
  // Arming again replaces the fallback due at 8 s with one due at 13 s, so nothing is cleared at
  // 10 s.
  background.arm(win);
  await clock.advance(5_000);
  expect(colors).toHaveLength(1);
  await clock.advance(3_000);
  expect(colors).toHaveLength(2);
});

// Only `#` and eight hex digits count as a tint; six digits carry no alpha.
test.each([null, "black", "#010000"])("uses no tint when the platform returns %s", (color) => {
  const background = createStartBackground({
    clock: createTestClock(),
    platformColor: () => color,
  });
  expect(background.startBackground()).toBe(CLEAR);
  expect(background.arm({ isDestroyed: () => false, setBackgroundColor: () => {} })).toBe(false);
});
