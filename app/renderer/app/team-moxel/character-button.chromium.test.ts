/*
 * Presses Moxel's button in a real browser and follows the spoken question into the box. An
 * oscillator takes the microphone's place and runs in real time, while timeouts run on a fake
 * clock that the tests move on. The press returns before the recording ends, so its results are
 * polled for. Whether a recording is under way is kept in the button's module, and so outlives a
 * test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { MainSurfaces } from "#page/bridges.ts";
import { downsampleMono } from "#page/lib/capture/downsample.ts";
import { invokeMoxel } from "./character-button.ts";
import { MOXEL_MIC_MS, MOXEL_MIC_TARGET_RATE } from "./one-shot-mic.ts";

const heard = vi.fn<(utterance: { pcm: Float32Array }) => Promise<unknown>>();
const greet = vi.fn<(greeting: unknown) => void>();
const field = () => document.querySelector<HTMLTextAreaElement>("#ask") ?? expect.fail("No field.");
const status = () => document.querySelector("#set-status")?.textContent;
let tracks: MediaStreamTrack[] = [];
/** Lets the capture's time pass, and returns how many recordings were sent. */
async function endOfCapture(): Promise<number> {
  // Callers poll this, because the recording's timeout is set only once the stream is there, and
  // an advance before that does not count towards it.
  await vi.advanceTimersByTimeAsync(MOXEL_MIC_MS);
  return heard.mock.calls.length;
}
let sound: AudioContext;

beforeEach(() => {
  document.body.innerHTML = `<input id="ask"><span id="set-status"></span>
    <div id="notice"><p></p></div>`;
  Object.assign(window, {
    ov: { moxelOverlayGreet: greet, moxelTranscribe: heard },
  } as unknown as MainSurfaces);
  tracks = [];
  greet.mockReset();
  heard.mockReset();
  // The microphone hears a steady tone.
  sound = new AudioContext();
  const tone = new OscillatorNode(sound, { frequency: 200 });
  tone.start();
  // Each call makes a stream of its own, so the number of tracks tells how often the microphone
  // was opened.
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockImplementation(async () => {
    const output = new MediaStreamAudioDestinationNode(sound);
    tone.connect(output);
    const { stream } = output;
    tracks.push(...stream.getTracks());
    return stream;
  });
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
});
afterEach(async () => {
  // Outlasts the 5000 ms recording and the 8380 ms greeting. A recording left waiting would keep
  // isListening true, and the next test's press would record nothing.
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  await sound.close();
});

test.each([
  { name: "fills an empty box", before: "", typed: null, after: "@moxel what is this" },
  {
    name: "follows what was there",
    before: " chart",
    typed: null,
    after: "@moxel chart what is this",
  },
  { name: "keeps the address", before: "@Moxel ", typed: null, after: "@moxel what is this" },
  { name: "starts again after a send", before: "", typed: "", after: "@moxel what is this" },
  {
    name: "leaves newer words alone",
    before: "",
    typed: "@agent book it",
    after: "@agent book it",
  },
])("a spoken question $name", async ({ before, typed, after }) => {
  heard.mockImplementation(async () => {
    if (typed !== null) field().value = typed;
    return { ok: true, transcript: "what is this" };
  });
  field().value = before;
  invokeMoxel();
  expect(field().value).toMatch(/^@moxel /i);
  expect(document.activeElement).toBe(field());
  await expect.poll(endOfCapture).toBe(1);
  await expect.poll(() => field().value).toBe(after);
  if (typed) expect(status()).toBe('Moxel heard: "what is this"');
});

test("the microphone is heard for a few seconds, then closed", async () => {
  heard.mockResolvedValue({ ok: false, reason: "no-audio", hint: "I heard nothing." });
  invokeMoxel();
  invokeMoxel();
  await expect.poll(() => tracks.length).toBe(1);
  const start = sound.currentTime;
  // Sound is collected in real time, so moving the fake clock at once would end the recording with
  // hardly any samples.
  await expect.poll(() => sound.currentTime - start).toBeGreaterThan(1);
  await expect.poll(endOfCapture).toBe(1);
  const pcm = heard.mock.calls[0]?.[0].pcm ?? expect.fail("Nothing was sent.");
  expect(pcm.length).toBeGreaterThan(0.3 * MOXEL_MIC_TARGET_RATE);
  expect(pcm.some((sample) => sample > 0.5)).toBe(true);
  await expect.poll(status).toBe("Moxel mic: I heard nothing.");
  expect(tracks.map(({ readyState }) => readyState)).toEqual(["ended"]);
});

test("Moxel says hello in the window once, however often the button is pressed", async () => {
  invokeMoxel();
  await vi.advanceTimersByTimeAsync(4000);
  invokeMoxel();
  // Now 12300 ms have passed, but the second hello is 8300 ms old and leaves at 8380. The first
  // was taken out by the second press.
  await vi.advanceTimersByTimeAsync(8300);
  const hellos = () => [...document.querySelectorAll(".moxel-hello")].map((it) => it.textContent);
  expect(hellos()).toEqual(["Hi, I'm Moxel.Type @moxel what to look at."]);
  await vi.advanceTimersByTimeAsync(100);
  expect(hellos()).toEqual([]);
  expect(greet).toHaveBeenCalledWith({ message: "Hi, I'm Moxel. Type @moxel what to look at." });
});

// 48000 / 16000 is 3, so the first output is the mean of 0, 1 and 2. At 44100 the step is 2.75625,
// which gives 17414 whole outputs, the first from 0 and 1. At 8000 the length stays as it was.
test.each([
  { rate: 48_000, length: 16_000, first: 1 },
  { rate: 44_100, length: 17_414, first: 0.5 },
  { rate: 8000, length: 48_000, first: 0 },
])("$rate Hz becomes 16 kHz by averaging", ({ rate, length, first }) => {
  const low = downsampleMono(
    Float32Array.from({ length: 48_000 }, (_, i) => i),
    rate,
    16_000,
  );
  expect([low.length, low[0]]).toEqual([length, first]);
});
