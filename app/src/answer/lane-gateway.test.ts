import { once } from "node:events";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { Fault } from "#dev/gateway/faults.ts";
import { type Responder, usageOf } from "#dev/gateway/responders/responder.ts";
import { type Gateway, startGateway } from "#dev/gateway/server.ts";
import { signedIn } from "#dev/gateway/signed-in.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { NO_TURN_LOG } from "#main/diagnostics/turn-log.ts";
import { createProviders, type ProviderCall } from "#main/providers/index.ts";
import { streamManaged } from "#main/providers/managed.ts";
import { REFUSAL_MESSAGE } from "#main/providers/refusal.ts";
import type { GatewayClient } from "#main/services/gateway/client.ts";
import { CHAT_ROUTE } from "#main/services/gateway/wire.ts";
import { DEFAULTS } from "#main/services/settings/defaults.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import { createAnswerLane } from "./lane.ts";
import { createState } from "#main/main-impl/state.ts";

// The real lane, provider and client, connected to the development gateway over a socket.
const PIECES = ["Blue ", "light ", "scatters."];
const WHOLE = PIECES.join("");
const CUT_OFF = "The answer was cut off. Try again.";
const BUSY = "The service is busy. Try again in a moment.";

/**
 * "thinking": the gateway has the question and has sent nothing. "retrying": the delay before a
 * retry.
 */
type Moment = "start" | "thinking" | "retrying" | `piece ${number}`;

let gateway: Gateway;
let client: GatewayClient;
let reached: (moment: Moment) => void;

const responder: Responder = async function* ({ input }, gone) {
  const request = input.text("request");
  const usage = usageOf(request, WHOLE);
  if (request === "Think") {
    reached("thinking");
    await once(gone, "abort");
  }
  if (request === "Decline")
    return { type: "done", stop: "refusal", refusal: { category: "cyber" }, usage };
  yield* PIECES;
  return { type: "done", stop: "end", usage };
};

beforeAll(async () => {
  gateway = await startGateway({ paceMs: 0, responder });
  ({ client } = await signedIn(gateway));
});
afterAll(() => gateway.close());
beforeEach(() => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  gateway.faults.clear();
});

function openLane() {
  const state = createState();
  let heard: { shown: string; ends: unknown[] };
  let pieces = 0;
  /** Skips the retry delay, and no longer wait. */
  const after = (ms: number, task: () => void) => {
    if (ms > 1_000) return () => {};
    queueMicrotask(() => reached("retrying"));
    const due = setImmediate(task);
    return () => clearImmediate(due);
  };
  const { answerLane } = createAnswerLane({
    send(channel, ...[payload]) {
      if (channel === "answer:start") return reached("start");
      if (channel !== "answer:token") return void heard.ends.push([channel, payload]);
      heard.shown += isRecord(payload) ? toText(payload["text"]) : "";
      reached(`piece ${++pieces}`);
    },
    state,
    clock: createTestClock(),
    poke: () => {},
    turnLog: NO_TURN_LOG,
    settings: () => ({ ...DEFAULTS, provider: "managed", apiKeys: {} }),
    createProvider: createProviders({
      account: { status: () => ({ signedIn: true }), gateway: () => client },
      fetch,
      env: {},
      streamers: new Map([["managed", (call: ProviderCall) => streamManaged(call, { after })]]),
    }),
    parts: {},
  });
  return async function ask(words: string, stopAt?: Moment) {
    heard = { shown: "", ends: [] };
    pieces = 0;
    reached = (moment) => moment === stopAt && state.activeRun?.abort();
    await answerLane("ask", words);
    return heard;
  };
}

const done = (text: string) => ["answer:done", { text }];
const stopped = (text: string) => ["answer:done", { text, aborted: true }];
const failed = (message: string, more = {}) => [
  "answer:error",
  expect.objectContaining({ message, ...more }),
];

interface Case {
  said: string;
  words?: string;
  fault?: Omit<Fault, "route">;
  stopAt?: Moment;
  shown: string;
  end: unknown;
}

test.each<Case>([
  {
    said: "the connection is cut before any answer",
    fault: { cut: true },
    shown: "",
    end: failed("The service could not be reached. Check your connection, then try again."),
  },
  {
    said: "it is cut before the first word, once",
    fault: { after: 0, how: "cut" },
    shown: WHOLE,
    end: done(WHOLE),
  },
  {
    said: "it is cut before the first word, twice",
    fault: { after: 0, how: "cut", times: 2 },
    shown: "",
    end: failed(CUT_OFF),
  },
  {
    said: "it is cut midway",
    fault: { after: 2, how: "cut" },
    shown: "Blue light ",
    end: failed(CUT_OFF, { action: "retry" }),
  },
  {
    said: "half a line is the last",
    fault: { after: 1, how: "half-line" },
    shown: "Blue ",
    end: failed(CUT_OFF),
  },
  {
    said: "all tokens arrive, but no end frame",
    fault: { after: 3, how: "no-end" },
    shown: WHOLE,
    end: failed(CUT_OFF),
  },
  {
    said: "the gateway fails midway",
    fault: { after: 1, how: "error-frame" },
    shown: "Blue ",
    end: failed(BUSY),
  },
  {
    said: "it is down for a moment",
    fault: { refuse: "upstream_unavailable" },
    shown: WHOLE,
    end: done(WHOLE),
  },
  {
    said: "it is busy",
    fault: { refuse: "upstream_busy" },
    shown: "",
    end: failed(BUSY, { code: "upstream_busy" }),
  },
  {
    said: "it wants a sign-in",
    fault: { refuse: "auth_required" },
    shown: "",
    end: failed("Sign in to continue.", { action: "sign-in" }),
  },
  { said: "the model declines", words: "Decline", shown: "", end: failed(REFUSAL_MESSAGE) },
  { said: "Stop comes before the question has left", stopAt: "start", shown: "", end: stopped("") },
  {
    said: "Stop comes while the model thinks",
    words: "Think",
    stopAt: "thinking",
    shown: "",
    end: stopped(""),
  },
  {
    said: "Stop comes between two tries",
    fault: { refuse: "upstream_unavailable" },
    stopAt: "retrying",
    shown: "",
    end: stopped(""),
  },
  {
    said: "Stop comes with more words on their way",
    stopAt: "piece 1",
    shown: "Blue ",
    end: stopped("Blue "),
  },
  {
    said: "Stop comes while the stream stands still",
    fault: { after: 2, how: "stall" },
    stopAt: "piece 2",
    shown: "Blue light ",
    end: stopped("Blue light "),
  },
  { said: "Stop comes with the last word", stopAt: "piece 3", shown: WHOLE, end: stopped(WHOLE) },
])("when $said, the answer ends once and the next question is answered", async (it) => {
  const ask = openLane();
  if (it.fault) gateway.faults.arrange({ route: CHAT_ROUTE, ...it.fault });
  expect(await ask(it.words ?? "Why?", it.stopAt)).toEqual({ shown: it.shown, ends: [it.end] });
  expect(await ask("And now?")).toEqual({ shown: WHOLE, ends: [done(WHOLE)] });
});
