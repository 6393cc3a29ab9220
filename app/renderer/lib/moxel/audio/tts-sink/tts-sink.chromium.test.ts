import { beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import type { TtsEnvelope } from "#bridge/types/speech.ts";
import { createFace } from "#page/lib/words/platform-face.ts";
import { createTtsSink, type TtsSink } from "./index.ts";
import { COLD_AFTER_MS } from "./lead-in.ts";

type Listener = (payload: unknown) => void;
const listeners = new Map<string, Listener>();
const push = (name: string, payload: unknown) => listeners.get(`moxel:tts:${name}`)?.(payload);

/** Every report to the main process and the user, in order. */
let told: string[];
let voice: TtsEnvelope[];
let isLifeOn: boolean;
let sink: TtsSink;
window.addEventListener("moxel-tts-notice", ({ detail }) => told.push(detail.message));
beforeEach(() => {
  [told, voice, isLifeOn] = [[], [], true];
  document.getElementById("tts-pill")?.remove();
  sink = createTtsSink({
    doc: document,
    ov: { on: (channel, listener) => void listeners.set(channel, listener as Listener) },
    moxel: {
      ttsPlayback: (state, gen) => void told.push(`${state} ${gen}`),
      ttsStop: async () => (told.push("stop"), { ok: true }),
      ttsEnvelope: (message) => void voice.push(message as TtsEnvelope),
    },
    say: createFace("windows").say,
    readLifeOn: async () => isLifeOn,
  });
  return () => sink.stop();
});

/** A soft tone of `ms` milliseconds, as an 8 kHz, 8-bit WAV. */
function tone(ms: number): Uint8Array {
  const samples = 8 * ms;
  const head = new DataView(new ArrayBuffer(44 + samples));
  const text = (at: number, words: string) =>
    new Uint8Array(head.buffer).set(new TextEncoder().encode(words), at);
  text(0, "RIFF");
  head.setUint32(4, 36 + samples, true);
  text(8, "WAVEfmt ");
  head.setUint32(16, 16, true);
  head.setUint32(20, 0x10001, true);
  head.setUint32(24, 8000, true);
  head.setUint32(28, 8000, true);
  head.setUint32(32, 0x80001, true);
  text(36, "data");
  head.setUint32(40, samples, true);
  for (let at = 0; at < samples; at++) head.setUint8(44 + at, 128 + 20 * Math.sin(at / 3));
  return new Uint8Array(head.buffer);
}
/** The same tone as 16-bit samples. */
function pcmTone(ms: number): Uint8Array {
  const samples = Int16Array.from({ length: 8 * ms }, (_, at) => 20 * 256 * Math.sin(at / 3));
  return new Uint8Array(samples.buffer);
}

const WAV = "audio/wav";
const PCM = "audio/pcm;encoding=pcm_s16le;rate=8000";
function line(gen: number, ms: number, mime = WAV, rate = 1): void {
  push("playing", { gen, mime, rate });
  const sound = mime === WAV ? tone(ms) : pcmTone(ms);
  push("audio-chunk", { seq: 1, mp3: sound.slice(0, 100) });
  push("audio-chunk", { seq: 2, mp3: "not bytes" });
  push("audio-chunk", { seq: 3, mp3: { data: [...sound.subarray(100, 200)] } });
  push("audio-chunk", { seq: 4, mp3: sound.slice(200).buffer });
  push("done", { ok: true });
}
const hears = (what: string) => expect.poll(() => told).toContain(what);
const isShown = () => document.getElementById("tts-pill")?.hidden === false;

/** Without clocks, and with a run of equal messages counted once. */
const kinds = () =>
  voice
    .flatMap(({ kind, gen }) => (kind === "clock" ? [] : `${kind} ${gen}`))
    .filter((it, i, all) => it !== all[i - 1]);

describe.each([WAV, PCM])("%s", (mime) => {
  test("reports when a line starts and ends", async () => {
    line(1, 200, mime);
    expect([told, isShown()]).toEqual([[], true]);
    await hears("ended 1");
    expect([told, isShown()]).toEqual([["playing 1", "ended 1"], false]);
  });

  test("a new line ends the one before it at once", async () => {
    line(1, 60_000, mime);
    await hears("playing 1");
    line(2, 200, mime);
    expect(told.slice(0, 2)).toEqual(["playing 1", "ended 1"]);
    expect(isShown()).toBe(true);
    await hears("ended 2");
    expect(told).toEqual(["playing 1", "ended 1", "playing 2", "ended 2"]);
    expect(kinds().findLast((it) => it.endsWith(" 1"))).toBe("end 1");
  });

  test("sends the line's loudness, and Stop halts playback, synthesis and the face", async () => {
    line(1, 60_000, mime, 2);
    await hears("playing 1");
    await expect.poll(kinds).toEqual(["start 1", "env 1"]);
    document.querySelector<HTMLButtonElement>(".tts-stop")?.click();
    expect([told.slice(1), isShown(), kinds()[2]]).toEqual([["stop", "ended 1"], false, "end 1"]);
    const levels = voice.findLast((message) => message.kind === "env");
    expect([levels?.hopMs, levels?.env[500]]).toEqual([5, 81]); // the tone is -19 dBFS
  });

  test("a line stopped during its lead-in never starts, even if more audio arrives", async () => {
    line(1, 200, mime);
    sink.stop();
    push("audio-chunk", { seq: 5, mp3: tone(200) });
    push("done", { ok: true });
    line(2, 200, mime);
    await hears("ended 2");
    expect(told).toEqual(["stop", "ended 1", "playing 2", "ended 2"]);
  });

  test("turning life off silences the voice messages from the next line on", async () => {
    isLifeOn = false;
    line(1, 100, mime);
    await hears("ended 1");
    line(2, 100, mime);
    await hears("ended 2");
    expect(new Set(voice.map(({ gen }) => gen))).toEqual(new Set([1]));
  });
});

test("the play key, or an earbud that is taken out, counts as Stop", async () => {
  const play = vi.spyOn(HTMLMediaElement.prototype, "play");
  onTestFinished(() => play.mockRestore());
  line(1, 60_000);
  await hears("playing 1");
  const audio: unknown = play.mock.contexts.at(-1);
  if (audio instanceof HTMLMediaElement) audio.pause(); // as the browser does then
  await hears("ended 1");
  expect(told).toEqual(["playing 1", "stop", "ended 1"]);
});

test("audio that cannot be played ends without having started", async () => {
  push("playing", { gen: 1 });
  push("audio-chunk", { seq: 1, mp3: Uint8Array.of(1, 2, 3) });
  push("done", { ok: true });
  await hears("ended 1");
  expect([told, isShown()]).toEqual([["ended 1"], false]);
});

test("a streamed line sounds before its end, and a broken stream ends it", async () => {
  push("playing", { gen: 1, mime: PCM });
  push("audio-chunk", { seq: 1, mp3: pcmTone(200) });
  await hears("playing 1");
  push("done", { ok: false, reason: "stream-read-failed" });
  expect(told).toEqual(["playing 1", "ended 1", "Speak replies: the audio stream failed."]);
});

test("the output is closed a while after a streamed line, and the next line is heard", async () => {
  const close = vi.spyOn(AudioContext.prototype, "close");
  push("playing", { gen: 1, mime: PCM });
  push("audio-chunk", { seq: 1, mp3: pcmTone(200) });
  await hears("playing 1");
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  sink.stop();
  vi.advanceTimersByTime(COLD_AFTER_MS);
  vi.useRealTimers();
  expect(close).toHaveBeenCalled();
  push("playing", { gen: 2, mime: PCM });
  push("audio-chunk", { seq: 1, mp3: pcmTone(200) });
  await hears("playing 2");
});

test.each([
  { ends: { ok: true, reason: "meeting-live" }, says: /while notes are on/ },
  { ends: { ok: false, reason: "speak-failed" }, says: /produced no audio/ },
  { ends: { ok: false, reason: "muted-output" }, says: /your PC’s sound is muted/ },
  { ends: { ok: true, reason: "tts-off" }, says: null },
])("explains an unspoken line only when useful: $ends.reason", async ({ ends, says }) => {
  push("playing", { gen: 3, mime: "audio/wav" });
  push("audio-chunk", { seq: 1, mp3: tone(100) });
  push("done", ends);
  expect(told.join("")).toMatch(says ?? /^$/);
  expect(isShown()).toBe(false);
});
