/*
 * Checks when a browser that a read woke is restored, and that reads and restores exclude each
 * other. `setUp` records the restored pids and the cache drops in `world`, and a test clock fires
 * the timers. Each test feeds made-up read answers through `quiet.read`, then advances the clock.
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { deferred } from "#main/shared/async.ts";
import { AX_QUIET_MS, AX_RETRY_MS, createAxQuiet, type WakingRead } from "./ax-quiet.ts";

const MINUTE = 60_000;
const woken = (pid: number): WakingRead => ({ pid, wokenForChromium: true, manualWas: false });

function setUp() {
  const clock = createTestClock();
  const world = { inUse: false, off: [] as number[], invalidated: 0 };
  const quiet = createAxQuiet({
    clock,
    // `push` returns the new length, so this records the pid and reports success.
    unwake: async (pid) => world.off.push(pid) > 0,
    invalidate: () => void (world.invalidated += 1),
    inUse: () => world.inUse,
  });
  return { clock, world, quiet, read: (answer: WakingRead) => quiet.read(async () => answer) };
}

test("turns a browser's accessibility off two minutes after its last read, only if a read turned it on", async () => {
  const { clock, world, read } = setUp();
  await read(woken(7));
  await read({ pid: 8, wokenForChromium: true, manualWas: true }); // the user's own choice
  await read({ pid: 9, wokenForChromium: false });
  await clock.advance(MINUTE);
  await read({ pid: 7, wokenForChromium: true, manualWas: true }); // on since the first read
  // The first timer fires here, but pid 7 was read 60 s ago, so it is armed again for the
  // remaining 60 s.
  await clock.advance(MINUTE);
  expect(world.off).toEqual([]);
  await clock.advance(MINUTE);
  expect([world.off, world.invalidated, clock.waiting]).toEqual([[7], 1, 0]);
});

test("keeps every browser awake while the user works with Moxel", async () => {
  const { clock, world, read } = setUp();
  await read(woken(7));
  world.inUse = true;
  // Ticks come at 120 s and then every 15 s, the last at exactly 600 s, so one more retry interval
  // reaches the next.
  await clock.advance(10 * MINUTE);
  expect(world.off).toEqual([]);
  world.inUse = false;
  await clock.advance(AX_RETRY_MS);
  expect(world.off).toEqual([7]);
});

test("never restores a browser during a read, and starts no read during a restore", async () => {
  const { clock, world, quiet, read } = setUp();
  await read(woken(7));
  const slow = deferred<WakingRead>();
  const reading = quiet.read(() => slow.promise);
  await clock.advance(AX_QUIET_MS);
  expect(world.off).toEqual([]);
  slow.resolve({ pid: 1, wokenForChromium: false });
  await reading;

  // Not awaited, so that the next read arrives while the restore is pending; `begun` would be 0 if
  // that read had not waited for the invalidation.
  const back = quiet.putBackAll();
  let begun = 0;
  const next = quiet.read(async () => {
    begun = world.invalidated;
    return woken(7);
  });
  await Promise.all([back, next]);
  expect([world.off, begun]).toEqual([[7], 1]);
});
