/*
 * Builds songs of known tempo and key, sends them through an encoder and the media tools, and
 * recovers both facts from the packed bytes. Other cases give the probe prepared answers or
 * replace the converter with a stub, so a refusal can be provoked without a matching song. The
 * last group calls the measures directly on generated samples. Where files are written, the test
 * folder is also the temporary folder, so listing it shows whether a read left something behind.
 */
import { readdirSync, writeFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework, runMediaTool } from "#dev/test-kit/video/media-framework.ts";
import { pcm, whiteNoise } from "#dev/test-kit/sound.ts";
import { toWav } from "#main/audio/pcm.ts";
import type { Runner } from "#main/platform/types.ts";
import { musicFeaturesFromPcm, probeSong, songFeatures, songRefusal } from "./index.ts";

/**
 * Samples handed straight to the measures must have the measures' own rate: one second of silence
 * is expected to last exactly 1.
 */
const RATE = 22_050;
const NOTES = ["C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"];
const MAJOR_SCALE = [0, 2, 4, 5, 7, 9, 11];
const folder = testFolder();

const sine = (hz: number, seconds: number, peak = 1) =>
  Float32Array.from(
    { length: seconds * RATE },
    (_, i) => peak * Math.sin((2 * Math.PI * hz * i) / RATE),
  );

interface Song {
  bpm: number;
  /** The first beat, in seconds. */
  first: number;
  /**
   * The tonic of a major key, spelt as in `NOTES`. An unknown spelling has the index -1 and would
   * play as B.
   */
  key: string;
}

/** A drum on each beat, and the chords I, IV and V, two beats each. */
function playSong({ bpm, first, key }: Song, seconds: number, rate: number): Buffer {
  const noise = whiteNoise(3000);
  const tonic = 60 + NOTES.indexOf(key);
  return pcm(seconds * rate, (i) => {
    // Counts beats from the first one. At 97 bpm and 0.35 s, the sample at 1 s is at beat 1.05, so
    // `since` is 0.03 s.
    const beat = ((i / rate - first) * bpm) / 60;
    if (beat < 0) return 0;
    const since = ((beat % 1) * 60) / bpm;
    // Falls to 14% within 50 ms, so that each beat has one sharp attack.
    const drum = noise() * Math.exp(-40 * since);
    // The three chords hold exactly the seven notes of the major scale: 0, 4, 7, then 5, 9, 0,
    // then 7, 11, 2. `keyOf` depends on that.
    const root = tonic + ([0, 5, 7][Math.floor(beat / 2) % 3] ?? 0);
    const chord = [root, root + 4, root + 7].map((note) =>
      Math.sin((2 * Math.PI * 440 * 2 ** ((note - 69) / 12) * i) / rate),
    );
    return Math.round(drum + 1500 * chord.reduce((sum, tone) => sum + tone, 0));
  });
}

/** Finds the strongest pulse in an onset envelope. */
function pulseOf(onset: ArrayLike<number>): Omit<Song, "key"> {
  let best = { bpm: 0, first: 0, strength: 0 };
  // One octave of tempos keeps half and double the beat out: for 97 they would be 48.5 and 194.
  for (let bpm = 70; bpm < 140; bpm += 0.1) {
    let [re, im] = [0, 0];
    for (let i = 0; i < onset.length; i++) {
      // A hundred frames a second times 60 seconds is 6000. The angle turns once a beat, so at the
      // right tempo the attacks add up in one direction.
      const angle = (2 * Math.PI * bpm * i) / 6000;
      re += (onset[i] ?? 0) * Math.cos(angle);
      im += (onset[i] ?? 0) * Math.sin(angle);
    }
    const strength = Math.hypot(re, im);
    // The direction of the sum tells where in a beat the attacks fall. For 97 bpm and 0.35 s it is
    // -0.434 turns, which becomes 0.566, and times 60 / 97 gives 0.35. The result is less than one
    // beat, so a song's `first` must be too.
    const turns = (Math.atan2(im, re) / (2 * Math.PI) + 1) % 1;
    if (strength > best.strength) best = { bpm, first: (turns * 60) / bpm, strength };
  }
  return best;
}

function keyOf(chroma: Uint8Array): string {
  // Keys a fifth apart share six of their seven notes. D and A major differ only in G and G#, so a
  // single pitch class decides between them.
  const strength = NOTES.map((_, tonic) => {
    const scale = MAJOR_SCALE.map((step) => (tonic + step) % 12);
    return chroma.reduce((sum, value, i) => sum + (scale.includes(i % 12) ? value : 0), 0);
  });
  return NOTES[strength.indexOf(Math.max(...strength))] ?? "";
}

describe("a song file", () => {
  test.each<Song>([
    { bpm: 97, first: 0.35, key: "D" },
    { bpm: 128, first: 0.1, key: "G#" },
  ])("gives back its $bpm beats a minute and its key, $key major", async (song) => {
    const [wav, file] = [folder("song.wav"), folder("song.m4a")];
    writeFileSync(wav, toWav(playSong(song, 20, 44_100), 44_100));
    ffmpeg("-i FILE -b:a 128k", wav, file);
    // Listed once both songs exist, so that the comparison at the end finds only what the read
    // left.
    const before = readdirSync(folder());

    const deps = { platform: mediaFramework, tmpDir: folder() };
    const features = await songFeatures(file, deps);
    expect(features).toMatchObject({
      kind: "music-features",
      print: expect.stringMatching(/^[0-9a-f]{12}$/),
    });
    expect(features.duration_s).toBeCloseTo(20, 0);
    const [onset, chroma, bands] = [features.onset, features.chroma, features.bands].map((text) =>
      Buffer.from(text, "base64"),
    );
    // Ten frames a second, and one more for time 0. Each has 12 pitch classes and 4 bands.
    const frames = Math.floor(features.duration_s * 10) + 1;
    expect([chroma?.length, bands?.length]).toEqual([frames * 12, frames * 4]);
    const pulse = pulseOf(onset ?? []);
    expect(Math.abs(pulse.bpm - song.bpm)).toBeLessThan(0.5);
    expect(Math.abs(pulse.first - song.first)).toBeLessThan(0.02);
    expect(keyOf(chroma ?? Buffer.alloc(0))).toBe(song.key);
    expect(readdirSync(folder())).toEqual(before);
  });

  // JSON drops an undefined `protected`, so that answer can't be read at all. The damaged file
  // also has no tracks, which checks that `playable` is tested first. The upper limit has a second
  // to spare: 721 passes and 721.5 doesn't.
  test.each([
    { is: "protected by its name", name: "Song.M4P", code: "protected" },
    { is: "of another kind", name: "song.flac", code: "not-audio" },
    { is: "protected inside", answer: { protected: true }, code: "protected" },
    { is: "perhaps protected", answer: { protected: undefined }, code: "unreadable" },
    { is: "damaged", answer: { playable: false, audioTracks: 0 }, code: "unreadable" },
    { is: "without sound", answer: { audioTracks: 0 }, code: "no-sound" },
    { is: "of no known length", answer: { duration_s: null }, code: "unreadable" },
    { is: "a mix", answer: { duration_s: 721.5 }, code: "too-long" },
    { is: "a jingle", answer: { duration_s: 4.9 }, code: "too-short" },
    { is: "just short enough", answer: { duration_s: 721 }, code: "accepted" },
  ])("a file that is $is: $code", async ({ name = "song.m4a", answer, code }) => {
    const song = { protected: false, playable: true, duration_s: 200, audioTracks: 1, ...answer };
    const run: Runner = async () => ({ stdout: `${JSON.stringify(song)}\n`, stderr: "" });
    const probed = probeSong(`/music/${name}`, { platform: mediaFramework, run });
    if (code === "accepted") await expect(probed).resolves.toEqual({ duration_s: 721 });
    else await expect(probed).rejects.toMatchObject({ code });
  });

  test.each([
    { name: "a converter that ignores the rate", rate: 44_100, code: "unreadable" },
    { name: "a song that decodes shorter than it says", rate: RATE, code: "too-short" },
    { name: "a stop", stops: true, code: "ABORT_ERR" },
  ])("$name ends the read with $code and leaves no file", async ({ rate = RATE, stops, code }) => {
    // Six seconds are long enough for the probe, so the failure has to come from the conversion.
    const song = folder("song.wav");
    writeFileSync(
      song,
      toWav(
        pcm(6 * RATE, () => 0),
        RATE,
      ),
    );
    const stop = new AbortController();
    const run: Runner = async (program, args) => {
      if (!program.endsWith("afconvert")) return runMediaTool(program, args);
      // Two seconds are written even before a stop, so there is a file to clean up. At 44.1 kHz
      // the wrong rate must be reported, not the short length.
      writeFileSync(
        args.at(-1) ?? "",
        toWav(
          pcm(2 * rate, () => 0),
          rate,
        ),
      );
      if (!stops) return { stdout: "", stderr: "" };
      stop.abort();
      throw Object.assign(new Error("The operation was aborted"), { code: "ABORT_ERR" });
    };
    const deps = { platform: mediaFramework, run, tmpDir: folder(), signal: stop.signal };
    await expect(songFeatures(song, deps)).rejects.toMatchObject({ code });
    expect(readdirSync(folder())).toEqual(["song.wav"]);
  });

  test("a reason of the caller's own keeps its code", () => {
    const refusal = songRefusal("moved-away");
    expect(refusal).toMatchObject({
      code: "moved-away",
      message: songRefusal("unreadable").message,
    });
  });
});

describe("measures", () => {
  test("a sine at full scale reads 0 dB in its band, and its own pitch class", () => {
    const { bands, chroma } = musicFeaturesFromPcm(sine(1000, 2));
    // Frame 10 is at 1 s, in the middle of the tone, so its window is full.
    expect(bands[10 * 4 + 2]).toBeCloseTo(0, 1);
    // 1000 Hz is about note 83.2. Most of it goes to 83, and 83 % 12 is 11, the B. The strongest
    // class is scaled to exactly 1.
    expect([...chroma.subarray(10 * 12, 11 * 12)].indexOf(1)).toBe(NOTES.indexOf("B"));
  });

  test("the same music at half the level has the same onsets, and levels 6 dB lower", () => {
    const noise = whiteNoise(0.1);
    const loud = Float64Array.from({ length: 2 * RATE }, (_, i) => (i % 9000 < 3000 ? noise() : 0));
    const [whole, half] = [loud, loud.map((sample) => sample / 2)].map(musicFeaturesFromPcm);
    // Halving is exact in floating point and the gain doubles to match, so the onsets can be
    // compared without a tolerance.
    expect(half?.onset).toEqual(whole?.onset);
    // Index 4 is the lowest band at 0.1 s, inside the first noise, which lasts 0.136 s.
    expect((whole?.bands[4] ?? 0) - (half?.bands[4] ?? 0)).toBeCloseTo(6.02, 2);
  });

  test("an onset peaks within 7 ms of its click", () => {
    const clicks = [0.5, 1.234, 2.5];
    const sound = new Float32Array(3 * RATE);
    for (const time of clicks) sound[Math.round(time * RATE)] = 0.9;
    const { onset } = musicFeaturesFromPcm(sound);
    for (const time of clicks) {
      const from = Math.round(time * 100) - 20;
      const near = onset.subarray(from, from + 40);
      const peak = from + near.indexOf(Math.max(...near));
      // Onsets lie on a 10 ms grid, so the click at 1.234 s is at best 4 ms off. For the other
      // two, a peak one frame away fails.
      expect(Math.abs(peak / 100 - time)).toBeLessThan(0.007);
    }
  });

  // No samples still make one frame of each kind, at time 0.
  test.each([0, 1])("%i seconds of silence have no onset and no harmony", (seconds) => {
    const measured = musicFeaturesFromPcm(new Float32Array(seconds * RATE));
    const frames = seconds * 10 + 1;
    expect(measured).toEqual({
      duration_s: seconds,
      onset: new Float64Array(seconds * 100 + 1),
      chroma: new Float64Array(frames * 12),
      bands: new Float64Array(frames * 4).fill(-120),
    });
  });
});
