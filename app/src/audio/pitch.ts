/**
 * NAME     pitch: estimates the pitch of a voice
 * PURPOSE  Separates two speakers with a similar timbre, and a voice from a noise.
 * SCOPE    estimateF0, hasVoice, MIN_F0, MAX_F0.
 */
import { voicedFrames } from "./voiced-frames.ts";

/** Hz. */
export const MIN_F0 = 80;
export const MAX_F0 = 320;

/** Long enough for two periods of the lowest voice and the shift between them. */
const FRAME_S = 0.04;
const HOP_S = 0.02;
/** Minimum autocorrelation at one period for a frame to count as voiced. */
const VOICING_THRESHOLD = 0.5;
/** A shorter period that fits nearly as well is the real one. */
const SUBHARMONIC_TOLERANCE = 0.82;
const SHORTER = [4, 3, 2] as const;
/** A rumble also reaches VOICING_THRESHOLD. A spoken word stays above this for longer than a knock. */
const SURE_VOICE = { likeness: 0.7, seconds: 0.12 };

/** Returns the median pitch of the voiced frames in Hz, or 0 if there are none. */
export function estimateF0(pcm: Uint8Array, sampleRate: number): number {
  const pitches = framesOf(pcm, sampleRate)
    .flatMap((frame) => periodOf(frame, sampleRate) ?? [])
    .map((period) => sampleRate / period)
    .toSorted((a, b) => a - b);
  return pitches[Math.floor(pitches.length / 2)] ?? 0;
}

/** False for noise, and for a whisper. */
export function hasVoice(pcm: Uint8Array, sampleRate: number): boolean {
  const sure = framesOf(pcm, sampleRate).filter(
    (frame) => mostAlike(frame, sampleRate).likeness >= SURE_VOICE.likeness,
  );
  return sure.length * HOP_S >= SURE_VOICE.seconds;
}

function framesOf(pcm: Uint8Array, sampleRate: number): Float32Array[] {
  return voicedFrames(pcm, Math.round(sampleRate * FRAME_S), Math.round(sampleRate * HOP_S));
}

/** Returns the period in samples, or null if the frame is not periodic. */
function periodOf(frame: Float32Array, sampleRate: number): number | null {
  const shortest = Math.ceil(sampleRate / MAX_F0);
  const best = mostAlike(frame, sampleRate);
  if (best.likeness < VOICING_THRESHOLD) return null;
  for (const part of SHORTER) {
    const lag = Math.round(best.lag / part);
    if (lag >= shortest && likenessAt(frame, lag) >= SUBHARMONIC_TOLERANCE * best.likeness)
      return lag;
  }
  return best.lag;
}

/** Returns the shift at which the frame is most like itself. */
function mostAlike(frame: Float32Array, sampleRate: number): { lag: number; likeness: number } {
  let best = { lag: 0, likeness: 0 };
  for (let lag = Math.ceil(sampleRate / MAX_F0); lag <= sampleRate / MIN_F0; lag++) {
    const likeness = likenessAt(frame, lag);
    if (likeness > best.likeness) best = { lag, likeness };
  }
  return best;
}

/** Normalised autocorrelation at `lag`: 1 for the same shape at any loudness. */
function likenessAt(frame: Float32Array, lag: number): number {
  let product = 0;
  let early = 0;
  let late = 0;
  for (let i = lag; i < frame.length; i++) {
    const a = frame[i - lag] ?? 0;
    const b = frame[i] ?? 0;
    product += a * b;
    early += a * a;
    late += b * b;
  }
  const power = Math.sqrt(early * late);
  return power > 0 ? product / power : 0;
}
