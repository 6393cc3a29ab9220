/*
 * Checks on a test clock how long a volume reading is reused.
 */
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createOutputSilence } from "./output-silence.ts";

test("a volume reading counts for five seconds, and a failed one not at all", async () => {
  const clock = createTestClock();
  const volume = vi.fn(async () => ({ ok: true, text: "output muted:true" }));
  volume.mockRejectedValueOnce(new Error("slow"));
  const { readOutputSilent, wasSilent } = createOutputSilence(volume, clock);
  // The rejected request answers false and stores nothing, so the second call asks again. The
  // third, 2000 ms later, reuses that reading, which leaves two requests.
  expect([await readOutputSilent(), await readOutputSilent()]).toEqual([false, true]);
  await clock.advance(2000);
  expect([await readOutputSilent(), wasSilent(), volume.mock.calls.length]).toEqual([
    true,
    true,
    2,
  ]);
  await clock.advance(4000);
  expect(wasSilent()).toBe(false);
});
