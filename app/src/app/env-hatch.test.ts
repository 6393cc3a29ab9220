import { afterEach, expect, test, vi } from "vitest";
import { setRealPackaged } from "#main/shared/build-policy.ts";
import { envHatchActive } from "./env-hatch.ts";

afterEach(() => setRealPackaged(null));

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
