/**
 * NAME     egress.bench: what the check of an address costs, beside the request it guards
 * PURPOSE  every request of the app and of its pages is checked; nobody may notice
 * SCOPE    npx vitest bench --project node dev/bench/egress
 */
import { afterAll, bench, describe } from "vitest";
import { isAllowedUrl } from "#main/services/security/egress.ts";
import { createGuardedFetch } from "#main/services/security/guarded-fetch.ts";
import { listenOnLoopback } from "#dev/test-kit/loopback-server.ts";

const server = await listenOnLoopback((_request, response) => response.end("{}"));
afterAll(() => server.close());
const guarded = createGuardedFetch();

describe("one request to a server on this computer, the shortest way there is", () => {
  bench("the check alone", () => {
    isAllowedUrl(`${server.origin}/v1/chat`);
  });
  bench("guarded", async () => {
    await (await guarded(`${server.origin}/v1/chat`)).text();
  });
  bench("limit: unguarded", async () => {
    await (await fetch(`${server.origin}/v1/chat`)).text();
  });
});
