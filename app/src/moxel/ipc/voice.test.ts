/*
 * Checks the limits on audio frames, and that ending from the page leaves nothing in the list of
 * messages told to it.
 */
import { expect, test } from "vitest";
import { createVoiceRig } from "#dev/test-kit/conversation.ts";

test("frames are bounded, and the page's own end is not pushed back", async () => {
  const { page, told, clock } = createVoiceRig();
  const frame = (length: number) => page.ask("voice:send-audio", { b64: "A".repeat(length) });
  await page.ask("voice:start", {});
  // An empty frame, one exactly at the cap, and one character over it.
  expect(await Promise.all([0, 65_536, 65_537].map(frame))).toEqual([
    { ok: false, reason: "no-audio" },
    { ok: true },
    { ok: false, reason: "oversize" },
  ]);
  await page.ask("voice:end");
  await clock.advance(0);
  expect([await frame(4), told]).toEqual([{ ok: false, reason: "no-session" }, []]);
});
