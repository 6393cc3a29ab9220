import { afterEach, expect, test, vi } from "vitest";
import { gatewayConfig, ORIGINS } from "#main/services/gateway/config.ts";
import { setRealPackaged } from "#main/shared/build-policy.ts";
import { assertAllowedWebSocketHost, isAllowedUrl, isModelDownloadHostAllowed } from "./egress.ts";

afterEach(() => setRealPackaged(null));

const speech = "api.cartesia.ai";
const { hostname: gateway } = new URL(ORIGINS.production.api);
test.each([
  { url: `https://${gateway}:8443/v1/chat`, packaged: true, development: true },
  { url: `wss://${gateway}/`, packaged: true, development: true },
  { url: `http://${gateway}/`, packaged: false, development: false },
  { url: `ftp://${gateway}/`, packaged: false, development: false },
  { url: `https://evil.${gateway}/`, packaged: false, development: false },
  { url: `https://${gateway}.evil.test/`, packaged: false, development: false },
  { url: `https://${gateway}@evil.test/`, packaged: false, development: false },
  { url: "http://127.0.0.1:9000/", packaged: false, development: true },
  { url: "ws://localhost:9000/", packaged: false, development: true },
  { url: "https://localhost/", packaged: false, development: true },
  { url: "http://127.0.0.2/", packaged: false, development: false },
  { url: "https://api.anthropic.com/v1/messages", packaged: false, development: true },
  { url: `wss://${speech}/stt/turns/websocket?token=x`, packaged: true, development: true },
  { url: `wss://${speech}/tts/websocket`, packaged: true, development: true },
  { url: `https://${speech}/stt/turns/websocket`, packaged: false, development: true },
  { url: `wss://${speech}/stt/turns/websocket/more`, packaged: false, development: true },
  { url: `wss://${speech}/voices`, packaged: false, development: true },
  { url: "not an address", packaged: false, development: false },
])("$url: packaged $packaged, development $development", ({ url, packaged, development }) => {
  setRealPackaged(true);
  expect(isAllowedUrl(url)).toBe(packaged);
  setRealPackaged(false);
  expect(isAllowedUrl(url)).toBe(development);
});

test("allows the gateway that this build was made for", () => {
  vi.spyOn(gatewayConfig(), "apiOrigin", "get").mockReturnValue(ORIGINS.staging.api);
  expect(isAllowedUrl(`${ORIGINS.staging.api}/v1/chat`)).toBe(true);
  expect(isAllowedUrl(`${ORIGINS.staging.site}/`)).toBe(false);
});

test("a socket off the list is refused by name, without the token in its address", () => {
  expect(() => assertAllowedWebSocketHost(`wss://${speech}/tts/websocket`)).not.toThrow();
  expect(() => assertAllowedWebSocketHost("wss://evil.test/tts?token=secret")).toThrow(
    /^not allowed to connect to evil\.test$/,
  );
});

test("allows model downloads from the hub's domains and subdomains in a development run", () => {
  vi.stubEnv("OTTERVALE_MODEL_HUB", "hub.test, h.test");
  const hosts = ["HUB.test", "cdn.h.test", "myhub.test", "hub.test.evil.test", "", null];
  expect(hosts.map(isModelDownloadHostAllowed)).toEqual([true, true, false, false, false, false]);
  setRealPackaged(true);
  expect(isModelDownloadHostAllowed("hub.test")).toBe(false);
});
