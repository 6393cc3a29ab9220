/**
 * NAME     egress.bench: the URL check, compared with the request that it guards
 * PURPOSE  Every request of the app and its pages is checked, so the check must be cheap.
 * SCOPE    npm run bench -- egress
 */
import { afterAll, bench, describe } from "vitest";
import { isAllowedUrl } from "#main/services/security/egress.ts";
import { createGuardedFetch } from "#main/services/security/guarded-fetch.ts";
import { listenOnLoopback } from "#dev/test-kit/loopback-server.ts";

const server = await listenOnLoopback((_request, response) => response.end("{}"));
afterAll(() => server.close());
const guarded = createGuardedFetch();

bench("the check alone, within 50 µs", () => {
  isAllowedUrl(`${server.origin}/v1/chat`);
});

describe("one request to a loopback server", () => {
  bench("guarded", async () => {
    await (await guarded(`${server.origin}/v1/chat`)).text();
  });
  bench("limit: unguarded", async () => {
    await (await fetch(`${server.origin}/v1/chat`)).text();
  });
});
