import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { CallOffer } from "../gates/call-watch.ts";
import { createCallWatch } from "./index.ts";

const ZOOM = "us.zoom.xos";

function setUp() {
  const clock = createTestClock();
  const now = { capturing: false, takesCards: true };
  const ended = vi.fn<(call: string | null) => void>();
  const showCallOffer = vi.fn<(offer: CallOffer) => Promise<boolean>>(() =>
    Promise.resolve(now.takesCards),
  );
  const watch = createCallWatch({
    // A real timer can fire a moment before the wall clock says so.
    clock: { now: () => clock.now(), after: (ms, task) => clock.after(ms - 1, task) },
    showCallOffer,
    capturing: () => now.capturing,
    offerOn: () => true,
    readFront: () => Promise.resolve(null),
    callEnded() {
      ended(watch.callKey());
      now.capturing = false;
    },
  });
  const report = (...bundles: string[]) =>
    watch.micUse(JSON.stringify(bundles.map((bundle) => ({ bundle, pid: 7 }))));
  return { clock, now, ended, showCallOffer, watch, report };
}

test("an offer whose card was not shown is made again", async () => {
  const { clock, now, showCallOffer, report } = setUp();
  now.takesCards = false;
  report(ZOOM);
  await clock.advance(7000);
  now.takesCards = true;
  await clock.advance(30_000);
  expect(showCallOffer).toHaveBeenCalledTimes(3);
  expect(clock.waiting).toBe(0);
});

test("a recording goes on when nobody reports any more who uses the microphone", async () => {
  const { clock, now, ended, watch, report } = setUp();
  report(ZOOM);
  await clock.advance(4000);
  now.capturing = true;
  watch.captureStarted(ZOOM);
  watch.micUse("");
  await clock.advance(60_000);
  expect(ended).not.toHaveBeenCalled();
});

test("the recording ends 20 seconds after its call, though nothing is reported then", async () => {
  const { clock, now, ended, watch, report } = setUp();
  report(ZOOM);
  await clock.advance(4000);
  now.capturing = true;
  watch.captureStarted(ZOOM);
  report();
  await clock.advance(20_000);
  expect(ended).not.toHaveBeenCalled();
  await clock.advance(1000);
  expect(ended.mock.calls).toEqual([[ZOOM]]);
  expect([watch.callKey(), clock.waiting]).toEqual([null, 0]);
});

test("a call in an app is known by the site of its invitation, as one in a browser is", async () => {
  const { clock, now, showCallOffer, watch, report } = setUp();
  report(ZOOM);
  await clock.advance(4000);
  expect(showCallOffer.mock.calls[0]?.[0].host).toBe("zoom.us");
  now.capturing = true;
  watch.captureStarted(ZOOM);
  expect(watch.callHost()).toBe("zoom.us");
});
