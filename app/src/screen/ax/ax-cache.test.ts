/*
 * Checks when callers share a read, how long it is served and which results are kept. `cache` sets
 * an AxCache over a counted read and a clock that the test advances. `good` builds a new object on
 * every call, so `toBe` tells a cached result from a fresh one.
 */
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { deferred } from "#main/shared/async.ts";
import { AxCache } from "./ax-cache.ts";

interface Read {
  available: boolean;
  granted: boolean;
  error?: string;
}
const good = (): Read => ({ available: true, granted: true });

function cache(read: () => Promise<Read>) {
  const clock = createTestClock();
  const live = vi.fn(read);
  const failed = ({ error }: { error: string }) => ({ available: false, granted: false, error });
  return { clock, live, reads: new AxCache<Read>({ read: live, failed, clock }) };
}

test("shares a pending read between callers, and serves a cached one until it expires", async () => {
  const { clock, live, reads } = cache(async () => good());
  const [one, two] = await Promise.all([reads.read(), reads.read({ force: true })]);
  expect(one).toBe(two);
  expect(reads.stats()).toEqual({ hits: 0, misses: 2, warm: true });
  await clock.advance(1499);
  expect(await reads.read()).toBe(one);
  // An age must be below the limit: 1499 ms passes the default of 1500, but not a limit of 1499.
  expect(reads.peek({ maxAgeMs: 1499 })).toBeNull();
  expect(live).toHaveBeenCalledOnce();
  await clock.advance(1);
  expect(reads.peek()).toBe(one);
  expect(await reads.read()).not.toBe(one);
  await reads.read({ maxAgeMs: 0 });
  expect(live).toHaveBeenCalledTimes(3);
});

test("does not cache a denied or failed read", async () => {
  const answers = [
    async () => ({ ...good(), granted: false }),
    async () => Promise.reject(new Error("gone")),
  ];
  // Takes the next answer per live read; if the denied one were cached, the second call would
  // return it instead of the error.
  const { reads } = cache(() => (answers.shift() ?? (async () => good()))());
  expect(await reads.read()).toMatchObject({ granted: false });
  expect(reads.peek()).toBeNull();
  expect(await reads.read()).toEqual({ available: false, granted: false, error: "gone" });
  expect(await reads.read()).toEqual(good());
});

test("caches a read that was pending when the cache was invalidated", async () => {
  const page = deferred<Read>();
  const { reads } = cache(() => page.promise);
  reads.prewarm();
  const waiting = reads.read();
  reads.invalidate();
  page.resolve(good());
  // The pending read stores its result in a later microtask, so nothing is held yet at this point.
  expect(reads.peek()).toBeNull();
  expect(await waiting).toBe(reads.peek());
});
