/**
 * NAME     sound-summary: tells where a clip holds speech, wind and music
 * PURPOSE  The video engine chooses moments by them, without hearing the clip.
 * SCOPE    analyseSound. Pure.
 * NOTES    The thresholds were set on recordings: read sentences, single words, songs, applause, birds, a fan.
 */
import { fft, hann, movingAverage } from "../signal.ts";
import { type DecodedSound, RATE } from "./decode-sound.ts";
import { findBursts, type HumLine, humLine, voiceGate } from "./measures.ts";
import { levelTrack } from "./onset.ts";
import { ENVELOPE_RATE, spectraOf, tonality, type WindowSpectrum } from "./spectra.ts";

export interface SoundSummary {
  /** Values a second of `speech`, `wind` and `music`, which are likelihoods from 0 to 1. */
  win_rate: number;
  speech: Float64Array;
  wind: Float64Array;
  music: Float64Array;
  /** In dB below full scale, ten times a second. */
  level: Float64Array;
  stereo: boolean;
  dur_s: number;
  /** Times of sudden loud noises, in seconds. */
  bursts: number[];
  /** The share of samples that reach full scale. */
  clipped: number;
  hum: HumLine | null;
  music_present: boolean;
  speech_s: number;
}

export const WIN_RATE = 2;
const CLIP_LEVEL = 32_700;
const LIKELY = 0.5;
/** Music shows in at least two seconds, and in a fifth of the clip. */
const MUSIC_WINDOWS = 4;
const MUSIC_SHARE = 0.2;

export function analyseSound(sound: Omit<DecodedSound, "ok" | "rate">): SoundSummary {
  const { mono, left, right } = sound;
  const { windows, envelope } = spectraOf(sound);
  const gate = voiceGate(mono, windows.length);
  const tones = movingAverage(tonality(mono), 3);
  const music = Float64Array.from(windows, (_, window) =>
    Math.max(ramp(tones[window] ?? 0, 0.12, 0.37), ramp(beatAt(envelope, window), 0.2, 0.45)),
  );
  const speech = Float64Array.from(windows, ({ voice }, window) => {
    const changes = ramp(syllablesAt(envelope, window), 0.35, 0.7);
    const isVoice = changes * ramp(voice, 0.2, 0.5) * (1 - 0.7 * (music[window] ?? 0));
    return (gate[window] ?? 0) * isVoice;
  });
  const wind = Float64Array.from(windows, (window, i) => windIn(window, music[i] ?? 0));
  const musical = music.filter((likelihood) => likelihood >= LIKELY).length;
  const spoken = speech.filter((likelihood) => likelihood >= LIKELY).length;
  return {
    win_rate: WIN_RATE,
    speech,
    wind,
    music,
    level: levelTrack(mono, RATE),
    stereo: left !== undefined,
    dur_s: mono.length / RATE,
    bursts: findBursts(mono),
    clipped: clippedShare(left && right ? [left, right] : [mono]),
    hum: humLine(mono),
    music_present: musical >= Math.max(MUSIC_WINDOWS, MUSIC_SHARE * windows.length),
    speech_s: Math.min(mono.length / RATE, spoken / WIN_RATE),
  };
}

/** Rises from 0 to 1 between two values. */
function ramp(value: number, from: number, to: number): number {
  return Math.min(1, Math.max(0, (value - from) / (to - from)));
}

/** Wind is a low noise that differs from microphone to microphone. */
function windIn({ low, lowCoherence, lowChange }: WindowSpectrum, music: number): number {
  const isLow = ramp(low, 0.5, 0.85);
  if (lowCoherence !== null) return isLow * (1 - ramp(lowCoherence, 0.3, 0.8));
  return isLow * (1 - ramp(Math.abs(lowChange - 1), 0.1, 0.35)) * (1 - music);
}

const SYLLABLE_FRAMES = 128;
const SYLLABLE_BINS = [4, 16] as const;

/** How strongly the loudness swings two to eight times a second, as syllables do. */
function syllablesAt(envelope: Float64Array, window: number): number {
  const weights = hann(SYLLABLE_FRAMES);
  const start = Math.round(middleOf(window) - SYLLABLE_FRAMES / 2);
  const around = weights.map((_, i) => envelope[start + i] ?? 0);
  const weight = weights.reduce((all, one) => all + one, 0);
  const mean = around.reduce((all, value, i) => all + value * (weights[i] ?? 0), 0) / weight;
  if (mean === 0) return 0;
  const re = around.map((value, i) => (value / mean - 1) * (weights[i] ?? 0));
  const im = new Float64Array(SYLLABLE_FRAMES);
  fft(re, im);
  let power = 0;
  for (let bin = SYLLABLE_BINS[0]; bin <= SYLLABLE_BINS[1]; bin++)
    power += (re[bin] ?? 0) ** 2 + (im[bin] ?? 0) ** 2;
  return Math.sqrt(2 * power) / weight;
}

const middleOf = (window: number): number => ((window + 0.5) * ENVELOPE_RATE) / WIN_RATE;

/** Eight seconds around a window. A shorter sound cannot show a beat. */
const BEAT_FRAMES = 500;
/** From 230 to 50 beats a minute. */
const BEAT_LAGS = [16, 75] as const;

/** How regularly sounds begin, from 0 to 1. */
function beatAt(envelope: Float64Array, window: number): number {
  const last = Math.max(0, envelope.length - BEAT_FRAMES);
  const start = Math.min(last, Math.max(0, Math.round(middleOf(window) - BEAT_FRAMES / 2)));
  const part = envelope.subarray(start, start + BEAT_FRAMES);
  if (part.length < BEAT_FRAMES) return 0;
  const rises = part.map((value, i) =>
    i > 0 ? Math.max(0, Math.log((1e-4 + value) / (1e-4 + (part[i - 1] ?? 0)))) : 0,
  );
  const mean = rises.reduce((all, rise) => all + rise, 0) / rises.length;
  const swings = rises.map((rise) => rise - mean);
  const energy = swings.reduce((all, swing) => all + swing ** 2, 0) || 1;
  let best = 0;
  for (let lag = BEAT_LAGS[0]; lag <= BEAT_LAGS[1]; lag++) {
    let product = 0;
    for (let i = lag; i < swings.length; i++) product += (swings[i] ?? 0) * (swings[i - lag] ?? 0);
    best = Math.max(best, ((product / energy) * swings.length) / (swings.length - lag));
  }
  return best;
}

function clippedShare(channels: readonly Int16Array[]): number {
  let [clipped, count] = [0, 0];
  for (const channel of channels) {
    for (const sample of channel) if (Math.abs(sample) >= CLIP_LEVEL) clipped += 1;
    count += channel.length;
  }
  return clipped / (count || 1);
}
