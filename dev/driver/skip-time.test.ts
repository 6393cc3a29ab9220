import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { controlClock } from "./skip-time.ts";

test("a skip runs the timers that fall due in order, and shortens the wait of later ones", async () => {
  const real = createTestClock();
  const clock = { ...real };
  const { skipTime } = controlClock(clock);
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
