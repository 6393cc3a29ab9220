/*
 * Checks speaker vectors from both sources, the built-in timbre features and an installed neural
 * model, on synthetic 16 kHz sound. The early tests follow the audio through FFT, mel filters,
 * log-mel frames and pitch to the 25-number vector. The later ones use small fakes for the
 * runtime, model and clock, and hold speakerEmbedding to returning null on failure and to letting
 * the event loop run during a long computation.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import { pcm, tone } from "#dev/test-kit/sound.ts";
import { type InferenceModel, NeuralEmbedder, speakerEmbedding } from "./embedding.ts";
import { cosine, fft, logMelFrames, melFilterbank, voiceEmbedding } from "./features.ts";
import { estimateF0, hasVoice } from "./pitch.ts";

/** A rough synthetic voice: a buzz through one resonance. */
function voice(hz: number, formant: number, gain = 1, ms = 600): Buffer {
  const harmonics = Array.from({ length: 20 }, (_, i) => (i + 1) * hz);
  // A harmonic 200 Hz from the resonance gets half weight. With hz 120 and formant 700, the sixth
  // harmonic at 720 Hz weighs 0.99 and the fundamental only 0.11.
  const weights = harmonics.map((one) => 1 / (1 + ((one - formant) / 200) ** 2));
  return pcm(ms * 16, (i) => {
    const sum = harmonics.reduce(
      (all, one, h) => all + (weights[h] ?? 0) * Math.sin((2 * Math.PI * one * i) / 16_000),
      0,
    );
    return Math.round(1000 * gain * sum);
  });
}

test("a tone appears in its own FFT bin", () => {
  // Five cycles fit the 64 samples exactly. A real cosine splits evenly between bin 5 and its
  // mirror 64 - 5 = 59, and since fft does not scale, each holds 64 / 2 = 32.
  const re = Float32Array.from({ length: 64 }, (_, i) => Math.cos((2 * Math.PI * 5 * i) / 64));
  const im = new Float32Array(64);
  fft(re, im);
  const power = Array.from(re, (value, i) => Math.hypot(value, im[i] ?? 0));
  expect(power.flatMap((value, i) => (value > 1e-4 ? [[i, Math.round(value)]] : []))).toEqual([
    [5, 32],
    [59, 32],
  ]);
});

test("no mel band is empty, and filterbanks are cached per lowest frequency", () => {
  const filters = melFilterbank(512, 16_000, 80);
  expect(filters.map((filter) => filter.length)).toEqual(Array(80).fill(257));
  expect(filters.filter((filter) => filter.every((weight) => weight === 0))).toEqual([]);
  // The very same array comes back, so callers share it and must not change it.
  expect(melFilterbank(512, 16_000, 80)).toBe(filters);
  expect(melFilterbank(512, 16_000, 80, 300)).not.toEqual(filters);
});

test("the frames of an utterance are the same at any volume, and silence has none", () => {
  // Levels differ tenfold within each recording and tenfold between the two, so a fixed threshold
  // could keep different frames.
  const quiet = Buffer.concat([voice(120, 700, 0.2), Buffer.alloc(9600), voice(120, 700, 0.02)]);
  const loud = Buffer.concat([voice(120, 700, 2), Buffer.alloc(9600), voice(120, 700, 0.2)]);
  expect(logMelFrames(quiet)).toHaveLength(logMelFrames(loud).length);
  // One second is 16,000 samples, which gives floor((16,000 - 400) / 160) + 1 = 98 frames. Below,
  // 399 samples are one short of a single frame.
  expect(logMelFrames(tone(200, 1000))).toHaveLength(98);
  expect(logMelFrames(Buffer.alloc(32_000))).toEqual([]);
  expect(logMelFrames(tone(200, 1000).subarray(0, 399 * 2))).toEqual([]);
});

test.each([80, 118, 160, 240, 315])("estimates a voice at %i Hz without an octave error", (hz) => {
  // The strongest harmonic lies near 700 Hz, not at the fundamental. Half or double the pitch
  // would be off by 50 or 100 percent, against the 2 allowed.
  expect(Math.abs(estimateF0(voice(hz, 700), 16_000) / hz - 1)).toBeLessThan(0.02);
});

test("noise and silence have no pitch", () => {
  let seed = 7;
  const noise = pcm(8000, () => ((seed = (seed * 48_271) % 2_147_483_647) % 8000) - 4000);
  expect(estimateF0(noise, 16_000)).toBe(0);
  expect([hasVoice(noise, 16_000), hasVoice(voice(120, 300), 16_000)]).toEqual([false, true]);
  expect(estimateF0(Buffer.alloc(16_000), 16_000)).toBe(0);
});

test("two samples of one voice are more similar than two different voices", () => {
  const [ann, annAgain, ben] = [
    voiceEmbedding(voice(210, 900)),
    voiceEmbedding(voice(220, 880, 0.4)),
    voiceEmbedding(voice(110, 500)),
  ];
  expect(ann).toHaveLength(25);
  expect(cosine(ann, ann)).toBeCloseTo(1, 6);
  expect(cosine(ann, annAgain)).toBeGreaterThan(cosine(ann, ben) + 0.05);
  expect(cosine(ann, [1])).toBe(0);
  expect(cosine(ann, null)).toBe(0);
});

test("uses an installed model, with the input shape from its manifest", async () => {
  const modelDir = mkdtempSync(join(tmpdir(), "voices-"));
  onTestFinished(() => rmSync(modelDir, { recursive: true }));
  const asked: { data: Float32Array; dims: readonly number[] }[] = [];
  class Tensor {
    constructor(_type: "float32", data: Float32Array, dims: readonly number[]) {
      asked.push({ data, dims });
    }
  }
  // The wanted output is listed second, so it is found only through the manifest's outputName. The
  // vector [3, 4] has length 5, hence [0.6, 0.8] after scaling.
  const model: InferenceModel = {
    inputNames: ["feats"],
    outputNames: ["other", "embs"],
    run: async (feeds) => (feeds["feats"] ? { embs: { data: [3, 4] } } : {}),
  };
  const loadRuntime = () => ({ Tensor, InferenceSession: { create: async () => model } });
  // The folder is still empty and no download is requested, so create returns null before it gets
  // to the runtime.
  const missing = await NeuralEmbedder.create(
    { modelDir },
    {
      loadRuntime: () => {
        throw new Error("loaded for nothing");
      },
    },
  );
  expect(missing).toBeNull();

  // An empty file is enough, since create only checks that it exists and the fake session ignores
  // its path.
  writeFileSync(join(modelDir, "speaker-embedding.onnx"), "");
  writeFileSync(
    join(modelDir, "speaker-embedding.json"),
    '{"layout": "NCF", "outputName": "embs", "nMels": 40}',
  );
  const embedder = await NeuralEmbedder.create({ modelDir }, { loadRuntime });
  expect(await speakerEmbedding(voice(120, 700), embedder)).toEqual([0.6, 0.8]);
  const [{ data, dims } = { data: new Float32Array(), dims: [] }] = asked;
  // 600 ms are 9600 samples and so 58 frames; NCF puts the 40 bands before them.
  expect(dims).toEqual([1, 40, 58]);
  // Each band's mean has been subtracted.
  expect(data.subarray(0, 58).reduce((sum, value) => sum + value, 0)).toBeCloseTo(0, 3);
  expect(await speakerEmbedding(Buffer.alloc(32_000), embedder)).toBeNull();

  // Broken JSON counts as no manifest: the defaults apply, with the model's first output name.
  writeFileSync(join(modelDir, "speaker-embedding.json"), "{");
  const plain = await NeuralEmbedder.create({ modelDir }, { loadRuntime });
  expect(plain?.options).toMatchObject({ layout: "NFC", nMels: 80, outputName: "other" });
});

test("returns null when the model fails, without falling back to the other vector kind", async () => {
  // speakerEmbedding must await embed inside its try, or this rejection would reach the caller.
  const failing = { embed: () => Promise.reject(new Error("no memory")) };
  expect(await speakerEmbedding(voice(120, 700), failing)).toBeNull();
  expect(await speakerEmbedding(voice(120, 700))).toHaveLength(25);
});

test("keys, cards and speech go on while the main process compares a caller's voice", async () => {
  const tenSeconds = Buffer.alloc(16_000 * 2 * 10);
  for (let i = 0; i < tenSeconds.length / 2; i++) {
    const t = i / 16_000;
    const sample = 4000 * (Math.sin(817 * t) + Math.sin(1634 * t) / 2);
    tenSeconds.writeInt16LE(Math.round(sample), i * 2);
  }
  // Each look at the clock finds a turn of the event loop due, however fast this computer is.
  let now = 0;
  const clock = { monotonic: () => (now += 10) };
  let isDone = false;
  let turns = 0;
  const vector = speakerEmbedding(tenSeconds, null, clock).finally(() => (isDone = true));
  // Ten seconds hold at most 998 frames. Without pauses between them, this loop would see hardly
  // any turns before the vector is ready.
  while (!isDone) {
    await nextTurn();
    turns += 1;
  }
  expect(await vector).toHaveLength(25);
  expect(turns).toBeGreaterThan(100); // a turn for each frame of sound, not for the whole sentence
});
