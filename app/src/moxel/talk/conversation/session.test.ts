import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createConversationKit } from "#dev/test-kit/conversation.ts";
import { steady } from "#dev/test-kit/sound.ts";
import { createTestTranscriber, feedFrames } from "#dev/test-kit/transcriber.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { deferred } from "#main/shared/async.ts";
import { GatewayTurnsSession } from "#main/speech/backends/gateway-turns.ts";
import { ConversationSession, type SessionOptions } from "./session.ts";

const BYTES_PER_MS = 32; // 16 bits at 16 kHz

function setUp(options: Partial<SessionOptions> = {}) {
  const kit = createConversationKit();
  const clock = createTestClock();
  const session = new ConversationSession({ ...kit.sessionOptions, clock, ...options });
  const told: unknown[] = [];
  session.on("error", (error) => told.push(error)).on("close", () => told.push("close"));
  return {
    ...kit,
    clock,
    session,
    told,
    /** Returns whether a frame reaches the recogniser now. */
    hears: (bytes = 1920) => {
      kit.stt.sendAudio.mockClear();
      session.sendAudio(Buffer.alloc(bytes).toString("base64"));
      return kit.stt.sendAudio.mock.calls.length > 0;
    },
    exchange: async (words: string) => {
      kit.stt.emit("turnEnd", words);
      kit.calls.at(-1)?.resolve(`[LANG:en]Re ${words}`);
      await clock.advance(0);
    },
  };
}

test("a reply mutes the microphone and holds the silence limit until its sound has ended", async () => {
  const { session, exchange, hears, clock, room, replies, told, voiceToken } = setUp();
  await session.connect();
  await exchange("hi");
  expect(hears()).toBe(true); // the user may go on with the question until then
  room.isAudible = true;
  await clock.advance(45_000);
  expect([hears(), told]).toEqual([false, []]);
  room.isAudible = false;
  replies[0]?.onDone();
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
])("$by silences a reply that has been written and is still being said", async ({ cut }) => {
  const kit = setUp({ fullDuplex: true });
  await kit.session.connect();
  await kit.exchange("hi");
  kit.room.isAudible = true;
  expect([kit.hears(), kit.session.speaking]).toEqual([true, true]);
  cut(kit);
  expect([kit.session.speaking, kit.replies[0]?.isSilenced]).toEqual([false, true]);
});

test("while paused it hears nothing, answers no late transcript and does not time out", async () => {
  const { session, stt, calls, hears, clock, told } = setUp({ isPaused: () => true });
  await session.connect();
  stt.emit("eagerEnd", "hi");
  stt.emit("turnEnd", "hi");
  await clock.advance(60_000);
  expect([hears(), calls, told]).toEqual([false, [], []]);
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

test("a question with a pause in it is heard to its end, and is one message", async () => {
  const { lanes, uploads } = createTestTranscriber();
  const { session, clock, room } = setUp({
    sampleRate: 16_000,
    sttKind: "batch-turns",
    sttFactory: () => new GatewayTurnsSession({ lanes, sampleRate: 16_000 }),
  });
  await session.connect();
  const hear = (...sounds: Buffer[]) =>
    feedFrames({ sendAudio: (frame) => session.sendAudio(frame.toString("base64")) }, ...sounds);
  const phrase = [steady(2000, 1000), steady(20, 800)];
  const messages = () => new Set(uploads.map(({ options }) => options.turnId)).size;

  hear(...phrase); // "Can you tell me …"
  hear(steady(2000, 600)); // "… what the capital"
  uploads[0]?.answer("Can you tell me");
  await clock.advance(0);
  hear(...phrase); // "of France is?"
  const heardMs = (uploads[1]?.pcm.length ?? 0) / BYTES_PER_MS;
  expect(heardMs).toBeGreaterThanOrEqual(1600);

  uploads[1]?.answer("what the capital");
  await clock.advance(0);
  hear(...phrase); // "of France is?"
  expect([uploads.length, messages()]).toEqual([3, 1]);

  uploads[2]?.answer("of France is?");
  await clock.advance(0);
  room.isAudible = true;
  hear(steady(20, 20));
  room.isAudible = false;
  await clock.advance(1000);
  hear(...phrase); // "And of Spain?"
  expect([uploads.length, messages()]).toEqual([4, 2]);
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
