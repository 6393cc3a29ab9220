import { afterEach, expect, test, vi } from "vitest";
import { setRealPackaged } from "#main/shared/build-policy.ts";
import { envHatchActive } from "./env-hatch.ts";
import { processName } from "./process-name.ts";

afterEach(() => setRealPackaged(null));

test.each([
  { build: { packaged: true, channel: "staging" }, name: "Ottervale Staging" },
  { build: { packaged: true, channel: "production" }, name: "Ottervale" },
  { build: { packaged: false, channel: "staging" }, name: "Ottervale" },
  { build: { packaged: "true", channel: "staging" }, name: "Ottervale" },
  { build: undefined, name: "Ottervale" },
])("$build runs as $name", ({ build, name }) => {
  expect(processName(build)).toBe(name);
});

test("any value enables a development switch, except in a packaged build", () => {
  vi.stubEnv("OTTERVALE_NATIVE_UI", "0");
  vi.stubEnv("OTTERVALE_EMPTY", "");
  expect([envHatchActive("OTTERVALE_NATIVE_UI"), envHatchActive("OTTERVALE_EMPTY")]).toEqual([
    true,
    false,
  ]);
  setRealPackaged(true);
  expect(envHatchActive("OTTERVALE_NATIVE_UI")).toBe(false);
});
