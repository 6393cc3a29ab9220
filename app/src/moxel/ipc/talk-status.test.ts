/*
 * Asks the status channel as the overlay and checks that an unknown permission, a missing tap and
 * a mistyped setting all come back as plain false.
 */
import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { registerTalkStatusIpc } from "./talk-status.ts";

test("the talk status raises no prompt, and takes nothing unknown for a yes", async () => {
  const page = createTestChannels();
  const axTrusted = vi.fn(() => null);
  registerTalkStatusIpc({
    ...page,
    channels: page.registry,
    axTrusted,
    // A string, not the boolean, so it must not count as enabled.
    getSettings: () => ({ talk: { enabled: "true" } }),
    getInputTap: () => null,
  });
  expect(await page.as("overlay").ask("talk:status")).toEqual({
    ok: true,
    tapAlive: false,
    accessibilityTrusted: false,
    talkEnabled: false,
  });
  expect(axTrusted.mock.calls).toEqual([[false]]);
});
