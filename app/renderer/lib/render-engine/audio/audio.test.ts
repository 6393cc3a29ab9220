/*
 * Checks the export's sound in three layers: loudness and peak measurement, mastering with its
 * compressor and limiters, and the plan and mixer that feed them. Generated noise is decoded by
 * ffmpeg into interleaved stereo floats, sent through the code block by block, and compared with
 * ffmpeg's own meter or with numbers worked out by hand. Scripted measurements stand in for real
 * audio where only the choice of settings matters. The helpers at the top carry samples between
 * ffmpeg, the meters and the chains.
 */
import { writeFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { Music, SoundClip } from "../spec/types.ts";
import { ProgramCompressor } from "./compressor.ts";
import {
  type AudioPlan,
  createAudioPlan,
  createMixer,
  dbToGain,
  gainToDB,
  LoudnessMeter,
  masterSettings,
  MasterChain,
  sampleOf,
  TruePeakLimiter,
} from "./index.ts";
import { PeakLimiter } from "./peak-limiter.ts";

const folder = testFolder();

/** Loud and quiet stretches of noise with a pause, and sharp peaks between samples. */
const PROGRAMME =
  "-f lavfi -i anoisesrc=color=pink:seed=7:r=48000:d=4:a=0.4 " +
  "-f lavfi -i aevalsrc=0.7*sin(2*PI*11997*t+0.9)*lt(mod(t\\,1)\\,0.02):s=48000:d=4 " +
  "-filter_complex [0]volume='if(lt(t,1.5),1,if(lt(t,2.5),0,0.15))':eval=frame[a];[a][1]amix=normalize=0,aformat=channel_layouts=stereo";

/**
 * Serves both directions: after the inputs it sets the output format, and before `-i` it describes
 * a headerless input.
 */
const RAW = "-f f32le -ar 48000 -ac 2";

function decode(options: string): Float32Array {
  const bytes = ffmpeg(`${options} ${RAW} pipe:1`);
  // A Buffer can start at an offset that is no multiple of four, which Float32Array refuses, so
  // the bytes are copied out first.
  return new Float32Array(bytes.buffer.slice(bytes.byteOffset, bytes.byteOffset + bytes.length));
}

/** What ffmpeg's own meter says. */
function judge(mix: Float32Array): { lufs: number; peakDB: number } {
  writeFileSync(folder("mix"), new Uint8Array(mix.buffer, mix.byteOffset, mix.byteLength));
  const printed = ffmpeg(
    `${RAW} -i FILE -af ebur128=metadata=1:peak=true,ametadata=print:file=- -f null -`,
    folder("mix"),
  ).toString();
  // The meter prints running values, and only the last one covers the whole mix.
  const last = (key: string) => Number(printed.split(`lavfi.r128.${key}=`).at(-1)?.split("\n")[0]);
  const peaks = [...printed.matchAll(/true_peaks_ch\d=([\d.]+)/g)].map(([, peak]) => Number(peak));
  return { lufs: last("I"), peakDB: gainToDB(Math.max(...peaks)) };
}

/**
 * Cuts between stereo pairs, two samples a frame. The last block may be shorter, and each is a
 * copy, so work in place cannot reach the mix.
 */
function* blocksOf(mix: Float32Array, frames = 4096) {
  for (let at = 0; at < mix.length; at += frames * 2) yield mix.slice(at, at + frames * 2);
}

function run(
  chain: { finish(): Float32Array },
  push: (block: Float32Array) => Float32Array,
  mix: Float32Array,
) {
  // All blocks go in before `finish`, which gives out what the limiter still holds back for its
  // lookahead. Without that tail the result would be too short.
  const out = [...[...blocksOf(mix, 1000)].map(push), chain.finish()];
  return Float32Array.from(out.flatMap((block) => [...block]));
}

function measured(mix: Float32Array): { lufs: number; peakDB: number } {
  const meter = new LoudnessMeter();
  // The ceiling lies near the largest 32-bit float, so nothing is limited and the limiter serves
  // only to read the peak.
  const limiter = new TruePeakLimiter(3.4e38);
  meter.add(mix);
  run(limiter, (block) => limiter.push(block), mix);
  return { lufs: meter.integrated, peakDB: gainToDB(limiter.peakIn) };
}

describe("loudness", () => {
  test("agrees with an outside meter, and so does the true peak", () => {
    const mix = decode(PROGRAMME);
    const [ours, theirs] = [measured(mix), judge(mix)];
    expect(Math.abs(ours.lufs - theirs.lufs)).toBeLessThan(0.1);
    expect(Math.abs(ours.peakDB - theirs.peakDB)).toBeLessThan(0.3);
  });

  // A loudness block is four steps of 4,800 frames. 0.399 s gives 19,152 frames, short of the
  // 19,200 needed, so nothing is measured; 0.4 s fills exactly one block. A silent right channel
  // halves the power, and 10·log10(0.5) is -3.01.
  test.each([
    { seconds: 0.399, right: 1, lufs: -Infinity },
    { seconds: 0.4, right: 1, lufs: 0 },
    { seconds: 2, right: 0, lufs: -3.01 },
    { seconds: 2, right: 1, level: 0, lufs: -Infinity },
  ])("$seconds s of a full tone measures $lufs LUFS", ({ seconds, right, lufs, level = 1 }) => {
    const tone = new Float32Array(Math.round(seconds * 48_000) * 2);
    for (let at = 0; at < tone.length; at += 2) {
      tone[at] = level * Math.sin((2 * Math.PI * 997 * at) / 96_000);
      tone[at + 1] = (tone[at] ?? 0) * right;
    }
    const found = measured(tone).lufs;
    // With a single block the filters' onset weighs in, so a short tone may be off by half a unit,
    // a longer one by 0.005.
    if (Number.isFinite(lufs)) expect(found).toBeCloseTo(lufs, seconds < 1 ? 0 : 2);
    else expect(found).toBe(lufs);
  });
});

describe("mastering", () => {
  test("brings a quiet, lively mix to its target, as an outside meter hears it", async () => {
    const mix = decode(PROGRAMME).map((sample) => sample * 0.3);
    const target = { lufs: -13, truePeakDB: -1.5 };
    let last: Float32Array = mix;
    const report = await masterSettings(target, async (settings) => {
      if (!settings) return measured(mix);
      // Chain, meter and limiter keep state from block to block, so each pass needs a new chain.
      const chain = new MasterChain(settings);
      last = run(chain, (block) => chain.process(block), mix);
      return { lufs: chain.meter.integrated, peakDB: gainToDB(chain.limiter.peakIn) };
    });
    if (!report) throw new Error("not measured");
    expect(report.settings.compressorThresholdDB).not.toBeNull();
    // The makeup gain may be corrected after the last measurement, so the final settings are run
    // once more before they are judged.
    const chain = new MasterChain(report.settings);
    last = run(chain, (block) => chain.process(block), mix);
    expect(last).toHaveLength(mix.length);
    const heard = judge(last);
    expect(Math.abs(heard.lufs - target.lufs)).toBeLessThan(0.5);
    expect(heard.peakDB).toBeLessThan(target.truePeakDB);
  });

  // Plays back one loudness per pass, the first for the unmastered mix, with a fixed peak of -6
  // dB.
  const answers =
    (...lufs: number[]) =>
    async () => ({ lufs: lufs.shift() ?? 0, peakDB: -6 });
  // The ceiling is -1.5 - 1 = -2.5 dB. At -17 LUFS the gain of 3 puts the peak at -3, under it, so
  // one pass is enough. At -30 the gain is 16 and the peak 10, which is 12.5 over, so the
  // threshold becomes max(-17, -11) = -11. A makeup of 1 then lifts -15 to -14.3, a slope of 0.7,
  // and the missing 0.3 adds 0.3 / 0.7.
  test.each([
    {
      name: "a mix within its ceiling takes a gain only",
      lufs: [-17],
      passes: 1,
      settings: { gainDB: 3, compressorThresholdDB: null },
    },
    {
      name: "a gain stops at its limit",
      lufs: [-44],
      passes: 1,
      gainHeld: true,
      settings: { gainDB: 24 },
    },
    {
      name: "a mix that is too loud gets no makeup",
      lufs: [-30, -13],
      passes: 2,
      settings: { makeupDB: 0 },
    },
    {
      name: "the last makeup follows the slope",
      lufs: [-30, -15, -14.3],
      passes: 3,
      settings: {
        gainDB: 16,
        compressorThresholdDB: -11,
        ceilingDB: -2.5,
        makeupDB: 1 + 0.3 / 0.7,
      },
    },
  ])("$name", async ({ lufs, passes, settings, gainHeld = false }) => {
    const report = await masterSettings({ lufs: -14, truePeakDB: -1.5 }, answers(...lufs));
    expect(report).toMatchObject({ passes, gainHeld });
    for (const [key, value] of Object.entries(settings)) {
      const chosen = report?.settings[key as keyof typeof settings];
      if (value === null) expect(chosen).toBeNull();
      else expect(chosen).toBeCloseTo(value);
    }
  });

  test("silence has nothing to master", async () => {
    const silent = async () => ({ lufs: -Infinity, peakDB: -Infinity });
    expect(await masterSettings({ lufs: -14, truePeakDB: -1 }, silent)).toBeNull();
  });

  // The knee reaches 3 dB to each side of the threshold: -4 lies below it, 3 is its upper end, and
  // from there half the excess is taken off.
  test.each([
    { over: -4, db: 0 },
    { over: 3, db: -1.5 },
    { over: 10, db: -5 },
  ])("the compressor takes $db dB off a peak $over dB over its threshold", ({ over, db }) => {
    const compressor = new ProgramCompressor(-20);
    // One second of a constant level is 40 attack times, enough for the gain to settle.
    compressor.process(new Float32Array(96_000).fill(dbToGain(over - 20)));
    expect(compressor.gainDB).toBeCloseTo(db, 1);
  });

  test("a limiter gives out what it never had to limit, whatever the blocks", () => {
    // 4,999 frames do not divide by the block of 1,000, so the last block is a short one.
    const mix = decode(PROGRAMME).slice(0, 9998);
    const limiter = new TruePeakLimiter(10);
    expect(run(limiter, (block) => limiter.push(block), mix)).toEqual(mix);
    expect(limiter.frames).toBe(mix.length / 2);
  });
});

test("a lone peak is met in a straight line", () => {
  const buffer = new Float32Array(1200).fill(0.1);
  // Sample 1000 is the left side of frame 500, and its need is 0.7. With a lookahead of 240 the
  // gain is still 1 at frame 259, and halfway, at 380, it is 0.7 + 0.3 · 120 / 240 = 0.85.
  buffer[1000] = 0.841 / 0.7;
  const limiter = new PeakLimiter();
  limiter.process(buffer, 600, 600);
  // The right channel stays at 0.1 and shares the gain, so dividing by 0.1 reveals it.
  const gains = [259, 380, 500].map((frame) => (buffer[frame * 2 + 1] ?? 0) / 0.1);
  expect(gains.map((gain) => Math.round(gain * 100) / 100)).toEqual([1, 0.85, 0.7]);
  expect(buffer[1000]).toBeCloseTo(0.841);
});

const clip = (start: number, end: number, more: Partial<SoundClip> = {}): SoundClip => ({
  media: "m1",
  seq: { start, end },
  src: { start: 100, end: 100 + end - start },
  gainDB: 0,
  fadeInSamples: 0,
  fadeOutSamples: 0,
  ...more,
});

describe("the sound plan", () => {
  // 48,000 / 25 makes 1,920 samples a frame, the factor used throughout these tests.
  const rate = { num: 25, den: 1 };
  const music: Music = {
    media: "song",
    seq: { start: 0, end: 100 },
    gainDB: 0,
    fadeInFrames: 0,
    fadeOutFrames: 0,
    duck: [],
  };
  const gainDB = (plan: AudioPlan, frame: number) =>
    Math.round(
      gainToDB(plan.gainAt(plan.lanes.at(-1) ?? { pieces: [], isMusic: true }, frame * 1920)) * 10,
    ) / 10;

  test("clips that overlap sound from lanes of their own", () => {
    const plan = createAudioPlan({
      rate,
      duration: 20,
      music: null,
      audio: [clip(5, 15), clip(0, 10), clip(10, 20)],
    });
    // The numbers are indexes into `audio`. By start time, clip 1 comes first, clip 0 overlaps it
    // and needs a second lane, and clip 2 begins just where clip 1 ends, so it can follow in the
    // first.
    expect(plan.lanes.map(({ pieces }) => pieces.map((piece) => piece.clip))).toEqual([
      [1, 2],
      [0],
    ]);
    expect(plan.lanes[1]?.pieces[0]).toMatchObject({ start: 5 * 1920, srcSample: 100 * 1920 });
  });

  test("a clip fades in from silence and out to it", () => {
    const audio = [clip(0, 25, { fadeInSamples: 4800, fadeOutSamples: 4800 })];
    const plan = createAudioPlan({ rate, duration: 25, music: null, audio });
    // 25 frames are 48,000 samples; the one extra shows the gain just past the end.
    const gains = plan.lanes.map((lane) => plan.gains(lane, 0, 48_001))[0] ?? [];
    expect([0, 2400, 4800, 47_999, 48_000].map((at) => gains[at])).toEqual([0, 0.5, 1, 0, 0]);
  });

  test("the deepest of overlapping ducks wins, and a ramp is eased in decibels", () => {
    const duck = [
      { seq: { start: 20, end: 40 }, rampFrames: 10, db: -12 },
      { seq: { start: 30, end: 60 }, rampFrames: 0, db: -6 },
    ];
    const plan = createAudioPlan({ rate, duration: 100, audio: [], music: { ...music, duck } });
    // Frame 15 is halfway down the ramp: -6 in decibels, where a ramp in linear gain would give
    // about -4.1. At 35 both ducks hold and -12 wins; at 60 the second has ended.
    expect([9, 15, 20, 35, 59, 60].map((frame) => gainDB(plan, frame))).toEqual([
      0, -6, -12, -12, -6, 0,
    ]);
  });

  test("frames begin at exact samples", () => {
    const ntsc = { num: 30_000, den: 1001 };
    // A frame lasts 1,601.6 samples, rounded down even below zero. The last case, about ten hours
    // in, shows that no error builds up.
    expect([0, 1, -1, 1_078_920].map((frame) => sampleOf(ntsc, frame))).toEqual([
      0, 1601, -1602, 1_727_998_272,
    ]);
  });

  // Without mastering, the peak limiter holds 0.841. A ceiling of +3 dB lets peaks through above
  // 1, so the mixer has to cut them there.
  test.each([
    { master: null, peak: 0.841 },
    { master: { gainDB: 0, compressorThresholdDB: null, makeupDB: 0, ceilingDB: 3 }, peak: 1 },
  ])("the mix keeps its length, and no sample passes $peak", async ({ master, peak }) => {
    const plan = createAudioPlan({ rate, duration: 30, music, audio: [clip(0, 10), clip(5, 20)] });
    const reads: number[] = [];
    const mixer = createMixer(
      plan,
      async (lane, from, count) => {
        reads.push(lane.isMusic ? 1 : 0);
        return Float32Array.from(
          { length: count * 2 },
          (_, at) => 0.7 * Math.sin((from + (at >> 1)) / 20),
        );
      },
      { master },
    );
    const mix: number[] = [];
    for (let chunk = await mixer.next(); chunk; chunk = await mixer.next()) mix.push(...chunk);
    expect(mix).toHaveLength(30 * 1920 * 2);
    expect(mixer.finished).toBe(true);
    // The first 20,000 frames take in the stretch where music and both clips sound together and
    // the plain sum reaches 2.1.
    expect(Math.max(...mix.map(Math.abs).slice(0, 40_000))).toBeCloseTo(peak, 2);
    expect(mixer.clippedPeak > 1).toBe(peak === 1);
    expect(reads.length).toBeLessThan(3 * 15); // silent lanes are not read
  });
});
