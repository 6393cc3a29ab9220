import { expect, test, vi } from "vitest";
import { createAccessibilityPrompt } from "./accessibility-prompt.ts";

test("Allow… opens the system's settings, also if the app has already asked by itself", () => {
  const openExternal = vi.fn(async () => {});
  const prompt = createAccessibilityPrompt({
    permissions: () => ({
      axTrusted: () => false,
      settingsAddress: () => "x-apple.systempreferences:",
    }),
    firstRunPending: () => false,
    openExternal,
    warn: () => {},
  });
  prompt("auto");
  prompt("user");
  expect(openExternal).toHaveBeenCalledTimes(2);
});
