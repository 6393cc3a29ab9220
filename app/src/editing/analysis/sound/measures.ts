/**
 * NAME     measures: finds speech, mains hum and sudden noises in a sound at 16 kHz
 * SCOPE    Pure
 */
import { VAD } from "#main/audio/vad.ts";
import { fft, hann } from "../signal.ts";
import { RATE } from "./decode-sound.ts";

export interface HumLine {
  hz: 50 | 60;
  /** How far it stands out from the frequencies around it. */
  over_db: number;
}

/** Half a second. */
export const WINDOW_SAMPLES = RATE / 2;
/**
 * 20 ms at 16 kHz, so it must change together with `VOICE_FRAME_MS`. 25 frames fill a window, and
 * none crosses into the next.
 */
const VOICE_FRAME = 320;
const VOICE_FRAME_MS = 20;

/** Marks each window in which the voice detector hears someone. */
export function voiceGate(mono: Int16Array, windows: number): Uint8Array {
  const gate = new Uint8Array(windows);
  const detector = new VAD();
  for (let start = 0; start + VOICE_FRAME <= mono.length; start += VOICE_FRAME) {
    const frame = mono.subarray(start, start + VOICE_FRAME);
    // The offset keeps the view on this frame. Without it, each frame would read from the start of
    // the buffer.
    const bytes = new Uint8Array(frame.buffer, frame.byteOffset, frame.byteLength);
    const window = Math.floor(start / WINDOW_SAMPLES);
    // One frame with speech marks the whole window. Frames past the last window are heard but not
    // stored.
    if (detector.process(bytes, VOICE_FRAME_MS).speaking && window < windows) gate[window] = 1;
  }
  return gate;
}

/**
 * About a second, so bins are 0.98 Hz apart, and 50 and 60 Hz fall in bins 51 and 61.
 */
const HUM_FRAME = 16_384;
const HUM_FRAMES = 30;
const HUM_SPAN_HZ = 8;
const MIN_HUM_OVER_DB = 12;
const MIN_HUM_LEVEL_DB = -80;

export function humLine(mono: Int16Array): HumLine | null {
  // Averages at most the first 30 frames. A sound shorter than 1.02 s fills none and gives null.
  const frames = Math.min(HUM_FRAMES, Math.floor(mono.length / HUM_FRAME));
  if (frames === 0) return null;
  const window = hann(HUM_FRAME);
  const power = new Float64Array(HUM_FRAME / 2);
  for (let frame = 0; frame < frames; frame++) {
    const start = frame * HUM_FRAME;
    const re = window.map((weight, i) => (weight * (mono[start + i] ?? 0)) / 32_768);
    const im = new Float64Array(HUM_FRAME);
    fft(re, im);
    for (let bin = 0; bin < power.length; bin++)
      power[bin] = (power[bin] ?? 0) + ((re[bin] ?? 0) ** 2 + (im[bin] ?? 0) ** 2) / frames;
  }
  const [at50, at60] = [humAt(power, 50), humAt(power, 60)];
  // When both stand out, 60 Hz is returned only if it exceeds the figure reported for 50 Hz.
  return at60 && (!at50 || at60.over > at50.line.over_db) ? at60.line : (at50?.line ?? null);
}

function humAt(power: Float64Array, hz: 50 | 60): { line: HumLine; over: number } | null {
  const binOf = (frequency: number) => Math.round((frequency * HUM_FRAME) / RATE);
  const centre = binOf(hz);
  // 50 Hz lies at 51.2 bins, between two of them, so the neighbours are searched too.
  const peak = Math.max(...power.subarray(centre - 1, centre + 2));
  // For 50 Hz this takes bins 43 to 59 without 48 to 54, over which the peak itself spreads. The
  // median of the rest hardly moves for one strong tone nearby.
  const from = binOf(hz - HUM_SPAN_HZ);
  const around = power
    .subarray(from, binOf(hz + HUM_SPAN_HZ) + 1)
    .filter((_, i) => Math.abs(from + i - centre) > 3)
    .toSorted();
  const floor = around[Math.floor(around.length / 2)] || 1e-20;
  const over = 10 * Math.log10((peak + 1e-20) / (floor + 1e-20));
  // A sine at full scale peaks at a sixteenth of the squared frame size, so it reads -3 dB, its
  // mean power.
  const level = 10 * Math.log10(peak / (HUM_FRAME ** 2 / 8) + 1e-20);
  if (over < MIN_HUM_OVER_DB || level <= MIN_HUM_LEVEL_DB) return null;
  return { line: { hz, over_db: Math.round(over * 10) / 10 }, over };
}

const BURST_FRAME = 160;
const BURST_RATE = RATE / BURST_FRAME;
const BURST_LOOK = 10;
const BURST_RISE_DB = 12;
const BURST_MIN_DB = -45;
const BURST_PAUSE = 51;

/** Times in seconds of sudden loud noises, at most two a second. */
export function findBursts(mono: Int16Array): number[] {
  const [levels, highs] = burstLevels(mono);
  const found: number[] = [];
  let i = BURST_LOOK;
  while (i < levels.length) {
    const level = levels[i] ?? 0;
    const low = Math.min(...levels.subarray(i - BURST_LOOK, i));
    const lowHigh = Math.min(...highs.subarray(i - BURST_LOOK, i));
    // The high frequencies must rise as well, so a dull thump alone doesn't count.
    const isBurst =
      level > BURST_MIN_DB &&
      level - low >= BURST_RISE_DB &&
      (highs[i] ?? 0) - lowHigh >= BURST_RISE_DB;
    if (!isBurst) {
      i += 1;
      continue;
    }
    // Goes back to where the rise began. With a low of -60, a frame at -47 is too quiet to trigger
    // but already 13 dB up, so the burst starts there and not at the louder frame after it.
    let start = i;
    while (start > i - BURST_LOOK && (levels[start - 1] ?? 0) - low >= BURST_RISE_DB) start -= 1;
    found.push(start / BURST_RATE);
    i += BURST_PAUSE;
  }
  return found;
}

/** The level of each hundredth of a second, of the sound and of its high frequencies. */
function burstLevels(mono: Int16Array): [levels: Float64Array, highs: Float64Array] {
  const count = Math.floor(mono.length / BURST_FRAME);
  const [levels, highs] = [new Float64Array(count), new Float64Array(count)];
  // Carried from frame to frame, so that no frame edge adds a false jump. The difference of
  // neighbours weakens low tones: 100 Hz loses 28 dB.
  let before = 0;
  for (let frame = 0; frame < count; frame++) {
    let [energy, high] = [0, 0];
    for (let i = frame * BURST_FRAME; i < (frame + 1) * BURST_FRAME; i++) {
      const sample = (mono[i] ?? 0) / 32_768;
      energy += sample ** 2;
      high += (sample - before) ** 2;
      before = sample;
    }
    // Silence reads -100 dB and not minus infinity, so the rises computed from it stay finite.
    levels[frame] = 10 * Math.log10(1e-10 + energy / BURST_FRAME);
    highs[frame] = 10 * Math.log10(1e-10 + high / BURST_FRAME);
  }
  return [levels, highs];
}
