import { beforeEach, expect, test } from "vitest";
import { createTestClock, type TestClock } from "#dev/test-kit/clock.ts";
import { createTestChannels, type TestChannels } from "#dev/test-kit/channels.ts";
import { registerTtsPlaybackIpc } from "../ipc/playback.ts";
import type { TtsHandle } from "../index.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { createNarration, type Narration, NARRATE_END_GRACE_MS } from "./narration.ts";
import { createPump, type Pump, type PumpDeps } from "./pump.ts";
import { type Band, createSpeechRelay } from "./relay.ts";

let clock: TestClock;
/** Every message to the playback page, the overlays and the band, in order. */
let told: string[];
let page: TestChannels;
let pump: Pump;
let narration: Narration;
let speak: TtsHandle["speak"];
const win = { isDestroyed: () => false } as ShellWindow;

const voice = (...chunks: number[]) =>
  new Response(Uint8Array.from(chunks)).body as ReadableStream<Uint8Array>;

function start(more: Partial<PumpDeps> = {}): void {
  const band: Band = { isVoice: false, set: (phase) => told.push(`band ${phase}`) };
  const overlaySpeech = createSpeechRelay({
    band,
    liveGen: () => pump.state.gen,
    lesson: () => narration.lesson,
    tellOverlays: (channel, { gen }) =>
      told.push(`${channel.replace("overlay:speech-", "")} ${gen}`),
  });
  pump = createPump({
    clock,
    overlaySpeech,
    send(channel, payload?: unknown) {
      const { gen, reason = "" } = (payload ?? {}) as { gen?: number; reason?: string };
      told.push(`${channel.replace("moxel:tts:", "")} ${gen ?? reason}`.trim());
    },
    report: () => {},
    settings: () => ({ tts: { provider: "managed" } }),
    voiceFor: () => ({ name: "managed", mime: "audio/mpeg", speak: (line) => speak(line) }),
    gateway: () => null,
    languageOf: () => "en",
    refusals: { take: () => "Wait a little." },
    tellRefusal: (sentence) => told.push(sentence),
    ...more,
  });
  narration = createNarration({
    clock,
    pump,
    band,
    ended: (gen) => overlaySpeech("overlay:speech-end", gen),
    caption: (_win, text) => told.push(`caption ${text}`),
    done: (_win, id) => told.push(`said ${String(id)}`),
  });
  page = createTestChannels();
  registerTtsPlaybackIpc({
    ...pump,
    channels: page.registry,
    fromTrustedFrame: page.fromTrustedFrame,
    _voiceReport: () => {},
    _overlaySpeech: overlaySpeech,
    _ttsEndWaiters: pump.state.endWaiters,
    _answerTurnFor: () => null,
    getTtsGen: () => pump.state.gen,
    getTtsInSink: () => pump.state.inSink,
    setTtsInSink: (gen) => (pump.state.inSink = gen),
  });
}
const plays = (state: string, gen: number) => page.tell("moxel:tts:playback", { state, gen });
const hearing = () => told.splice(0);

beforeEach(() => {
  clock = createTestClock();
  told = [];
  speak = async () => voice(1);
  start();
});

test("sends a line to the page, and reports speaking only while audio plays", async () => {
  expect(await pump._playTtsForText("Press Share.")).toEqual({ ok: true });
  expect(hearing()).toEqual(["playing 1", "start 1", "audio-chunk", "done"]);
  const over = pump._awaitPlaybackEnd(1, 5000);
  plays("playing", 1);
  plays("ended", 1);
  await over;
  expect(hearing()).toEqual(["band speaking", "start 1", "band idle", "end 1"]);
  expect(pump._stopTts()).toBe(false);
  expect(hearing()).toEqual([]);
});

test("a newer line stops the previous one, whose late end is ignored", async () => {
  let stream: ReadableStreamDefaultController<Uint8Array> | undefined;
  speak = async () => new ReadableStream({ start: (it) => void (stream = it) });
  const first = pump._playTtsForText("One.");
  await clock.advance(0);
  speak = async () => voice(2);
  await pump._playTtsForText("Two.");
  stream?.enqueue(Uint8Array.of(1));
  expect(await first).toEqual({ ok: true, reason: "stopped" });
  expect(hearing()).toEqual([
    "playing 1",
    "start 1",
    "playing 2",
    "start 2",
    "audio-chunk",
    "done",
  ]);
  plays("playing", 2);
  plays("ended", 1);
  expect(hearing()).toEqual(["band speaking", "start 2"]);
});

test("Stop halts a line that is fully buffered in the page", async () => {
  await pump._playTtsForText("One.");
  hearing();
  expect(await page.ask("moxel:tts:stop")).toEqual({ ok: true, stopped: true });
  expect(hearing()).toEqual(["done stopped", "end 1"]);
  expect(await page.ask("moxel:tts:stop")).toEqual({ ok: true, stopped: false });
});

test.each([
  { what: "only tags", text: "[LANG:en]", deps: {}, ends: { ok: true, reason: "empty-text" } },
  {
    what: "a call under way",
    text: "Hi",
    deps: { inMeeting: () => true },
    ends: { ok: true, reason: "meeting-live" },
  },
  {
    what: "muted speakers",
    text: "Hi",
    deps: { isMuted: async () => true },
    ends: { ok: false, reason: "muted-output" },
  },
  {
    what: "the talk keys held",
    text: "Hi",
    deps: { hold: () => ({ isDown: () => true, held: async () => false }) },
    ends: { ok: true, reason: "stopped" },
  },
])("gives a reason for not speaking: $what", async ({ text, deps, ends }) => {
  start(deps);
  expect(await pump._playTtsForText(text)).toEqual(ends);
});

test("falls back to the system voice on an outage, and reports a limit", async () => {
  start({ speakNative: async (text) => told.push(`native ${text}`) > 0 });
  speak = async () => Promise.reject(new GatewayError(0, "network_error"));
  expect(await pump._playTtsForText("One.")).toEqual({ ok: true, provider: "native" });
  speak = async () => Promise.reject(new GatewayError(429, "limit"));
  expect(await pump._playTtsForText("Two.")).toMatchObject({ ok: true });
  expect(hearing()).toEqual(["native One.", "Wait a little.", "done tts-off"]);
});

test("speaks a lesson's lines in order after the answer, and ends speech once", async () => {
  const line = (id: number, text: string) =>
    narration.speakLine({ id, text, lang: null, win, generation: narration.generation() });
  await pump._playTtsForText("The answer.");
  const first = line(1, "[LANG:en] First.");
  await clock.advance(0);
  expect(hearing().filter((it) => it.startsWith("playing"))).toEqual(["playing 1"]);
  plays("playing", 1);
  plays("ended", 1);
  await clock.advance(0);
  plays("playing", 2);
  plays("ended", 2);
  await first;
  const second = line(2, "Second.");
  await clock.advance(0);
  plays("playing", 3);
  plays("ended", 3);
  await second;
  await clock.advance(NARRATE_END_GRACE_MS);
  const heard = hearing();
  expect(heard.filter((it) => it.startsWith("said"))).toEqual(["said 1", "said 2"]);
  expect(heard.filter((it) => it.startsWith("end"))).toEqual(["end 3"]);
  expect(heard.at(-2)).toBe("band idle");
});

test("captions a line without audio and waits; skips a line from an older turn", async () => {
  start({ isMuted: async () => true });
  const generation = narration.generation() as number;
  const unheard = narration.speakLine({ id: 1, text: "Read me.", lang: null, win, generation });
  await clock.advance(900);
  expect(hearing()).toEqual(["done muted-output", "caption Read me."]);
  await clock.advance(100);
  await unheard;
  narration.supersede();
  await narration.speakLine({ id: 2, text: "Too late.", lang: null, win, generation });
  expect(hearing()).toEqual(["said 1", "said 2"]);
});
