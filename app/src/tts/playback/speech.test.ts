import { beforeEach, describe, expect, test, vi } from "vitest";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import { createTestClock, type TestClock } from "#dev/test-kit/clock.ts";
import { createTestChannels, type TestChannels } from "#dev/test-kit/channels.ts";
import { registerTtsPlaybackIpc } from "../ipc/playback.ts";
import type { TtsHandle } from "../index.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { createNarration, type Narration, NARRATE_GAP_MS } from "./narration.ts";
import { createPump, type Pump, type PumpDeps } from "./pump.ts";
import { type Band, createSpeechRelay } from "./relay.ts";
import type { LineCache, Prefetcher } from "./rendered-audio.ts";
import { createSayOrShow } from "./say-or-show.ts";
import { createSinkDoor, type SinkDoor } from "./sink-door.ts";
import { VOICE_STALL_MS } from "./voice-stream.ts";

const NOTHING_RENDERED: LineCache & Prefetcher = {
  cachedLine: () => null,
  storeLine: () => {},
  noteLineRev: () => {},
  prefetchNarrateText: () => null,
  takePrefetch: () => null,
  discardPrefetch: () => {},
  discardTurnPrefetches: () => {},
};

let clock: TestClock;
/** Every message to the playback page, the overlays and the band, in order. */
let told: string[];
let page: TestChannels;
let door: SinkDoor;
let pump: Pump;
let narration: Narration;
let speak: TtsHandle["speak"];
let isThinking: boolean;
const win = { isDestroyed: () => false } as ShellWindow;

const voice = (...chunks: number[]) =>
  new ReadableStream<Uint8Array>({
    start(stream) {
      stream.enqueue(Uint8Array.from(chunks));
      stream.close();
    },
  });

function start(more: Partial<PumpDeps> = {}): void {
  const band: Band = { isVoice: false, set: (phase) => told.push(`band ${phase}`) };
  const overlaySpeech = createSpeechRelay({
    band,
    liveGen: () => pump.state.gen,
    lesson: () => narration.lesson,
    releaseThinking: () => (isThinking = false),
    onSpeech: () => {},
    sendToOverlays: (channel, { gen }) =>
      told.push(`${channel.replace("overlay:speech-", "")} ${gen}`),
  });
  door = createSinkDoor((channel, payload?: unknown) => {
    const { gen, reason = "" } = (payload ?? {}) as { gen?: number; reason?: string };
    told.push(`${channel.replace("moxel:tts:", "")} ${gen ?? reason}`.trim());
  }, clock);
  pump = createPump({
    clock,
    secrets: createTestSecrets(),
    door,
    overlaySpeech,
    express: () => {},
    fellSilent() {
      if (band.isVoice) band.set("thinking");
    },
    report: () => {},
    settings: () => ({ tts: { provider: "managed" } }),
    voiceFor: () => ({ name: "managed", mime: "audio/mpeg", speak: (line) => speak(line) }),
    speakFields: ({ language }, { onRev }) => ({ language, onMeta: onRev }),
    languageOf: async () => "en",
    cache: NOTHING_RENDERED,
    speechHold: { isUserSpeaking: () => false, held: async () => true },
    isSilenced: () => false,
    inMeeting: () => false,
    isMuted: async () => false,
    pageLoaded: async () => {},
    forceNative: false,
    wakeOutput: () => {},
    speakNative: async (text) => told.push(`native ${text}`) > 0,
    tellMuted: (answer) => told.push(`muted ${answer}`),
    tellFailure: (reason) => told.push(`failure ${reason}`),
    refusals: { take: () => "Wait a little." },
    reportRefusal: () => told.push("refusal"),
    ...more,
  });
  narration = createNarration({
    clock,
    secrets: createTestSecrets(),
    pump,
    band,
    prefetcher: NOTHING_RENDERED,
    languageOf: async () => "en",
    isMetered: () => true,
    ended: (gen) => overlaySpeech("overlay:speech-end", gen),
    caption: (_win, text) => told.push(`caption ${text}`),
    done: (_win, id) => told.push(`said ${String(id)}`),
  });
  page = createTestChannels();
  registerTtsPlaybackIpc({
    channels: page.registry,
    fromTrustedFrame: page.fromTrustedFrame,
    voiceReport: () => {},
    sink: door,
  });
}
const plays = (state: string, gen: number) => page.tell("moxel:tts:playback", { state, gen });
const hearing = () => told.splice(0);
const narrate = (id: number, text: string) =>
  narration.speakLine({ id, text, lang: null, win, generation: narration.narrateGen() });
const refused = (status: number, code: string) => () =>
  Promise.reject(new GatewayError(status, code));

/** Makes the next voice stream one chunk and then wait. Returns the stream's controller. */
function streamSlowly(): ReadableStreamDefaultController<Uint8Array> {
  let controller!: ReadableStreamDefaultController<Uint8Array>;
  const sound = new ReadableStream<Uint8Array>({ start: (it) => void (controller = it) });
  controller.enqueue(Uint8Array.of(1));
  speak = async () => sound;
  return controller;
}

beforeEach(() => {
  clock = createTestClock();
  told = [];
  isThinking = true;
  speak = async () => voice(1);
  start();
});

test("sends a line to the page, and reports speaking only while audio plays", async () => {
  expect(await pump.playTtsForText("Press Share.")).toEqual({ ok: true });
  expect(hearing()).toEqual(["playing 1", "start 1", "audio-chunk", "done"]);
  const over = pump.awaitPlaybackEnd(1);
  plays("playing", 1);
  plays("ended", 1);
  await over;
  expect(hearing()).toEqual(["band speaking", "start 1", "band idle", "end 1"]);
  expect(pump.stopTts()).toBe(false);
  expect(hearing()).toEqual([]);
});

test("audible speech ends the turn's thinking state", async () => {
  await pump.playTtsForText("Press Share.");
  expect(isThinking).toBe(true);
  plays("playing", 1);
  plays("ended", 1);
  expect(isThinking).toBe(false);
});

test("a line that the page cannot play is reported, and captioned in a lesson", async () => {
  void narrate(1, "Read me.");
  await clock.advance(0);
  hearing();
  plays("ended", 1);
  await clock.advance(0);
  expect(hearing()).toEqual(["done speak-failed", "failure speak-failed", "caption Read me."]);
});

test.each([
  { by: "the recording of a call", reason: "meeting-live", page: "meeting-live" },
  { by: "switching the voice off", reason: "tts-off", page: "stopped" },
] as const)("$by silences a line, which is then captioned", async ({ reason, page }) => {
  void narrate(1, "Read me.");
  await clock.advance(0);
  plays("playing", 1);
  hearing();
  pump.stopTts(reason);
  await clock.advance(0);
  expect(hearing()).toEqual([`done ${page}`, "caption Read me."]);

  streamSlowly();
  const spoken = pump.playTtsForText("An answer.");
  await clock.advance(0);
  pump.stopTts(reason);
  expect(await spoken).toEqual({ ok: true, reason });
});

test("a newer line stops the previous one, whose late end is ignored", async () => {
  const cancel = vi.fn();
  speak = async () => new ReadableStream({ cancel });
  const first = pump.playTtsForText("One.");
  await clock.advance(0);
  speak = async () => voice(2);
  await pump.playTtsForText("Two.");
  expect(cancel).toHaveBeenCalled();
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
  await pump.playTtsForText("One.");
  hearing();
  expect(await page.ask("moxel:tts:stop")).toEqual({ ok: true, stopped: true });
  expect([hearing(), pump.state.stoppedGen]).toEqual([["done stopped", "end 1"], 1]);
  expect(await page.ask("moxel:tts:stop")).toEqual({ ok: true, stopped: false });
});

test.each<{ what: string; reports: string[]; isHeard: boolean }>([
  { what: "played to its end", reports: ["playing", "ended"], isHeard: true },
  { what: "could not be played", reports: ["ended"], isHeard: false },
  { what: "was never reported", reports: [], isHeard: false },
])("a question that $what counts as heard: $isHeard", async ({ reports, isHeard }) => {
  const say = createSayOrShow({ ttsWillSpeak: () => true, speech: pump, notice: () => {} });
  const told = say("Shall I start?");
  await clock.advance(0);
  for (const state of reports) plays(state, 1);
  await clock.advance(60_000);
  expect(told.heard && (await told.done)).toBe(isHeard);
});

test("a short line that takes long to say is waited for to its end", async () => {
  speak = async () => voice(...new Uint8Array(100_000));
  const say = createSayOrShow({ ttsWillSpeak: () => true, speech: pump, notice: () => {} });
  const told = say("The total is $48,291,377.52.");
  await clock.advance(0);
  plays("playing", 1);
  await clock.advance(13_000);
  plays("ended", 1);
  expect(told.heard && (await told.done)).toBe(true);
});

test("a line waits for a page that is still loading, or goes to the system voice", async () => {
  let loaded = () => {};
  start({ pageLoaded: () => new Promise((done) => (loaded = done)) });
  const late = pump.playTtsForText("One.");
  await clock.advance(VOICE_STALL_MS - 1);
  expect(hearing()).toEqual([]);
  loaded();
  expect(await late).toEqual({ ok: true });
  expect(hearing()).toEqual(["playing 1", "start 1", "audio-chunk", "done"]);

  start({ pageLoaded: () => new Promise(() => {}) });
  const spoken = pump.playTtsForText("One.");
  await clock.advance(VOICE_STALL_MS);
  expect(await spoken).toEqual({ ok: true, provider: "native" });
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
    deps: { speechHold: { isUserSpeaking: () => true, held: async () => false } },
    ends: { ok: true, reason: "stopped" },
  },
])("gives a reason for not speaking: $what", async ({ text, deps, ends }) => {
  start(deps);
  expect(await pump.playTtsForText(text)).toEqual(ends);
});

const FAILED = { ok: false, reason: "speak-failed" };

test.each<{
  name: string;
  speak: TtsHandle["speak"];
  deps?: Partial<PumpDeps>;
  result: object;
  told: string[];
}>([
  {
    name: "an outage goes to the system voice",
    speak: refused(0, "network_error"),
    result: { ok: true, provider: "native" },
    told: ["native One.", "done"],
  },
  {
    name: "a limit shows the gateway's sentence only",
    speak: refused(429, "limit"),
    result: FAILED,
    told: ["done tts-off", "refusal"],
  },
  {
    name: "a region hold is left to the gateway client",
    speak: refused(451, "region_unavailable"),
    result: FAILED,
    told: ["done tts-off"],
  },
  {
    name: "a rejected request is reported",
    speak: refused(400, "invalid_request"),
    result: FAILED,
    told: ["done speak-failed", "failure speak-failed"],
  },
  {
    name: "an outage without a system voice is reported",
    speak: refused(503, "provider_outage"),
    deps: { speakNative: async () => false },
    result: FAILED,
    told: ["done speak-failed", "failure speak-failed"],
  },
  {
    name: "a response without audio is reported",
    speak: async () => voice(),
    result: FAILED,
    told: ["playing 1", "start 1", "done superseded", "done speak-failed", "failure speak-failed"],
  },
  {
    name: "a signed-out voice is silent",
    speak: async () => null,
    result: { ok: true, reason: "tts-off" },
    told: ["done tts-off"],
  },
])("$name", async (one) => {
  start(one.deps);
  speak = one.speak;
  expect(await pump.playTtsForText("One.")).toEqual(one.result);
  expect([hearing(), pump.isSpeaking()]).toEqual([[...one.told, "end 1"], false]);
});

describe("a stream that does not finish", () => {
  test.each([
    {
      how: "breaks",
      end: async (stream: ReadableStreamDefaultController) => stream.error(new Error("cut")),
    },
    { how: "stalls", end: () => clock.advance(VOICE_STALL_MS) },
  ])("and $how is removed from the page before the system voice speaks", async ({ end }) => {
    const stream = streamSlowly();
    const spoken = pump.playTtsForText("One.");
    await clock.advance(0);
    await end(stream);
    expect(await spoken).toEqual({ ok: true, provider: "native" });
    expect(hearing().slice(2)).toEqual([
      "audio-chunk",
      "done superseded",
      "native One.",
      "done",
      "end 1",
    ]);
  });

  test("is not started over once part of it was heard", async () => {
    const stream = streamSlowly();
    const spoken = pump.playTtsForText("One.");
    await clock.advance(0);
    plays("playing", 1);
    stream.error(new Error("cut"));
    expect(await spoken).toEqual({ ok: false, reason: "stream-read-failed" });
    expect(told).not.toContain("native One.");
    expect(told).toContain("band idle");
  });

  test("is not read by the system voice after a stop that looks like a broken connection", async () => {
    speak = ({ signal }) =>
      new Promise((_, reject) => signal?.addEventListener("abort", () => reject(new Error("cut"))));
    const spoken = pump.playTtsForText("One.");
    await clock.advance(0);
    pump.stopTts("superseded");
    expect(await spoken).toEqual({ ok: true, reason: "stopped" });
    expect(hearing()).toEqual(["done superseded", "end 1"]);
  });
});

test.each([
  { language: "de", said: "native Hello!" },
  { language: "en", said: "playing 1" },
])(
  "a greeting in $language isn't read by the gateway's voice if that knows only English",
  async (line) => {
    start({ languageOf: async (_text, tag) => String(tag) });
    await pump.playTtsForText("Hello!", null, { language: line.language, feature: "greeting-tts" });
    expect(told).toContain(line.said);
  },
);

test("copies only a whole answer when the speakers are muted", async () => {
  start({ isMuted: async () => true });
  await pump.playTtsForText("A line.");
  await pump.playTtsForText("The **answer**.", null, { copyWhenMuted: true });
  expect(told.filter((it) => it.startsWith("muted"))).toEqual([
    "muted null",
    "muted The **answer**.",
  ]);
});

test("plays prefetched and cached audio without a request, and caches only fixed lines", async () => {
  const stored = new Map<string, { mime: string; bytes: Uint8Array }>();
  const storeLine = vi.fn((_voice, text, audio, _rev) => void stored.set(text, audio));
  start({ cache: { storeLine, cachedLine: (_voice, text) => stored.get(text) ?? null } });
  speak = vi.fn(async ({ onMeta }) => (onMeta?.({ voiceRev: "r1" }), voice(7)));
  for (const text of ["On it.", "On it.", "A reply."]) await pump.playTtsForText(text);
  const promise = Promise.resolve({ mime: "audio/wav", bytes: Uint8Array.of(1) });
  expect(await pump.playTtsForText("Rendered ahead.", { promise })).toEqual({ ok: true });
  expect(speak).toHaveBeenCalledTimes(2);
  expect(storeLine.mock.calls.map(([, text, , rev]) => [text, rev])).toEqual([["On it.", "r1"]]);
});

test("a line whose page crashes in the middle counts as unheard, so that its words are shown", async () => {
  streamSlowly();
  const cutOff = pump.playTtsForText("Forty-two, and here is why.");
  await clock.advance(0);
  plays("playing", 1);
  door.pageGone();
  expect(await cutOff).toEqual({ ok: false, reason: "speak-failed" });
  expect(pump.state).toMatchObject({ stoppedGen: -1, unheardGen: 1 });
});

describe("the band stops showing speech", () => {
  const band = () => told.findLast((it) => it.startsWith("band"));
  beforeEach(async () => {
    await pump.playTtsForText("One.");
    plays("playing", 1);
  });

  test("when the page never reports the end", async () => {
    await clock.advance(6000);
    expect([band(), pump.isSpeaking()]).toEqual(["band idle", false]);
  });

  test("when the page is gone", () => {
    door.pageGone();
    expect(band()).toBe("band idle");
  });

  test("when the sound ends while a newer line is still being fetched", async () => {
    speak = () => new Promise(() => {});
    void pump.playTtsForText("Two.");
    await clock.advance(0);
    plays("ended", 1);
    expect(band()).toBe("band thinking");
  });

  test("and the old sound is halted, when a newer line cannot be spoken", async () => {
    await pump.playTtsForText("[LANG:en]");
    expect(told).toContain("done superseded");
    expect(band()).toBe("band idle");
  });

  test("when a lesson is superseded between two lines", async () => {
    plays("ended", 1);
    const line = narrate(1, "First.");
    await clock.advance(0);
    plays("playing", 2);
    plays("ended", 2);
    await line;
    speak = () => new Promise(() => {});
    void narrate(2, "Second.");
    await clock.advance(NARRATE_GAP_MS);
    expect(band()).toBe("band thinking");
    narration.supersede();
    expect(band()).toBe("band idle");
  });
});

describe("a second speaker", () => {
  const REPLY = { gen: 1_000_001, mime: "audio/mpeg" };
  const join = () =>
    door.speaker({
      onHeard: (gen) => told.push(`other heard ${gen}`),
      onOver: (_gen, why) => told.push(`other ${why}`),
      onStop: () => told.push("other stop") > 0,
    });

  test("cannot add audio to the pump's line, or end it", async () => {
    const other = join();
    other.playing(REPLY);
    await pump.playTtsForText("One.");
    expect(hearing()).toContain("other taken");
    expect(other.chunk(Uint8Array.of(1))).toBe(false);
    other.done({ ok: true, reason: "superseded" });
    expect(hearing()).toEqual([]);
  });

  test("cuts the pump's line off, and is not ended by a line that has no audio", async () => {
    const other = join();
    streamSlowly();
    const spoken = pump.playTtsForText("One.");
    await clock.advance(0);
    other.playing(REPLY);
    expect(await spoken).toEqual({ ok: true, reason: "stopped" });
    hearing();
    await pump.playTtsForText("");
    plays("playing", REPLY.gen);
    await page.ask("moxel:tts:stop");
    plays("ended", REPLY.gen);
    expect(hearing()).toEqual(["end 2", "other heard 1000001", "other stop", "other ended"]);
  });
});

test("speaks a lesson's lines in order after the answer, and ends speech once", async () => {
  await pump.playTtsForText("The answer.");
  const first = narrate(1, "[LANG:en] First.");
  await clock.advance(0);
  expect(hearing().filter((it) => it.startsWith("playing"))).toEqual(["playing 1"]);
  plays("playing", 1);
  plays("ended", 1);
  await clock.advance(0);
  plays("playing", 2);
  plays("ended", 2);
  await first;
  const second = narrate(2, "Second.");
  await clock.advance(0);
  plays("playing", 3);
  plays("ended", 3);
  await second;
  await clock.advance(NARRATE_GAP_MS);
  const heard = hearing();
  expect(heard.filter((it) => it.startsWith("said"))).toEqual(["said 1", "said 2"]);
  expect(heard.filter((it) => it.startsWith("end"))).toEqual(["end 3"]);
  expect(heard.at(-2)).toBe("band idle");
  expect(heard).not.toContain("band thinking");
});

test("captions a line without audio and waits; skips a line from an older turn", async () => {
  start({ isMuted: async () => true });
  const generation = narration.narrateGen() as number;
  const unheard = narration.speakLine({ id: 1, text: "Read me.", lang: null, win, generation });
  await clock.advance(900);
  expect(hearing()).toEqual(["done muted-output", "muted null", "caption Read me."]);
  await clock.advance(100);
  await unheard;
  narration.supersede();
  await narration.speakLine({ id: 2, text: "Too late.", lang: null, win, generation });
  expect(hearing()).toEqual(["said 1", "said 2"]);
});

test("a Chinese line gets the time that it takes to be spoken", async () => {
  speak = async () => new Blob([new Uint8Array(40_000)]).stream();
  void narrate(1, "直角三角形".repeat(8));
  await vi.waitFor(() => expect(told).toContain("done"));
  plays("playing", 1);
  await clock.advance(9_000);
  expect(hearing()).not.toContain("said 1");
  plays("ended", 1);
  await clock.advance(0);
  expect(hearing()).toContain("said 1");
});

test("a lesson goes on in captions while the user dictates", async () => {
  start({ speechHold: { isUserSpeaking: () => true, held: async () => false } });
  void narrate(1, "Read me.");
  await clock.advance(900);
  expect(hearing()).toEqual(["caption Read me."]);
  await clock.advance(100);
  expect(hearing()).toEqual(["said 1"]);
});

test("an acknowledgement leaves the band to the model's work", async () => {
  void narrate(1, "Let me find it.");
  await clock.advance(0);
  plays("playing", 1);
  expect(told).toContain("start 1");
  expect(told).not.toContain("band speaking");
  expect(isThinking).toBe(true);
});

test("a run's closing line that waits behind an answer survives a new turn", async () => {
  await pump.playTtsForText("The answer.");
  speak = vi.fn(async () => voice(1));
  void narration.sayClosingLine("This step needs you.", "turn-1");
  await clock.advance(0);
  narration.supersede();
  pump.stopTts("superseded");
  await clock.advance(0);
  expect(vi.mocked(speak).mock.lastCall?.[0].text).toBe("This step needs you.");
});

test("a run's closing line survives a new turn, but is not metered as a turn of its own", async () => {
  speak = vi.fn(async () => voice(1));
  void narrate(1, "First.");
  void narrate(2, "Second.");
  void narration.sayClosingLine("Nobody asked.", null);
  void narration.sayClosingLine("This step needs you.", "turn-1");
  await clock.advance(0);
  narration.supersede();
  pump.stopTts("superseded");
  await clock.advance(0);
  expect(vi.mocked(speak).mock.calls.map(([{ text }]) => text)).toEqual([
    "First.",
    "This step needs you.",
  ]);
});
