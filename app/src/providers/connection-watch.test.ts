/*
 * Runs both kinds of model call against a real loopback server that never answers its first
 * request. The two helpers start the call through the real gateway client, while a test clock
 * stands in for the long wait. A question must then end with the answer to its second request, but
 * a task's step must end with a network error. The outcome is stored in one variable, which the
 * test polls while it moves the clock.
 */
import { expect, test, vi } from "vitest";
import { createTestClock, type TestClock } from "#dev/test-kit/clock.ts";
import { listenOnLoopback } from "#dev/test-kit/loopback-server.ts";
import { createGatewayClient, type GatewayClient } from "#main/services/gateway/client.ts";
import { createScreenControl } from "./computer-use/index.ts";
import { streamManaged } from "./managed.ts";

const ANSWER = [
  { type: "token", text: "Air scatters blue light." },
  { type: "done", stop: "end", usage: { input_tokens: 3, output_tokens: 2 } },
];

interface Call {
  client: GatewayClient;
  clock: TestClock;
  signal: AbortSignal;
}

function askQuestion({ client, clock, signal }: Call): Promise<unknown> {
  const messages = [{ role: "user" as const, text: "Why is the sky blue?" }];
  return streamManaged({ feature: "ask", messages, gateway: () => client, signal }, clock);
}

function takeStep({ client, clock, signal }: Call): Promise<unknown> {
  const computerUse = { available: true, transport: "gateway" } as const;
  const transport = { computerUse, gateway: () => client, apiKey: "", fetch };
  return createScreenControl({ clock }).step({ runId: "run", signal }, transport);
}

test.each([
  { name: "a question is asked again", ask: askQuestion, end: "Air scatters blue light." },
  {
    // The run asks again, and counts it as perhaps paid for.
    name: "a task's step is given up",
    ask: takeStep,
    end: expect.objectContaining({ code: "network_error", stage: "unknown" }),
  },
])(
  "$name if its connection is lost before the answer begins, as after a change of network",
  async ({ ask, end }) => {
    // Both the server and the test read this count: request 1 hangs, and later ones get the token
    // and done frames.
    let asked = 0;
    const server = await listenOnLoopback((request, response) => {
      request.resume();
      asked += 1;
      if (asked === 1) return; // the computer has another address now, so no answer can reach it
      response
        .writeHead(200)
        .end(ANSWER.map((frame) => `data: ${JSON.stringify(frame)}\n`).join(""));
    });
    const client = createGatewayClient({
      config: {
        apiOrigin: server.origin,
        stagingGate: null,
        clientVersion: "1.0.0",
        platform: null,
      },
      getAccessToken: async () => "token",
      fetch,
    });
    const clock = createTestClock();
    const stop = new AbortController();
    let ended: unknown;
    // A rejection becomes a plain value, so one comparison serves both the answer and the error.
    const answered = ask({ client, clock, signal: stop.signal })
      .catch((error: unknown) => error)
      .then((result) => (ended = result));
    // The clock must not move before the request has arrived, or the limit could pass with nothing
    // sent.
    await vi.waitUntil(() => asked > 0);
    try {
      // Each poll adds 3 s of test time, so a limit of 120 s passes at the 40th poll, after
      // roughly 0.8 s of real time.
      const endedLater = async () => (await clock.advance(3_000), ended);
      await expect.poll(endedLater, { interval: 20, timeout: 3_000 }).toEqual(end);
    } finally {
      // If the poll failed, the call may still be waiting. Aborting first lets it settle, so that
      // the next line does not hang.
      stop.abort();
      await answered;
      await server.close();
    }
  },
);
