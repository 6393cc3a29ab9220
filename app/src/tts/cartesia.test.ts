/*
 * Runs the speech client against a real WebSocket server on the local machine, so that handshakes,
 * JSON framing and closing order are the true ones. Each test may replace `vendor`, which answers
 * the requests that carry text, while `handshakes` and `requests` record what the client sent. All
 * of these are rebuilt before each test. The one-line `speak` and the shared `CartesiaTtsSocket`
 * are both driven this way, through success, failure, abort and cancellation.
 */
import { once } from "node:events";
import type { IncomingMessage } from "node:http";
import { buffer } from "node:stream/consumers";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type WebSocket, WebSocketServer } from "ws";
import { errorMessage } from "#main/shared/errors.ts";
import { parseRecord, type UnknownRecord } from "#main/shared/values.ts";
import { CartesiaTtsSocket, lineTiming, speak } from "./cartesia.ts";
import { attachSonicTiming, createTtsTiming } from "./timing.ts";

let server: WebSocketServer;
let base: string;
let handshakes: IncomingMessage[];
let requests: UnknownRecord[];
/** The vendor's answer to each request with text. */
let vendor: (reply: (message: object) => void, socket: WebSocket) => void;

const chunk = (text: string) => ({ type: "chunk", data: btoa(text) });
/**
 * A null result, which means that nothing was spoken, reads as an empty string, just like a stream
 * that closes without audio.
 */
const read = async (line: ReturnType<typeof speak>) =>
  String(await buffer((await line) ?? new Blob([]).stream()));

beforeEach(async () => {
  [handshakes, requests] = [[], []];
  // Port 0 lets the system pick a free port, so the address can be built only after the
  // "listening" event.
  server = new WebSocketServer({ host: "127.0.0.1", port: 0 });
  server.on("connection", (socket, handshake) => {
    handshakes.push(handshake);
    socket.on("message", (data: Buffer) => {
      const request = parseRecord(data.toString()) ?? {};
      requests.push(request);
      // The client finds the context of a message by this id and ignores a message whose id it
      // doesn't know, so each reply must echo it.
      const reply = (message: object) =>
        socket.send(JSON.stringify({ ...message, context_id: request["context_id"] }));
      // A cancel request has no transcript and so gets no answer.
      if (request["transcript"]) vendor(reply, socket);
    });
  });
  await once(server, "listening");
  base = `ws://127.0.0.1:${Object(server.address()).port}/tts/websocket`;
  // The last chunk carries `done` itself, so the client must deliver its audio before it ends the
  // line.
  vendor = (reply) => [chunk("a"), { ...chunk("b"), done: true }].forEach(reply);
});
afterEach(() => {
  // Closing the server doesn't disconnect its clients, so they are ended first.
  for (const client of server.clients) client.terminate();
  server.close();
});

test.each([
  { access: { apiKey: "key" }, header: "key", query: "" },
  { access: { apiKey: "key", accessToken: "tok" }, header: undefined, query: "&access_token=tok" },
])("a line is spoken and timed with $access", async ({ access, header, query }) => {
  const timing = createTtsTiming();
  const detach = attachSonicTiming(lineTiming, { timing });
  expect(
    await read(speak({ ...access, base, text: " Hola ", language: "es", timingLane: "ack" })),
  ).toBe("ab");
  detach();
  expect(handshakes.map(({ url, headers }) => [url, headers["x-api-key"]])).toEqual([
    [`/tts/websocket?cartesia_version=2026-08-14${query}`, header],
  ]);
  // The spaces around the text are gone before it is sent, which is why the timing below counts 4
  // characters and not 6.
  expect(requests).toMatchObject([{ transcript: "Hola", continue: false, language: "es" }]);
  expect(timing.recent("ack")).toMatchObject([{ chars: 4, warm: false }]);
});

test.each<{ name: string; answer: typeof vendor; error: string }>([
  { name: "an error", answer: (reply) => reply({ type: "error" }), error: "cartesia tts error" },
  {
    name: "a lost connection",
    // Audio arrives before the loss, so the stream already holds a part of the line when it has to
    // fail.
    answer: (reply, socket) => (reply(chunk("a")), socket.close()),
    error: "connection was lost",
  },
])("$name fails the line, so that half of it is never kept", async ({ answer, error }) => {
  vendor = answer;
  await expect(read(speak({ base, text: "Hi" }))).rejects.toThrow(error);
});

test("an abort fails the handshake, or cancels a line that has begun", async () => {
  const [early, late] = [new AbortController(), new AbortController()];
  const unconnected = speak({ base, text: "Never", signal: early.signal });
  early.abort();
  await expect(unconnected).rejects.toThrow(/closed before/);
  // The abort comes once the server has the text. The stream then closes normally with no audio,
  // and the cancel request may arrive after that, hence the polling below.
  vendor = () => late.abort();
  expect(await read(speak({ base, text: "Hi", signal: late.signal }))).toBe("");
  await expect.poll(() => requests).toMatchObject([{ transcript: "Hi" }, { cancel: true }]);
});

test("contexts share a socket; a cancelled one hears no more, and one opened too late fails", async () => {
  const socket = new CartesiaTtsSocket({ base });
  await socket.connect();
  const log: string[] = [];
  const open = (name: string, onEnd = () => {}) =>
    socket.openContext({
      onChunk: (bytes) => log.push(`${name} ${Buffer.from(bytes).toString()}`),
      onTiming: ({ phase, warm }) => log.push(`${name} ${phase} ${warm}`),
      onDone: (how) => (log.push(`${name} ${how}`), onEnd()),
      onError: (error) => (log.push(errorMessage(error)), onEnd()),
    });
  const first = open("1");
  // Sending and cancelling happen before any reply can be read, so the answers to "One" find no
  // context. It still counts as opened, which makes the second context warm.
  first.sendText("One");
  first.cancel();
  await new Promise<void>((done) => open("2", done).sendText("Two"));
  socket.close();
  // The failure is reported in a microtask, after `openContext` has returned, so waiting for
  // `done` works here too.
  await new Promise<void>((done) => open("3", done));
  expect(log).toEqual([
    "1 cancelled",
    "2 first-audio true",
    "2 a",
    "2 b",
    "2 done true",
    "2 done",
    "cartesia tts: socket not open",
  ]);
});

test("a host outside the allow-list is refused", async () => {
  await expect(speak({ base: "wss://elsewhere.example/", text: "Hi" })).rejects.toThrow(
    "not allowed",
  );
});
