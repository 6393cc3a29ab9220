import { beforeEach, expect, test, vi } from "vitest";
import { createTtsSink, type TtsSink } from "./index.ts";

type Listener = (payload: unknown) => void;
const listeners = new Map<string, Listener>();
const push = (name: string, payload: unknown) => listeners.get(`moxel:tts:${name}`)?.(payload);

/** Every report to the main process and the user, in order. */
let told: string[];
let sink: TtsSink;
beforeEach(() => {
  told = [];
  document.getElementById("tts-pill")?.remove();
  sink = createTtsSink({
    doc: document,
    ov: { on: (channel, listener) => void listeners.set(channel, listener as Listener) },
    moxel: {
      ttsPlayback: (state, gen) => void told.push(`${state} ${gen}`),
      ttsStop: async () => (told.push("stop"), { ok: true }),
      ttsSpeak: async (text, turnId) => (told.push(`speak ${text} ${turnId}`), { ok: true }),
    },
    notice: (sentence) => told.push(sentence),
  });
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
function line(gen: number, ms: number): void {
  push("playing", { gen, mime: "audio/wav" });
  const sound = tone(ms);
  push("audio-chunk", { seq: 1, mp3: sound.slice(0, 100) });
  push("audio-chunk", { seq: 2, mp3: sound.slice(100) });
  push("done", { ok: true });
}
const hears = (what: string) => vi.waitFor(() => expect(told).toContain(what), 10_000);
const isShown = () => document.getElementById("tts-pill")?.hidden === false;

test("reports when a line starts and ends", async () => {
  line(1, 200);
  expect([told, isShown()]).toEqual([[], true]);
  await hears("ended 1");
  expect([told, isShown()]).toEqual([["playing 1", "ended 1"], false]);
});

test("a new line ends the one before it at once", async () => {
  line(1, 60_000);
  await hears("playing 1");
  line(2, 200);
  expect(told).toEqual(["playing 1", "ended 1"]);
  await hears("ended 2");
  expect(told).toEqual(["playing 1", "ended 1", "playing 2", "ended 2"]);
});

test("Stop halts both playback and synthesis", async () => {
  line(1, 60_000);
  await hears("playing 1");
  document.querySelector<HTMLButtonElement>(".tts-stop")?.click();
  expect([told.slice(1), isShown()]).toEqual([["stop", "ended 1"], false]);
});

test.each([
  { ends: { ok: true, reason: "meeting-live" }, says: /while notes are on/ },
  { ends: { ok: false, reason: "speak-failed" }, says: /produced no audio/ },
  { ends: { ok: true, reason: "tts-off" }, says: null },
])("explains an unspoken line only when useful: $ends.reason", async ({ ends, says }) => {
  push("playing", { gen: 3, mime: "audio/wav" });
  push("audio-chunk", { seq: 1, mp3: tone(100) });
  push("done", ends);
  expect(told.join("")).toMatch(says ?? /^$/);
  expect(isShown()).toBe(false);
});

test("an answer is read aloud on its own turn", async () => {
  await sink.speak("Hello", "t1");
  await sink.speak("Hello");
  expect(told).toEqual(["speak Hello t1", "speak Hello undefined"]);
});
