import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createTickCoordinator } from "./tick-coordinator.ts";

function setUp() {
  const clock = createTestClock();
  const tick = createTickCoordinator(2_000, { clock });
  const ran: string[] = [];
  const note = (label: string) => () => void ran.push(`${label} ${clock.monotonic() / 1000}`);
  return { clock, tick, ran, note };
}

test("runs each job at its interval, and a failing job stops neither the timer nor other jobs", async () => {
  const { clock, tick, ran, note } = setUp();
  tick.add("broken", () => {
    throw new Error("always");
  });
  tick.add("rejecting", () => Promise.reject(new Error("always")));
  tick.add("each pass", note("each"), { intervalMs: 0 });
  tick.add("slow", note("slow"), { intervalMs: 5_000 });
  tick.start();
  tick.start();
  await clock.advance(6_000);
  expect(ran).toEqual(["each 0", "slow 0", "each 2", "each 4", "each 6", "slow 6"]);
  expect(clock.waiting).toBe(1);
});

test("skips a job whose previous run is still pending", async () => {
  const { clock, tick, ran, note } = setUp();
  tick.add("long", () => {
    note("long")();
    return new Promise<void>((done) => clock.after(5_000, done));
  });
  tick.start();
  await clock.advance(8_000);
  expect(ran).toEqual(["long 0", "long 6"]);
});

test("ticks slowly when idle, and returns to the fast rate after a poke", async () => {
  const { clock, tick, ran, note } = setUp();
  tick.start();
  await clock.advance(62_000);
  tick.add("job", note("job"));
  await clock.advance(20_000);
  expect(ran).toEqual(["job 72", "job 82"]);
  tick.poke();
  await clock.advance(14_000);
  expect(ran.slice(2)).toEqual(["job 92", "job 94", "job 96"]);
});

test("keeps jobs while stopped and runs them immediately on restart", async () => {
  const { clock, tick, ran, note } = setUp();
  const gone = tick.add("removed", note("removed"));
  tick.add("kept", note("kept"));
  tick.remove(gone);
  tick.start();
  tick.stop();
  await clock.advance(10_000);
  tick.start();
  expect(ran).toEqual(["kept 0", "kept 10"]);
});
