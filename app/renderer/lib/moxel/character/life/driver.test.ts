/*
 * Checks the frame loop and the watchdog without real display frames. A fake page and a
 * hand-cranked frame clock stand in for the browser, so a test adds lives, runs frames and then
 * compares tick counts. The watchdog cases skip the driver and feed in throw times or tick
 * durations directly.
 */
import { expect, test } from "vitest";
import { createDriver } from "./driver.ts";
import { createWatchdog, SLOW_TICKS } from "./watchdog.ts";

/** A 120 Hz display. */
function open() {
  const doc = Object.assign(new EventTarget(), { hidden: false });
  let [next, t]: [((t: number) => void) | null, number] = [null, 0];
  const driver = createDriver({ doc, raf: (run) => ((next = run), 1), caf: () => (next = null) });
  function runFrames(count: number): void {
    for (let i = 0; i < count; i++) {
      const run = next;
      // Cleared before the call, because the running frame may request its successor, which lands
      // in `next`. With no frame requested, the optional call also skips its argument, so the
      // clock stands still.
      next = null;
      run?.((t += 1000 / 120));
    }
  }
  function add(hz: number, wanted = Infinity, onTick = () => {}) {
    const life = {
      ticks: 0,
      wants: () => life.ticks < wanted,
      hz: () => hz,
      // Counts before calling `onTick`, so a tick that throws is still counted.
      tick: (): void => (life.ticks++, onTick()),
    };
    driver.wake(life);
    return life;
  }
  const setHidden = (hidden: boolean) =>
    Object.assign(doc, { hidden }).dispatchEvent(new Event("visibilitychange"));
  return { driver, runFrames, add, setHidden };
}

test("each life ticks at its own rate, and one that throws costs only itself", () => {
  const { runFrames, add } = open();
  const broken = add(60, Infinity, () => {
    throw new Error("broken");
  });
  const [fast, slow] = [add(60), add(30)];
  runFrames(120);
  // Frames are 8.3 ms apart: 60 Hz is due from 14.7 ms, every second frame, and 30 Hz from 31.3
  // ms, every fourth.
  expect([broken.ticks, fast.ticks, slow.ticks]).toEqual([1, 60, 30]);
});

test("requests no frame once every life is still or dropped", () => {
  const { driver, runFrames, add } = open();
  add(60, 2);
  runFrames(50);
  // Ticks fall on frames 1 and 3; the second ends the wanting, so the other 47 rounds find nothing
  // to run.
  expect([driver.frames(), driver.size(), driver.pending()]).toEqual([3, 0, false]);
  driver.drop(add(60));
  expect(driver.pending()).toBe(false);
});

test("a hidden page runs no frames, and every life ticks as soon as it shows", () => {
  const { driver, runFrames, add, setHidden } = open();
  const life = add(30);
  runFrames(1);
  setHidden(true);
  driver.wake(life);
  runFrames(20);
  expect(life.ticks).toBe(1);
  setHidden(false);
  runFrames(1);
  // Only 8.3 ms of frame time have passed since the first tick, so this one depends on the reset
  // when the page shows.
  expect(life.ticks).toBe(2);
});

test.each([
  { throwsAt: [0, 30_000, 59_999, 60_000], trips: ["errors"] },
  { throwsAt: [0, 30_000, 60_000], trips: [] },
])("the watchdog on throws at $throwsAt: $trips", ({ throwsAt, trips }) => {
  const [times, tripped] = [[...throwsAt], [] as string[]];
  const watchdog = createWatchdog(
    () => times.shift() ?? 0,
    (reason) => tripped.push(reason),
  );
  while (times.length) watchdog.threw();
  expect(tripped).toEqual(trips);
});

test.each([
  { slow: SLOW_TICKS - 1, p95Ms: 1, failed: null },
  { slow: SLOW_TICKS, p95Ms: 9, failed: "slow" },
])("the watchdog on $slow slow ticks in every 240: $failed", ({ slow, p95Ms, failed }) => {
  const watchdog = createWatchdog(Date.now, () => {});
  // The pattern repeats every 240 ticks, so any 240 in a row hold exactly `slow` slow ones.
  for (let i = 0; i < 1_000; i++) {
    if (i === 239) expect(watchdog.stats().failed).toBeNull();
    watchdog.ticked(i % 240 < slow ? 9 : 1);
  }
  expect(watchdog.stats()).toMatchObject({ p95Ms, failed });
});
