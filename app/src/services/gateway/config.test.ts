/*
 * Exercises resolveConfig directly with hand-built sources, so neither process.env nor the record
 * cached by gatewayConfig can affect a result. The cases cover which development overrides are
 * accepted, what a packaged build takes from its stamp, and when the staging gate survives.
 */
import { expect, test } from "vitest";
import { ORIGINS, resolveConfig } from "./config.ts";

const local = "http://127.0.0.1:4000";

test.each([
  { said: "plain http to this computer", address: local, origin: local },
  {
    said: "localhost, with a closing slash",
    address: "http://localhost:9/",
    origin: "http://localhost:9",
  },
  {
    said: "another host over https",
    address: "https://try.example",
    origin: "https://try.example",
  },
  { said: "plain http to another host", address: "http://try.example" },
  { said: "a path", address: "https://try.example/v1" },
  { said: "a user name", address: "https://me@try.example" },
  { said: "a query, even an empty one", address: "https://try.example/?" },
  { said: "no address at all", address: "try.example" },
])("overrides the gateway in a development run: $said", ({ address, origin }) => {
  const config = resolveConfig({ packaged: false, env: { QRX_GATEWAY_URL: address } });
  expect(config.apiOrigin).toBe(origin ?? ORIGINS.production.api);
  expect(config.overridden).toBe(origin !== undefined);
});

test("an installed build reads its stamp and never the environment", () => {
  const env = {
    QRX_GATEWAY_URL: local,
    QRX_SITE_URL: local,
    OTTERVALE_CHANNEL: "staging",
    OTTERVALE_STAGING_GATE: "from-env",
  };
  const stamped = (stamp: Record<string, unknown>) => resolveConfig({ packaged: true, stamp, env });
  // The gate is dropped although "open" is a valid value, because a packaged build keeps one only
  // on the staging channel.
  expect(stamped({ ottervaleStagingGate: "open" })).toMatchObject({
    apiOrigin: ORIGINS.production.api,
    siteOrigin: ORIGINS.production.site,
    stagingGate: null,
    overridden: false,
  });
  expect(stamped({ ottervaleChannel: "staging", ottervaleStagingGate: "open" })).toMatchObject({
    apiOrigin: ORIGINS.staging.api,
    stagingGate: "open",
  });
  // `env` still holds "from-env" here, so null shows that a missing stamp value has no fallback.
  expect(stamped({ ottervaleChannel: "staging" }).stagingGate).toBeNull();
});

test("a development run sends its staging gate on either channel", () => {
  const config = resolveConfig({
    packaged: false,
    env: { OTTERVALE_STAGING_GATE: "open" },
    os: "linux",
  });
  expect(config).toMatchObject({ channel: "production", stagingGate: "open", platform: null });
});
