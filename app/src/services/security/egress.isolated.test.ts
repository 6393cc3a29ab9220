import { expect, test, vi } from "vitest";

test("the gateway this build was made for joins the list", async () => {
  vi.stubEnv("OTTERVALE_CHANNEL", "staging");
  const { ORIGINS } = await import("#main/services/gateway/config.ts");
  const { isAllowedUrl } = await import("./egress.ts");
  expect(isAllowedUrl(`${ORIGINS.staging.api}/v1/chat`)).toBe(true);
  expect(isAllowedUrl(`${ORIGINS.staging.site}/`)).toBe(false);
});
