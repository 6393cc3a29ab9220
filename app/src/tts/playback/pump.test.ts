import { describe, expect, test, vi } from "vitest";
import { audio, createTestSpeech } from "#dev/test-kit/speech-output.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import type { TtsHandle } from "../index.ts";
import type { PumpDeps } from "./pump.ts";
import type { LineCache } from "./rendered-audio.ts";
import { VOICE_STALL_MS } from "./voice-stream.ts";

/**
 * Returns a function, so the rejection comes into being when the pump calls `speak`. A promise
 * rejected while the table is built would have no handler yet.
 */
const refused = (status: number, code: string) => () =>
  Promise.reject(new GatewayError(status, code));

// The call resolves once the page has the audio, but the line stays current until "ended". That is
// why the band turns to speaking after the result is in, and why the last `stopTts` finds nothing
// to stop.
test("sends a line to the page, and reports speaking only while audio plays", async () => {
  const { pump, hearing, plays } = createTestSpeech();
  expect(await pump.playTtsForText("Press Share.")).toEqual({ ok: true });
  expect(hearing()).toEqual(["playing 1", "start 1", "audio-chunk", "done"]);
  // Asked before the page reports the end. Afterwards generation 1 is no longer current, and the
  // promise would resolve without having waited.
  const over = pump.awaitPlaybackEnd(1);
  plays("playing", 1);
  plays("ended", 1);
  await over;
  expect(hearing()).toEqual(["band speaking", "start 1", "band idle", "end 1"]);
  expect(pump.stopTts()).toBe(false);
  expect(hearing()).toEqual([]);
});

test("a newer line stops the previous one, whose late end is ignored", async () => {
  const { clock, service, pump, hearing, plays } = createTestSpeech();
  const cancel = vi.fn();
  service.speak = async () => new ReadableStream({ cancel });
  const first = pump.playTtsForText("One.");
  // Lets the first line get as far as its open stream. Otherwise there would be nothing to cancel
  // when the second line takes over.
  await clock.advance(0);
  service.speak = async () => audio(2);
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
  // Generation 2 is current, so the end of generation 1 must not finish it: no "band idle" and no
  // "end 2" may follow.
  plays("playing", 2);
  plays("ended", 1);
  expect(hearing()).toEqual(["band speaking", "start 2"]);
});

test("Stop halts a line that is fully buffered in the page", async () => {
  const { pump, page, hearing } = createTestSpeech();
  await pump.playTtsForText("One.");
  // Empties the record, so that the comparison below sees just what the stop sent.
  hearing();
  expect(await page.ask("moxel:tts:stop")).toEqual({ ok: true, stopped: true });
  // `stopTts` tells the page first and then finishes the line, hence "done stopped" before "end
  // 1". The second stop finds no current line and reports false.
  expect([hearing(), pump.state.stoppedGen]).toEqual([["done stopped", "end 1"], 1]);
  expect(await page.ask("moxel:tts:stop")).toEqual({ ok: true, stopped: false });
});

test("a line waits for a page that is still loading, or goes to the system voice", async () => {
  // Replaced once the pump asks for the page, so `loaded()` has an effect only after the line has
  // been started.
  let loaded = () => {};
  const { clock, pump, hearing } = createTestSpeech({
    pageLoaded: () => new Promise((done) => (loaded = done)),
  });
  const late = pump.playTtsForText("One.");
  // One millisecond short of the limit, the line is neither sent nor given up.
  await clock.advance(VOICE_STALL_MS - 1);
  expect(hearing()).toEqual([]);
  loaded();
  expect(await late).toEqual({ ok: true });
  expect(hearing()).toEqual(["playing 1", "start 1", "audio-chunk", "done"]);

  const never = createTestSpeech({ pageLoaded: () => new Promise(() => {}) });
  const spoken = never.pump.playTtsForText("One.");
  await never.clock.advance(VOICE_STALL_MS);
  expect(await spoken).toEqual({ ok: true, provider: "native" });
});

// `ok` is false just for reasons in the pump's failure set. Muted speakers are in it, while an
// empty text, a call and a held key are not. With the talk keys held, the line is turned away
// before it gets a generation.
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
  const { pump } = createTestSpeech(deps);
  expect(await pump.playTtsForText(text)).toEqual(ends);
});

const FAILED = { ok: false, reason: "speak-failed" };

// The caller gets the same `FAILED` for a limit, a region hold and a rejected request, so `told`
// is what tells them apart: "done" goes to the page, "refusal" and "failure" to the user. The
// closing "end 1" is added by the test, because each of these endings passes through `finish`.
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
    // The page had already begun this line, so `conclude` clears it before the failure is told.
    // That gives two "done" messages, first "superseded" and then "speak-failed".
    speak: async () => audio(),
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
  const { pump, hearing } = createTestSpeech({ speak: one.speak, ...one.deps });
  expect(await pump.playTtsForText("One.")).toEqual(one.result);
  expect([hearing(), pump.isSpeaking()]).toEqual([[...one.told, "end 1"], false]);
});

describe("a stream that does not finish", () => {
  // No "playing" event is sent, so the chunk in the page counts as unheard and the line may be
  // spoken again from its start. The page has to drop it first, or both voices could sound
  // together.
  test.each([
    { how: "breaks", breaks: true },
    { how: "stalls", breaks: false },
  ])("and $how is removed from the page before the system voice speaks", async ({ breaks }) => {
    const { clock, pump, hearing, streamSlowly } = createTestSpeech();
    const stream = streamSlowly();
    const spoken = pump.playTtsForText("One.");
    await clock.advance(0);
    if (breaks) stream.error(new Error("cut"));
    else await clock.advance(VOICE_STALL_MS);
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
    const { clock, told, pump, plays, streamSlowly } = createTestSpeech();
    const stream = streamSlowly();
    const spoken = pump.playTtsForText("One.");
    await clock.advance(0);
    // Marks the line as heard. Without this event the same break would hand the whole line to the
    // system voice, as in the tests above.
    plays("playing", 1);
    stream.error(new Error("cut"));
    expect(await spoken).toEqual({ ok: false, reason: "stream-read-failed" });
    expect(told).not.toContain("native One.");
    expect(told).toContain("band idle");
  });

  test("is not read by the system voice after a stop that looks like a broken connection", async () => {
    // Rejects with a plain error on abort, just like a lost connection. The aborted signal alone
    // shows that it was a stop. The result then skips `conclude`, so the page gets one "done",
    // from `stopTts`.
    const speak: TtsHandle["speak"] = ({ signal }) =>
      new Promise((_, reject) => signal?.addEventListener("abort", () => reject(new Error("cut"))));
    const { clock, pump, hearing } = createTestSpeech({ speak });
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
    // Echoes the tag as the detected language, so the row alone decides which voice reads the same
    // English text.
    const { told, pump } = createTestSpeech({ languageOf: async (_text, tag) => String(tag) });
    await pump.playTtsForText("Hello!", null, { language: line.language, feature: "greeting-tts" });
    expect(told).toContain(line.said);
  },
);

test("copies only a whole answer when the speakers are muted", async () => {
  const { told, pump } = createTestSpeech({ isMuted: async () => true });
  await pump.playTtsForText("A line.");
  // The copied text keeps its asterisks: it is the line as written, with secrets hidden, and not
  // the form prepared for speech.
  await pump.playTtsForText("The **answer**.", null, { copyWhenMuted: true });
  expect(told.filter((it) => it.startsWith("muted"))).toEqual([
    "muted null",
    "muted The **answer**.",
  ]);
});

test("plays prefetched and cached audio without a request, and caches only fixed lines", async () => {
  const stored = new Map<string, { mime: string; bytes: Uint8Array }>();
  const storeLine = vi.fn((_voice, text, sound, _rev) => void stored.set(text, sound));
  const speak = vi.fn<TtsHandle["speak"]>(
    async ({ onMeta }) => (onMeta?.({ voiceRev: "r1" }), audio(7)),
  );
  const cachedLine: LineCache["cachedLine"] = (_voice, text) => stored.get(text) ?? null;
  const { pump } = createTestSpeech({ speak, cache: { storeLine, cachedLine } });
  // The first "On it." is requested and stored, the second comes from the cache, and "A reply." is
  // requested but not stored. With the prefetched line, which needs no request, that makes two
  // calls for four lines.
  for (const text of ["On it.", "On it.", "A reply."]) await pump.playTtsForText(text);
  const promise = Promise.resolve({ mime: "audio/wav", bytes: Uint8Array.of(1) });
  expect(await pump.playTtsForText("Rendered ahead.", { promise })).toEqual({ ok: true });
  expect(speak).toHaveBeenCalledTimes(2);
  expect(storeLine.mock.calls.map(([, text, , rev]) => [text, rev])).toEqual([["On it.", "r1"]]);
});

// The line was heard in part, yet a lost page still makes it unheard. `stoppedGen` stays at -1
// because nobody stopped it, and the pending call returns the failure noted for generation 1
// instead of "stopped".
test("a line whose page crashes in the middle counts as unheard, so that its words are shown", async () => {
  const { clock, door, pump, plays, streamSlowly } = createTestSpeech();
  streamSlowly();
  const cutOff = pump.playTtsForText("Forty-two, and here is why.");
  await clock.advance(0);
  plays("playing", 1);
  door.pageGone();
  expect(await cutOff).toEqual({ ok: false, reason: "speak-failed" });
  expect(pump.state).toMatchObject({ stoppedGen: -1, unheardGen: 1 });
});

test.each([
  { language: "de", text: "In Berlin sind es 20 °C." },
  { language: "fr", text: "3 × 4 + 5 = 17, c’est juste." },
  { language: "es", text: "El área es π × r²." },
  { language: "it", text: "Aggiungi ½ litro di latte." },
])("“$text” is said without English words", async ({ language, text }) => {
  const speak = vi.fn<TtsHandle["speak"]>(async () => audio(1));
  const { pump } = createTestSpeech({ speak, languageOf: async () => language });
  await pump.playTtsForText(text, null, { language });
  // Checks the text handed to the voice, after symbols such as "°C" or "½" were prepared for
  // speech in the line's language.
  expect(speak.mock.lastCall?.[0].text).not.toMatch(
    /degrees|times|plus|equals|squared|\bpi\b|one half/,
  );
});
