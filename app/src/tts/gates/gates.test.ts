/*
 * Checks the decisions around speaking a line: where a failure is sent, how often a refusal is
 * shown, and which settings apply. The functions take errors, clock and environment as arguments,
 * so nothing is played or sent.
 */
import { expect, test } from "vitest";
import { abortError } from "#main/providers/human-error.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { createTtsRefusalGate, ttsFailureRoute } from "./tts-failure.ts";
import { resolveTtsSettings } from "./tts-settings.ts";

const refusal = (status: number, code: string) => new GatewayError(status, code, "Wait a little.");

// The rows depend on the order of the checks. Status 0 wins over a busy code, and a known code
// wins over its status: at 503 an outage goes to the system voice, but lack of capacity is
// refused.
test.each([
  [abortError(), "drop"],
  [new Error("no sound card"), "native"],
  [refusal(0, "upstream_busy"), "native"],
  [refusal(503, "provider_outage"), "native"],
  [refusal(503, "free_capacity"), "refuse"],
  [refusal(502, "upstream_error"), "drop"],
  [refusal(504, "slow"), "native"],
  [refusal(429, "rate_limited"), "refuse"],
  [refusal(413, "too_long"), "drop"],
  [new Error("said otherwise", { cause: refusal(402, "no_credit") }), "refuse"],
  [{ gateway: { code: "upstream_busy" } }, "refuse"],
])("%s goes to %s", (error, route) => {
  expect(ttsFailureRoute(error)).toBe(route);
});

test("reports each kind of refusal at most once per interval", () => {
  let now = 0;
  const gate = createTtsRefusalGate({ now: () => now });
  const busy = refusal(503, "upstream_busy");
  expect(gate.take(busy)).toBe("Wait a little.");
  now = 29_999;
  // One millisecond short of the interval, the busy refusal stays silent. The other code has an
  // interval of its own.
  expect([gate.take(busy), gate.take(refusal(429, "other"))]).toEqual([null, "Wait a little."]);
  now = 30_000;
  expect(gate.take(busy)).toBe("Wait a little.");
});

test("a packaged build keeps only speed and language; a development run may add a key, on a copy", () => {
  const settings = {
    tts: { provider: "cartesia", voiceId: "a", apiKey: "plain", rate: 1.5, language: "fr" },
    apiKeys: { cartesia: "kept" },
  } as const;
  const env = { CARTESIA_API_KEY: "given", QRX_VOICE_ID: "b" };
  expect(resolveTtsSettings({ settings, env }).tts).toEqual({
    provider: "managed",
    rate: 1.5,
    language: "fr",
  });
  expect(resolveTtsSettings({ settings, packaged: false }).tts?.apiKey).toBe("kept");
  // The key from the environment beats the stored one, while the voice from the settings beats the
  // environment's.
  expect(resolveTtsSettings({ settings, packaged: false, env }).tts).toMatchObject({
    apiKey: "given",
    voiceId: "a",
  });
  expect(settings.tts.apiKey).toBe("plain");
});
