import { expect, test, vi } from "vitest";
import type { SpeechEnd } from "#bridge/types/speech.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createConversationKit } from "#dev/test-kit/conversation.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { deferred } from "#main/shared/async.ts";
import { createSinkDoor } from "#main/tts/playback/sink-door.ts";
import { ConversationSession, GEN_BASE, type SessionOptions } from "./session.ts";

function setUp(options: Partial<SessionOptions> = {}) {
  const kit = createConversationKit();
  const clock = createTestClock();
  const send = vi.fn<(channel: string, payload?: unknown) => void>();
  const door = createSinkDoor(send, clock);
  const sink = door.speaker({ onHeard() {}, onOver() {}, onStop: () => false });
  const session = new ConversationSession({ ...kit.sessionOptions, send, sink, clock, ...options });
  const told: unknown[] = [];
  session.on("error", (error) => told.push(error)).on("close", () => told.push("close"));
  return {
    ...kit,
    clock,
    door,
    session,
    told,
    dones: () =>
      send.mock.calls.flatMap(([channel, done]) => (channel === "moxel:tts:done" ? [done] : [])),
    /** Returns whether a frame reaches the recogniser now. */
    hears: (bytes = 1920) => {
      kit.stt.sendAudio.mockClear();
      session.sendAudio(Buffer.alloc(bytes).toString("base64"));
      return kit.stt.sendAudio.mock.calls.length > 0;
    },
    /** Leaves a reply of about a minute playing. */
    exchange: async (words: string) => {
      kit.stt.emit("turnEnd", words);
      kit.calls.at(-1)?.resolve(`[LANG:en]Re ${words}`);
      await clock.advance(0);
      kit.contexts.at(-1)?.onChunk?.(new Uint8Array(240_000));
      kit.contexts.at(-1)?.onDone?.("done");
    },
  };
}

test("a reply mutes the microphone and holds the silence limit until its sound has ended", async () => {
  const { session, exchange, hears, clock, door, told, voiceToken } = setUp();
  await session.connect();
  await exchange("hi");
  expect(hears()).toBe(true); // the user may go on with the question until then
  door.report(GEN_BASE + 1, "playing");
  await clock.advance(45_000);
  expect([hears(), told]).toEqual([false, []]);
  door.report(GEN_BASE + 1, "ended");
  await clock.advance(599);
  expect(hears()).toBe(false);
  await clock.advance(1);
  expect(hears(46_082)).toBe(true);
  await clock.advance(19_000);
  expect(told).toEqual([]);
  await clock.advance(1000);
  session.close();
  await clock.advance(0);
  expect([told, clock.waiting]).toEqual([["close"], 0]);
  expect(voiceToken.release.mock.calls).toEqual([[{ tokenId: "id", sttSeconds: 2 }]]);
});

test.each<{ by: string; cut: (kit: ReturnType<typeof setUp>) => unknown }>([
  { by: "Stop", cut: ({ session }) => session.cancelResponse() },
  { by: "the end of the conversation", cut: ({ session }) => session.close() },
  { by: "speech", cut: ({ stt }) => stt.emit("turnStart") },
])("$by halts a reply that is fully synthesised and still playing", async ({ cut }) => {
  const kit = setUp({ fullDuplex: true });
  await kit.session.connect();
  await kit.exchange("hi");
  expect(kit.hears()).toBe(true);
  cut(kit);
  expect(kit.dones()).toEqual([{ ok: true }, { ok: true, reason: "superseded" }]);
});

test("while paused it hears nothing, answers no late transcript and does not time out", async () => {
  const { session, stt, calls, hears, clock, told } = setUp({ isPaused: () => true });
  await session.connect();
  stt.emit("eagerEnd", "hi");
  stt.emit("turnEnd", "hi");
  await clock.advance(60_000);
  expect([hears(), calls, told]).toEqual([false, [], []]);
});

test("during notes a reply is not voiced, also when they begin in the middle of it", async () => {
  let reason: SpeechEnd | null = null;
  const { session, stt, calls, contexts, clock, dones, exchange } = setUp({
    silencedBy: () => reason,
  });
  await session.connect();
  stt.emit("turnEnd", "one");
  calls[0]?.onDelta("Hello");
  reason = "meeting-live";
  contexts[0]?.onDone?.("done");
  await exchange("two");
  await clock.advance(0);
  expect([contexts.length, session.speaking]).toEqual([1, false]);
  expect(dones()).toEqual([1, 2].map(() => ({ ok: true, reason })));
});

test.each([
  { error: new Error("cut"), done: { ok: false, reason: "stream-read-failed" } },
  { error: new GatewayError(429, "rate_limited", ""), done: { ok: true, reason: "tts-off" } },
])("a voice that fails with $error.name ends in $done.reason", async ({ error, done }) => {
  const { session, stt, calls, contexts, dones } = setUp();
  await session.connect();
  stt.emit("turnEnd", "hi");
  calls[0]?.onDelta("Hello");
  contexts[0]?.onError?.(error);
  expect(dones()).toEqual([done]);
});

test("the model gets the last twenty exchanges, with their language tags", async () => {
  const { session, exchange, calls } = setUp();
  await session.connect();
  for (let turn = 1; turn <= 21; turn++) await exchange(String(turn));
  const history = calls.at(-1)?.history?.map(({ text }) => text);
  expect([history?.length, history?.[0], history?.at(-1)]).toEqual([40, "[LANG:en]Re 1", "21"]);
});

const unreachable = new GatewayError(0, "network_error", "");
const forbidden = new GatewayError(403, "forbidden", "");
const goOn = { continue: true };
test.each([
  {
    name: "survives misses that are not three in a row",
    beats: [unreachable, unreachable, goOn, unreachable, unreachable],
    told: [],
  },
  {
    name: "fails at the third miss",
    beats: [unreachable, unreachable, unreachable],
    told: [unreachable],
  },
  { name: "fails at once on a lasting error", beats: [forbidden], told: [forbidden] },
  {
    name: "closes quietly when the hold is over",
    beats: [{ continue: false, code: "closed" }],
    told: ["close"],
  },
  {
    name: "reports a refusal",
    beats: [{ continue: false, code: "OT101" }],
    told: [expect.any(GatewayError)],
  },
])("the heartbeat $name", async ({ beats, told }) => {
  const kit = setUp({ idleCloseMs: Infinity });
  await kit.session.connect();
  for (const beat of beats) {
    if (beat instanceof Error) kit.voiceToken.heartbeat.mockRejectedValueOnce(beat);
    else kit.voiceToken.heartbeat.mockResolvedValueOnce(beat);
    await kit.clock.advance(30_000);
  }
  await kit.clock.advance(0);
  expect(kit.told).toEqual(told);
});

test("batch turns need no token, and still end in silence", async () => {
  const { session, voiceToken, clock, told } = setUp({ sttKind: "batch-turns" });
  await session.connect();
  await clock.advance(31_000);
  expect([voiceToken.mint.mock.calls, voiceToken.heartbeat.mock.calls, told]).toEqual([
    [],
    [],
    ["close"],
  ]);
});

test("batch turns do not take a long utterance for silence", async () => {
  const { session, stt, clock, told } = setUp({ sttKind: "batch-turns" });
  await session.connect();
  stt.emit("turnStart");
  await clock.advance(60_000);
  stt.emit("turnFailed", { turnId: "t", error: null });
  await clock.advance(19_000);
  expect(told).toEqual([]);
  await clock.advance(2000);
  expect(told).toEqual(["close"]);
});

test("a token that arrives after the close is aborted, and released if that is refused", async () => {
  const { session, voiceToken, stt, clock, told } = setUp();
  const minting = deferred<Awaited<ReturnType<typeof voiceToken.mint>>>();
  voiceToken.mint.mockReturnValue(minting.promise);
  voiceToken.abort.mockResolvedValue({ aborted: false });
  const connecting = session.connect();
  session.close();
  minting.resolve({ token: "t", tokenId: "late", expiresIn: 60 });
  await expect(connecting).rejects.toMatchObject({ code: "closed" });
  await clock.advance(0);
  expect(voiceToken.abort).toHaveBeenCalledOnce();
  expect(voiceToken.release.mock.calls).toEqual([[{ tokenId: "late", sttSeconds: 0 }]]);
  expect([stt.connect.mock.calls, told]).toEqual([[], ["close"]]);
});

test("a voice that does not connect closes the recogniser and costs nothing", async () => {
  const { session, tts, stt, voiceToken } = setUp();
  tts.connect = () => Promise.reject(new Error("refused"));
  await expect(session.connect()).rejects.toThrow("refused");
  expect(
    [stt.close, voiceToken.abort, voiceToken.release].map((it) => it.mock.calls.length),
  ).toEqual([1, 1, 0]);
});
