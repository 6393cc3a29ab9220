/*
 * Runs controlClock over a test clock at a fixed slowness, so that each expected time can be
 * worked out by hand. One test skips and then lets real time finish the rest, the other does the
 * reverse.
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { controlClock } from "./skip-time.ts";

test("a skip runs the timers that fall due in order, and shortens the wait of later ones", async () => {
  const real = createTestClock();
  // controlClock rewrites this copy. `real` keeps its own methods and still stands for the
  // machine's time.
  const clock = { ...real };
  const { skipTime } = controlClock(clock, () => 1);
  const ran: string[] = [];
  const note = (name: string) => () => void ran.push(`${name} ${clock.monotonic()}`);
  clock.after(1_000, note("later"));
  clock.after(100, () => clock.after(400, note("chained")));
  clock.after(200, note("cancelled"))();
  const stop = clock.every(300, note("tick"));
  await skipTime(700);
  stop();
  await real.advance(5_000);
  expect(ran).toEqual(["tick 300", "chained 500", "tick 600", "later 1000"]);
});

test("on a busy machine a timeout comes later, unless it is skipped to, and pauses stay short", async () => {
  const real = createTestClock();
  const clock = { ...real };
  const { skipTime } = controlClock(clock, () => 3);
  const ran: string[] = [];
  const note = (name: string) => () => void ran.push(`${name} ${real.monotonic()}`);
  clock.after(500, note("pause"));
  clock.after(5_000, note("timeout"));
  clock.after(60_000, note("long timeout"));
  await real.advance(14_000);
  expect(ran).toEqual(["pause 500"]);
  await real.advance(1_000);
  await skipTime(45_000);
  // At slowness 3 the 5,000 ms timeout waits 5,000 + 10,000 ms. The skip from 15,000 by 45,000
  // reaches 60,000, just when the long one is due.
  expect(ran).toEqual(["pause 500", "timeout 15000", "long timeout 15000"]);
});
