/*
 * Runs whole holds through `openTalkStt` on a test clock, with a fake transcriber and a fake
 * socket in place of the services. `hold` builds one hold and hands back the levers: tests feed
 * sound, settle the token and the connect when they choose, then call `finish` and compare the
 * text with the uploads, events and token calls. The groups cover batch uploads, the live stream
 * with its fallback to batch, the on-device engine, and recorded speech in noise. Sound lengths
 * matter to the millisecond, because the expectations follow from the pause and pre-roll limits in
 * `phrases.ts`.
 */
import { EventEmitter } from "node:events";
import { existsSync, readFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { pcm, steady, whiteNoise, tone } from "#dev/test-kit/sound.ts";
import { createTestTranscriber, feedFrames, type Upload } from "#dev/test-kit/transcriber.ts";
import { samplesOf } from "#main/audio/pcm.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import type { MintedToken } from "#main/services/gateway/lanes.ts";
import { deferred } from "#main/shared/async.ts";
import { WhisperBatchSession } from "../backends/whisper-batch.ts";
import type { SttEvents } from "../stt-session.ts";
import { openTalkStt, type TalkSttOptions } from "./index.ts";

/**
 * 2000 clears the endpointer's onset of 215, and the 50 of `room` stays under its quiet limit of
 * 125, so the two never fall in the undecided band between them.
 */
const voice = (ms: number) => steady(2000, ms);
const room = (ms: number) => steady(50, ms);
const TOKEN: MintedToken = { token: "secret", tokenId: "t1", expiresIn: 60 };
/**
 * Numbers the answers by upload order, so the final text shows which uploads were made and how
 * they were joined.
 */
const answerAll = (upload: Upload, index: number) => upload.answer(`phrase ${index + 1}`);

/**
 * Without `onUpload` the uploads stay open until the test answers or fails them, which is how
 * late, reversed and hanging answers are staged.
 */
function hold(options: Partial<TalkSttOptions> = {}, onUpload?: typeof answerAll) {
  const clock = createTestClock();
  const { lanes, uploads } = createTestTranscriber(onUpload);
  // The mint and the connect stay pending until `connect` is called, so a test decides how much
  // sound arrives before the stream is live.
  const minting = deferred<MintedToken>();
  const connecting = deferred<void>();
  const vendor = { heard: [] as Uint8Array[], text: "", goesOn: true, isClosed: false };
  const socket = Object.assign(new EventEmitter<SttEvents>(), {
    connect: () => connecting.promise,
    // Copies the bytes at the moment of sending, so a later wipe or reuse of the frame cannot
    // change what the test compares.
    sendAudio: (frame: Uint8Array) => void vendor.heard.push(Buffer.from(frame)),
    flushAndClose: async () => vendor.text,
    close: () => void (vendor.isClosed = true),
  });
  const tokenCalls: string[] = [];
  const stt = openTalkStt({
    engine: "hosted-batch",
    turnId: "turn",
    batchAllowed: true,
    lanes,
    clock,
    // One fake serves as both the hosted socket and the on-device engine. `vendor` therefore shows
    // what was heard whichever engine a test picks.
    createSocket: () => socket,
    openDevice: async () => socket,
    voiceToken: {
      mint: () => minting.promise,
      heartbeat: async () => ({ continue: vendor.goesOn }),
      release: async ({ sttSeconds }) => tokenCalls.push(`release ${sttSeconds}`),
      // `push` returns the new length, which is above 0, so this records the call and answers true
      // at once. A true answer stops `releaseGrant` before it calls `release`.
      abort: async () => ({ aborted: tokenCalls.push("abort") > 0 }),
    },
    ...options,
  });
  const events: string[] = [];
  stt.on("phrase-start", () => events.push("start"));
  stt.on("phrase-end", ({ voicedMs }) => events.push(`end ${voicedMs}`));
  // Resolving the connect first would change nothing, since the socket is only made once the mint
  // has answered. Advancing by 0 lets those steps run before the test goes on.
  async function connect(token = TOKEN) {
    minting.resolve(token);
    connecting.resolve();
    await clock.advance(0);
  }
  return { stt, clock, uploads, events, vendor, tokenCalls, minting, connect, socket };
}

describe("batch", () => {
  test("uploads a phrase while the keys are down, and takes the language of the longest", async () => {
    const { stt, uploads, events } = hold();
    feedFrames(stt, room(1000), voice(400), room(600), voice(400), room(800));
    // 32 bytes are one millisecond. The 600 ms pause is under the 700 ms hangover, so both voices
    // form one phrase of 400 + 600 + 400 ms, with 300 ms of pre-roll before it and the hangover
    // after it.
    expect(uploads.map((upload) => upload.pcm.length / 32)).toEqual([300 + 1400 + 700]);
    feedFrames(stt, voice(3000));
    const result = stt.finish();
    // Answered in reverse, yet the text keeps the spoken order. The language is that of the second
    // phrase, as its 3100 ms outlast the 2400 ms of the first.
    uploads[1]?.answer("kaise bhejun", { language: "hi" });
    uploads[0]?.answer("this chart");
    expect(await result).toEqual({
      text: "this chart kaise bhejun",
      language: "hi",
      languageSource: "detected",
      durationMs: 3100, // the pre-roll stops at the previous upload
      engine: "hosted-batch",
    });
    // 800 counts only the two voices of 400 ms, without the pause between them. The second phrase
    // has no end event because the hold finishes while it is still being spoken.
    expect(events).toEqual(["start", "end 800", "start"]);
  });

  test.each([
    { name: "a tap", sounds: [], sentMs: [] },
    { name: "a fan", sounds: [steady(140, 3000)], sentMs: [] },
    { name: "a cough", sounds: [voice(200), room(1000)], sentMs: [] },
    { name: "a soft voice", sounds: [room(700), steady(180, 600), room(700)], sentMs: [2000] },
  ])("sends $sentMs ms of $name", async ({ sounds, sentMs }) => {
    const { stt, uploads } = hold({}, answerAll);
    feedFrames(stt, ...sounds);
    // `skipped` is left out, not false, when something was uploaded.
    expect((await stt.finish()).skipped).toBe(sentMs.length === 0 || undefined);
    expect(uploads.map((upload) => upload.pcm.length / 32)).toEqual(sentMs);
  });

  test.each([
    { name: "a short last word", lastMs: 140, text: "phrase 1 phrase 2" },
    { name: "a click", lastMs: 60, text: "phrase 1" },
  ])("gives $text when the keys come up right after $name", async ({ lastMs, text }) => {
    const { stt } = hold({}, answerAll);
    // The pause closes the first phrase, so only the last sound is open at the release. There 140
    // ms passes the minimum of 100 and 60 ms does not.
    feedFrames(stt, voice(800), room(1500), voice(lastMs));
    expect((await stt.finish()).text).toBe(text);
  });

  const [BROKEN, USED_UP] = [new GatewayError(500, "internal"), new GatewayError(402, "credits")];
  test.each([
    { name: "one fails", first: "one", second: BROKEN, expected: { text: "one", partial: true } },
    { name: "one hangs", first: "one", second: null, expected: { text: "one", partial: true } },
    { name: "one is refused for good", first: "one", second: USED_UP, expected: { status: 402 } },
    { name: "none comes back", first: null, second: BROKEN, expected: { status: 500 } },
    { name: "both hang", first: null, second: null, expected: { code: "timeout" } },
  ])("settles two phrases by the deadline when $name", async ({ first, second, expected }) => {
    const { stt, uploads, clock } = hold();
    // The first phrase closes exactly at the end of the 700 ms pause, so the second starts there
    // with no pre-roll and is 1200 ms long.
    feedFrames(stt, voice(500), room(700), voice(1200));
    const outcome = stt.finish().catch((error: unknown) => error);
    if (first) uploads[0]?.answer(first);
    if (second) uploads[1]?.fail(second);
    // The last phrase of 1.2 s counts as 2 whole seconds: 6000 + 2 × 300 = 6600 ms. Uploads that
    // still hang are aborted at that moment.
    await clock.advance(6600);
    expect(await outcome).toMatchObject(expected);
    expect(clock.waiting).toBe(0);
  });

  test("keeps two minutes", async () => {
    const { stt, uploads } = hold({}, answerAll);
    // The hold is 121 s long and the limit is 120, so 1000 ms of the voice remain. With 300 ms of
    // pre-roll that makes the 1300 below.
    feedFrames(stt, room(119_000), voice(2000));
    expect(await stt.finish()).toMatchObject({ truncated: true });
    expect(uploads[0]?.pcm.length).toBe(1300 * 32);
  });

  test("aborts the uploads of a hold that is dropped while it settles", async () => {
    const { stt, uploads } = hold();
    feedFrames(stt, voice(500));
    const result = stt.finish();
    stt.close();
    await expect(result).rejects.toMatchObject({ name: "AbortError" });
    expect(uploads[0]?.options.signal?.aborted).toBe(true);
  });
});

describe("stream", () => {
  const engine = "hosted-stream";

  test("sends the frames from before the connect first, and releases the token once", async () => {
    const { stt, connect, vendor, tokenCalls, uploads, clock } = hold({ engine });
    // The two sounds differ in level, so the comparison of bytes fails if the waiting frames are
    // sent after the newer ones.
    feedFrames(stt, voice(700));
    await connect();
    feedFrames(stt, steady(1500, 600));
    vendor.text = "share this chart";
    expect(await stt.finish()).toMatchObject({
      text: vendor.text,
      languageSource: "assumed",
      engine,
    });
    stt.close();
    await clock.advance(0);
    expect(Buffer.concat(vendor.heard).equals(Buffer.concat([voice(700), steady(1500, 600)]))).toBe(
      true,
    );
    // 1300 ms were sent, and the charge rounds up to 2 whole seconds. The extra `close` adds no
    // second release, and an empty clock shows that the heartbeat has stopped.
    expect([tokenCalls, uploads, clock.waiting]).toEqual([["release 2"], [], 0]);
  });

  test.each([
    { text: "ok", voiceMs: 10_000, expected: "phrase 1" },
    { text: "", voiceMs: 1500, expected: "phrase 1" },
    { text: "ok", voiceMs: 800, expected: "ok" },
    { text: "", voiceMs: 800, expected: "phrase 1" },
  ])(
    "gives $expected for the final $text after $voiceMs ms",
    async ({ text, voiceMs, expected }) => {
      const { stt, connect, vendor } = hold({ engine }, answerAll);
      await connect();
      // The level swings within each 200 ms. For the endpointer 500 is under 0.3 × 2000 = 600 and
      // counts as quiet, but the next loud part resets that count long before 700 ms.
      for (let ms = 0; ms < voiceMs; ms += 200) feedFrames(stt, voice(100), steady(500, 100));
      vendor.text = text;
      expect((await stt.finish()).text).toBe(expected);
    },
  );

  test.each([
    { batchAllowed: true, heard: "share it", expected: { text: "phrase 1 phrase 2" } },
    { batchAllowed: false, heard: "share it", expected: { text: "share it", partial: true } },
    { batchAllowed: false, heard: "", expected: { engine: "hosted-stream-failed" } },
  ])("gives $expected when the socket breaks off after $heard", async (row) => {
    const { stt, connect, vendor, socket } = hold({ ...row, engine }, answerAll);
    await connect();
    feedFrames(stt, voice(600), room(800));
    vendor.text = row.heard;
    // With batch allowed, the error drops the socket and the phrases are uploaded. Without it the
    // socket is kept, and its words come back marked as partial.
    socket.emit("error", new Error("connection reset"));
    feedFrames(stt, voice(600));
    expect(await stt.finish()).toMatchObject(row.expected);
  });

  test.each([
    {
      name: "missed it",
      turnEndsMs: 500,
      answer: answerAll,
      expected: { text: "to Berlin phrase 1" },
    },
    { name: "heard it", turnEndsMs: 1640, answer: answerAll, expected: { text: "to Berlin" } },
    {
      name: "missed it, and so did the upload",
      turnEndsMs: 500,
      answer: (upload: Upload) => upload.fail(new GatewayError(500, "internal")),
      expected: { text: "to Berlin", partial: true },
    },
  ])("a last word after a long pause, when the stream $name", async (row) => {
    const { stt, connect, vendor, socket } = hold({ engine }, row.answer);
    await connect();
    feedFrames(stt, voice(800));
    const rest = Buffer.concat([room(1500), voice(140)]);
    // The turn ends 500 ms into the rest, before the last word at 1500, or at 1640, after it. Only
    // in the first case does voice lie beyond `endedAt` and need an upload.
    feedFrames(stt, rest.subarray(0, row.turnEndsMs * 32));
    socket.emit("turnEnd", "to Berlin");
    feedFrames(stt, rest.subarray(row.turnEndsMs * 32));
    vendor.text = "to Berlin";
    expect(await stt.finish()).toMatchObject({ engine, ...row.expected });
  });

  test.each([
    { name: "words of a turn that is still open", lastMs: 600, restMs: 0, open: "share it" },
    { name: "a mouse click", lastMs: 40, restMs: 400, open: "" },
  ])("after a pause, $name are not uploaded", async ({ lastMs, restMs, open }) => {
    const { stt, connect, vendor, uploads, socket } = hold({ engine }, answerAll);
    await connect();
    feedFrames(stt, voice(800), room(500));
    socket.emit("turnEnd", "to Berlin");
    feedFrames(stt, room(1000), voice(lastMs), room(restMs));
    // A partial sets `endedAt` back to 0, which tells that the later words are already in the
    // stream's text.
    if (open) socket.emit("partial", open);
    vendor.text = `to Berlin ${open}`.trim();
    expect(await stt.finish()).toMatchObject({ text: vendor.text, engine });
    expect(uploads).toEqual([]);
  });

  test("uploads a short word that was over before the socket connected", async () => {
    const { stt, connect } = hold({ engine }, answerAll);
    feedFrames(stt, room(200), voice(400), room(100));
    // `finish` comes before the connect, so `flush` has to wait for it. The stream then returns no
    // text, and the word is taken from the upload.
    const result = stt.finish();
    await connect();
    expect((await result).text).toBe("phrase 1");
  });

  test.each([
    { name: "an unknown upstream", token: { ...TOKEN, upstream: "other" }, call: "abort" },
    { name: "a refused heartbeat", token: TOKEN, call: "release 2" },
  ])("uploads the finished phrases at once after $name", async ({ token, call }) => {
    const { stt, connect, vendor, tokenCalls, uploads, clock } = hold({ engine }, answerAll);
    feedFrames(stt, voice(500), room(800), voice(200));
    await connect(token);
    vendor.goesOn = false;
    // One heartbeat period. By then 1500 ms have been sent, hence `release 2`. With the unknown
    // upstream nothing was sent, so the token is aborted instead.
    await clock.advance(30_000);
    expect(uploads).toHaveLength(1);
    feedFrames(stt, voice(200));
    expect(await stt.finish()).toMatchObject({ text: "phrase 1 phrase 2", engine: "hosted-batch" });
    expect(tokenCalls).toEqual([call]);
  });

  test.each([
    { batchAllowed: true, expected: { text: "phrase 1", engine: "hosted-batch" } },
    { batchAllowed: false, expected: { text: "", engine: "hosted-stream-failed" } },
  ])("gives up a stalled connect as $expected.engine, and returns the late token", async (row) => {
    const { stt, connect, vendor, tokenCalls, clock } = hold({ ...row, engine }, answerAll);
    feedFrames(stt, voice(500));
    const result = stt.finish();
    await clock.advance(6000);
    expect(await result).toMatchObject(row.expected);
    // The mint answers after the hold has closed. The token goes back unused, and the frames that
    // were waiting never reach the socket.
    await connect();
    expect([tokenCalls, vendor.heard]).toEqual([["abort"], []]);
  });
});

test("the on-device engine gets every frame and raises no phrase events", async () => {
  const { stt, vendor, events } = hold({ engine: "on-device" });
  feedFrames(stt, voice(500), room(800));
  vendor.text = " decoded ";
  expect(await stt.finish()).toMatchObject({ text: "decoded", engine: "on-device" });
  expect([Buffer.concat(vendor.heard).length / 32, events]).toEqual([1300, []]);
});

test("a decoder that fails is not taken for silence", async () => {
  // The loader's rejection has to surface in the engine name, since empty text alone would look
  // like a silent hold.
  const decoder = new WhisperBatchSession("whisper-local", () =>
    Promise.reject(new Error("ENOENT")),
  );
  const { stt } = hold({ engine: "on-device", openDevice: async () => decoder });
  feedFrames(stt, voice(500));
  expect(await stt.finish()).toMatchObject({ text: "", engine: "on-device-failed" });
});

const RECORDINGS = "/usr/share/pocketsphinx/test/data";
describe.skipIf(!existsSync(RECORDINGS))("recorded speech", () => {
  const BOOK = "librivox/sense_and_sensibility_01_austen_64kb";
  const FILES = ["goforward.raw", "numbers.raw", "something.raw", "cards/001.wav", "cards/004.wav"];
  const ROOMS = [
    { gain: 1, noise: 30 },
    { gain: 1, noise: 300 },
    { gain: 0.3, noise: 80 },
  ];

  test.each(
    [...FILES, `${BOOK}-0870.wav`, `${BOOK}-0930.wav`].flatMap((file) =>
      ROOMS.map((it) => ({ ...it, file })),
    ),
  )(
    "uploads all speech of $file at gain $gain in noise of $noise",
    async ({ file, gain, noise }) => {
      // Skips the usual 44-byte WAV header, which would otherwise be read as sound. The raw files
      // have none.
      const recorded = readFileSync(`${RECORDINGS}/${file}`).subarray(
        file.endsWith(".wav") ? 44 : 0,
      );
      // The silence on both sides exceeds the 700 ms hangover, so there is room for the last
      // phrase to close before the release.
      const clean = samplesOf(Buffer.concat([steady(0, 1500), recorded, steady(0, 1500)]));
      const hiss = whiteNoise(noise);
      // The gain applies to the speech alone and the noise is added after it. Clamping keeps the
      // sum within 16 bits, where an overflow would wrap into a loud click.
      const held = pcm(clean.length, (i) =>
        Math.max(-32_768, Math.min(32_767, (clean[i] ?? 0) * gain + hiss())),
      );
      const { stt, uploads } = hold({}, answerAll);
      feedFrames(stt, held);
      await stt.finish();

      // Finds each upload by its bytes in the hold. Halving turns byte offsets into sample
      // indexes, which match those of `clean`.
      const sent = uploads.map((upload) => ({
        from: held.indexOf(upload.pcm) / 2,
        length: upload.pcm.length / 2,
      }));
      // A tenth of the highest sample: with a peak of 10,000, samples above 1000 count as speech.
      // It is measured without noise, so hiss is not mistaken for lost words.
      const speechLevel = clean.reduce((peak, sample) => Math.max(peak, sample), 0) / 10;
      const firstLost = clean.findIndex(
        (sample, i) =>
          sample > speechLevel && !sent.some(({ from, length }) => i >= from && i < from + length),
      );
      expect(firstLost).toBe(-1);
    },
  );
});

test.each(["Thank you.", "Thanks.", "Bye!", "Good night."])(
  "hears a lone “%s” that somebody said to Moxel",
  async (said) => {
    const { lanes } = createTestTranscriber((upload) => upload.answer(said));
    const stt = openTalkStt({
      engine: "hosted-batch",
      turnId: "turn",
      batchAllowed: true,
      lanes,
      clock: createTestClock(),
    });
    // The 200 ms after the tone are too short to close a phrase, so the upload is made at the
    // release.
    feedFrames(stt, steady(50, 300), tone(150, 700), steady(50, 200));
    expect((await stt.finish()).text).toBe(said);
  },
);
