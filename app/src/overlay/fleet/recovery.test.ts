/*
 * Runs the rebuild limit on a test clock, with windows reduced to strings. `held` decides whether
 * a window still belongs to the fleet, and `lost` collects the reports of content that can't be
 * shown.
 */
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createRecovery, OVERLAY_RECOVER_MAX, OVERLAY_RECOVER_WINDOW_MS } from "./recovery.ts";

function failing() {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const clock = createTestClock();
  const held = new Set(["one"]);
  const lost: string[] = [];
  const recovery = createRecovery<string>({
    clock,
    quitting: () => false,
    holds: (win) => held.has(win),
    replace: () => {},
    lost: (win) => void lost.push(win),
  });
  // Uses up the whole allowance at one instant, as the clock does not move between calls.
  const failMany = () =>
    Array.from({ length: OVERLAY_RECOVER_MAX }, () => recovery.recover("one", "gone"));
  return { clock, held, lost, recovery, failMany };
}

test("a page that keeps crashing is backed off, reported lost once, and retried", async () => {
  const { clock, lost, recovery, failMany } = failing();
  expect(failMany()).not.toContain(false);
  expect(recovery.recover("one", "gone")).toBe(false);
  // The window is already waiting, so this adds neither a second report nor a second timer.
  expect(recovery.recover("one", "unresponsive")).toBe(false);
  expect(recovery.isDead("one")).toBe(true);
  expect(lost).toEqual(["one"]);
  // The limit counts rebuilds less than a full window old, so at exactly 60,000 ms the old ones
  // drop out and the retry succeeds.
  await clock.advance(OVERLAY_RECOVER_WINDOW_MS);
  expect(recovery.isDead("one")).toBe(false);
  expect(clock.waiting).toBe(0);
  expect(recovery.recover("one", "gone")).toBe(true);
});

test("forgets a window that closed during the wait", async () => {
  const { clock, held, recovery, failMany } = failing();
  failMany();
  recovery.recover("one", "gone");
  held.clear();
  await clock.advance(OVERLAY_RECOVER_WINDOW_MS);
  expect(recovery.recover("one", "gone")).toBe(false);
  // The retry clears the dead mark before it finds that the window is gone.
  expect(recovery.isDead("one")).toBe(false);
});
