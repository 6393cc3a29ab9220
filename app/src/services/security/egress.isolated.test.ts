import { expect, test, vi } from "vitest";

test("allows the gateway that this build was made for", async () => {
  vi.stubEnv("OTTERVALE_CHANNEL", "staging");
  const { ORIGINS } = await import("#main/services/gateway/config.ts");
  const { isAllowedUrl } = await import("./egress.ts");
  expect(isAllowedUrl(`${ORIGINS.staging.api}/v1/chat`)).toBe(true);
  expect(isAllowedUrl(`${ORIGINS.staging.site}/`)).toBe(false);
});
