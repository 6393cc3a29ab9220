/*
 * Tests that the guarded fetch outlasts a slow connection, by running the same request with a
 * short and a long limit for each connection attempt.
 */
import {
  getDefaultAutoSelectFamilyAttemptTimeout as patienceMs,
  setDefaultAutoSelectFamilyAttemptTimeout as setPatience,
} from "node:net";
import { expect, test } from "vitest";
import { delayConnections } from "#dev/gateway/late-connections.ts";
import { startGateway } from "#dev/gateway/server.ts";
import { createGuardedFetch } from "./guarded-fetch.ts";

const NODES_OWN_MS = 250;
const LATE_MS = 1_000;
/** A busy computer takes the connection later still. */
const BUSY_MS = 20_000;

test("a connection that is taken a second late is waited for, although the server's IPv6 address can't be reached", async () => {
  const gateway = await startGateway();
  // Node's usual 250 ms would fail here, so the limit must already have been raised.
  expect(patienceMs()).toBeGreaterThan(LATE_MS);
  const ask = async (ms: number) => {
    const slow = await delayConnections(gateway);
    // This limit applies to the whole process, so each call sets its own before fetching.
    setPatience(ms);
    const answer = createGuardedFetch()(`${slow.origin}/v1/availability`);
    return answer.then((it) => it.json()).finally(() => slow.close());
  };
  await expect(ask(NODES_OWN_MS)).rejects.toThrow();
  expect(await ask(BUSY_MS)).toEqual({ available: true });
  await gateway.close();
});
