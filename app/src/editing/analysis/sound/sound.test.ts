import { existsSync, readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import {
  analyseSound,
  decodeSound,
  levelTrack,
  onsetEnvelope,
  onsetStrength,
  readWav16,
} from "./index.ts";
import { findBursts, humLine } from "./measures.ts";

const RATE = 16_000;
const sound = (seconds: number, sample: (t: number) => number) =>
  Int16Array.from({ length: seconds * RATE }, (_, i) => Math.round(32_767 * sample(i / RATE)));
const tone =
  (hz: number, level = 0.5) =>
  (t: number) =>
    level * Math.sin(2 * Math.PI * hz * t);

test("follows onsets and levels on the clock, at any rate", () => {
  const step = sound(1, (t) => (t < 0.5 ? 0 : 0.5));
  const onsets = onsetStrength(step, RATE);
  expect(onsets).toHaveLength(100);
  expect(onsets.findLastIndex((rise) => rise > 0)).toBe(50);
  expect(levelTrack(step, RATE)).toHaveLength(10);
  expect(levelTrack(step, RATE).at(-1)).toBeCloseTo(-6, 1);
  expect(onsetStrength(new Int16Array(22_050), 22_050)).toHaveLength(100);
  expect(new Set(onsetEnvelope(new Int16Array(RATE), RATE))).toEqual(new Set([0]));
});

test.each([
  { name: "a line at 50 Hz", hz: 50, seconds: 5, hum: 50 },
  { name: "a line at 60 Hz", hz: 60, seconds: 5, hum: 60 },
  { name: "another low tone", hz: 40, seconds: 5, hum: undefined },
  { name: "a sound that is too short", hz: 50, seconds: 1, hum: undefined },
])("mains hum: $name", ({ hz, seconds, hum }) => {
  expect(humLine(sound(seconds, tone(hz, 0.1)))?.hz).toBe(hum);
});

test("finds a sudden noise at its start, and no second one right after it", () => {
  const click = (t: number) => [0.5, 0.8, 1.5].some((at) => t >= at && t < at + 0.01);
  expect(findBursts(sound(2, (t) => (click(t) ? tone(3000)(t) : 0)))).toEqual([0.5, 1.5]);
});

const SAMPLES = "/usr/share/pocketsphinx/test/data/librivox";

test.skipIf(!existsSync(SAMPLES))("hears speech in a recording of a reader", () => {
  const [name = ""] = readdirSync(SAMPLES).filter((file) => file.endsWith(".wav"));
  const [mono = new Int16Array()] = readWav16(readFileSync(`${SAMPLES}/${name}`)).channels;
  const { speech_s, dur_s, music_present, wind } = analyseSound({ mono });
  expect(speech_s).toBeGreaterThan(0.7 * dur_s);
  expect([music_present, Math.max(...wind) < 0.5]).toEqual([false, true]);
});

/** The same numbers at each run. */
function noise(seed: number): () => number {
  let state = seed;
  return () => (state = (state * 48_271) % 2_147_483_647) / 1_073_741_823.5 - 1;
}

/** Low noise that comes in gusts. */
function gusts(seed: number): Int16Array {
  const next = noise(seed);
  let low = 0;
  return sound(6, (t) => {
    low += 0.02 * (next() - low);
    return 2 * low * (0.6 + 0.4 * Math.sin(t));
  });
}

test("tells wind, which differs between two microphones, from low sounds that both hear", () => {
  const [left, right] = [gusts(1), gusts(2)];
  const middle = (values: Float64Array) => values.toSorted()[Math.floor(values.length / 2)];
  expect(middle(analyseSound({ mono: left, left, right }).wind)).toBeGreaterThan(0.7);
  const quiet = noise(3);
  const alike = right.map((_, i) => (left[i] ?? 0) + Math.round(quiet()));
  expect(middle(analyseSound({ mono: left, left, right: alike }).wind)).toBeLessThan(0.3);
  expect(middle(analyseSound({ mono: left }).wind)).toBeGreaterThan(0.5);
});

test("hears music in chords, and no speech", () => {
  const chord = (t: number) => {
    const root = [262, 349, 392, 262][Math.floor(t) % 4] ?? 262;
    const fade = 0.3 * Math.exp(-2 * (t % 1));
    return fade * [1, 1.26, 1.5].reduce((sum, step) => sum + tone(root * step, 1)(t) / 3, 0);
  };
  const summary = analyseSound({ mono: sound(10, chord) });
  expect(summary).toMatchObject({ music_present: true, speech_s: 0, hum: null });
});

const folder = testFolder();

test("decodes a clip's sound, and says when it has none", async () => {
  const deps = { platform: mediaFramework, tmpdir: folder() };
  const stereo = "-f lavfi -i sine=440:d=1:r=48000 -f lavfi -i anullsrc=d=1:r=48000:cl=mono";
  const join = "-filter_complex [0][1]join=inputs=2:channel_layout=stereo -c:a pcm_s16le";
  ffmpeg(`${stereo} ${join} FILE`, folder("clip.mov"));
  const decoded = await decodeSound(folder("clip.mov"), deps);
  if (!decoded.ok) throw new Error(decoded.why);
  const { mono, left, right } = decoded;
  expect([mono.length, left?.length]).toEqual([RATE, RATE]);
  const loudest = [left, mono, right].map((one) => Math.max(...(one ?? [])));
  expect(loudest[1]).toBeCloseTo((loudest[0] ?? 0) / 2, -1);
  expect(loudest[2]).toBe(0);

  const unreadable = { ok: false, why: "the sound could not be read" };
  expect(await decodeSound(folder("gone.mov"), deps)).toEqual(unreadable);
  expect(readdirSync(folder())).toEqual(["clip.mov"]);
});
