/*
 * Gives each channel the same handler, which answers `{ ok: true }`, so status and run show that
 * the caller's handler is replaced, while wipe shows that it is kept.
 */
import { expect, test } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { devOnlyTrainingIpc } from "./dev-training.ts";

test.each([
  ["training:status", null],
  ["training:run", { ok: false, reason: "development-only" }],
  ["training:wipe", { ok: true }],
] as const)("a packaged build answers %s with %j", async (channel, answer) => {
  const page = createTestChannels();
  devOnlyTrainingIpc(page.registry).handle(channel, page.fromTrustedFrame, () => ({ ok: true }));
  expect(await page.ask(channel)).toEqual(answer);
});
