import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { deferred } from "#main/shared/async.ts";
import { createDocumentsReady, READY_WAIT_MS } from "./documents-ready.ts";

test("a drive that doesn't answer holds up one question, and is waited for again once it does", async () => {
  const clock = createTestClock();
  const drives = [deferred<void>(), deferred<void>()];
  const work = vi.fn(() => drives[work.mock.calls.length - 1]?.promise ?? Promise.resolve());
  const ready = createDocumentsReady(clock, work);
  const first = ready();
  await clock.advance(READY_WAIT_MS);
  await first;
  await ready(); // at once
  expect(work).toHaveBeenCalledOnce();

  drives[0]?.resolve();
  await vi.waitFor(() => {
    void ready();
    expect(work).toHaveBeenCalledTimes(2);
  });
  let isReady = false;
  const next = ready().then(() => (isReady = true));
  await clock.advance(READY_WAIT_MS - 1);
  expect(isReady).toBe(false);
  drives[1]?.resolve();
  await next;
});
