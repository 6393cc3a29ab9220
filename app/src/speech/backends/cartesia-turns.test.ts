/*
 * Runs `CartesiaTurnsSession` against a real WebSocket server on this machine, with the test
 * playing the vendor. `dial` connects the two and returns both ends: `tell` sends a vendor
 * message, and `received` records what the session sent. Time comes from a test clock, so the
 * hello wait and the end deadline pass only when a test advances it.
 */
import { once } from "node:events";
import type { IncomingMessage } from "node:http";
import { expect, onTestFinished, test, vi } from "vitest";
import { type WebSocket, WebSocketServer } from "ws";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { CartesiaTurnsSession, type TurnsOptions } from "./cartesia-turns.ts";

async function dial(options: TurnsOptions = {}) {
  const server = new WebSocketServer({ host: "127.0.0.1", port: 0 });
  await once(server, "listening");
  const { port }: { port: number } = Object(server.address());
  const clock = createTestClock();
  const session = new CartesiaTurnsSession({ ...options, base: `ws://127.0.0.1:${port}/`, clock });
  onTestFinished(() => {
    session.close();
    server.close();
  });
  const received: string[] = [];
  // Not awaited here: it settles only after a hello, the hello wait or a failure, and the test
  // decides which.
  const connecting = session.connect();
  const [socket, request] = await new Promise<[WebSocket, IncomingMessage]>((accept) =>
    server.once("connection", (...peer) => accept(peer)),
  );
  socket.on("message", (data: Buffer, isBinary) =>
    received.push(isBinary ? "audio" : data.toString()),
  );
  // `JSON.stringify` leaves out an undefined transcript, and the session then falls back on the
  // turn's text so far.
  const tell = (type: string, transcript?: string) =>
    socket.send(JSON.stringify({ type, transcript }));
  return { session, clock, connecting, socket, request, received, tell };
}

test("sends the token in place of the key, and returns finished and unfinished turns at the deadline", async () => {
  const { session, clock, connecting, socket, request, received, tell } = await dial({
    accessToken: "minted",
    apiKey: "own",
    keyterms: [" Holm ", " "],
    turn: { eager: 1 },
  });
  tell("connected");
  await connecting;
  expect(request.url).toBe(
    "/?model=ink-2&encoding=pcm_s16le&sample_rate=16000&cartesia_version=2026-08-14&access_token=minted&keyterm=Holm",
  );
  expect(request.headers["x-api-key"]).toBeUndefined();

  session.sendAudio(Buffer.alloc(960));
  socket.send("not JSON");
  tell("turn.update", "share this");
  tell("turn.end");
  tell("turn.start");
  tell("turn.update", "with Ada");
  tell("turn.eager_end");
  // Messages arrive in order, so once this event is here the earlier ones have been handled and
  // "with Ada" is the open turn.
  expect(await once(session, "eagerEnd")).toEqual(["with Ada"]);
  const text = session.flushAndClose();
  // The second turn never ends, so the flush waits out the default deadline and then adds the
  // unfinished words.
  await clock.advance(2800);
  expect(await text).toBe("share this with Ada");
  await once(socket, "close");
  expect(received).toEqual(['{"type":"config","turn":{"eager":1}}', "audio", '{"type":"close"}']);
});

test("connects without a hello, and keeps the socket between turns of a conversation", async () => {
  const { session, clock, connecting, request, tell } = await dial({
    apiKey: "own",
    keepAlive: true,
  });
  // The hello timer starts when the socket opens. Advancing the clock before that would pass no
  // timer, and `connect` would hang.
  await vi.waitUntil(() => clock.waiting === 1, 30_000);
  await clock.advance(1500);
  await connecting;
  expect(request.headers["x-api-key"]).toBe("own");
  for (const words of ["one", "two"]) {
    tell("turn.start");
    // Without an open turn, `flushAndClose` would return "" at once.
    await once(session, "turnStart");
    const text = session.flushAndClose();
    tell("turn.end", words);
    expect(await text).toBe(words);
  }
});

test("fails the connect when the server hangs up before its hello", async () => {
  const { connecting, socket } = await dial();
  socket.close();
  await expect(connecting).rejects.toThrow("closed");
});

test("refuses an unknown host, and keeps the token and the terms out of errors", async () => {
  const secrets = { accessToken: "minted", keyterms: ["Holm"] };
  const elsewhere = new CartesiaTurnsSession({ ...secrets, base: "wss://elsewhere.example/" });
  await expect(elsewhere.connect()).rejects.toThrow("not allowed");
  const quoting = new CartesiaTurnsSession({
    ...secrets,
    openSocket(url) {
      throw new Error(`cannot open ${url}`);
    },
  });
  // The token and terms come last in the address, so the pattern can check its end.
  await expect(quoting.connect()).rejects.toThrow(/token=\[redacted\]&keyterm=\[redacted\]$/);
});

test("reports a server that hangs up in mid-session, and keeps the words so far", async () => {
  const { session, connecting, socket, tell } = await dial();
  tell("connected");
  await connecting;
  const errors: unknown[] = [];
  // Needed for more than the count: an `EventEmitter` throws when "error" has no listener.
  session.on("error", (error) => errors.push(error));
  tell("turn.update", "share this");
  await once(session, "partial");
  socket.close();
  // The closing socket ends the wait for the turn, so the clock need not move.
  expect(await session.flushAndClose()).toBe("share this");
  expect(errors).toEqual([new Error("the connection was lost")]);
});
