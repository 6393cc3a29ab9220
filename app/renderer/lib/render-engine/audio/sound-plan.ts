/**
 * NAME     sound-plan: which stretch of which file sounds when, and how loud
 * PURPOSE  Clips that overlap sound together, and the music dips under the voice.
 * SCOPE    createAudioPlan, for the mixer
 * NOTES    Pure. Times are output samples at 48 kHz, an `end` is exclusive.
 */
import { ease } from "../plan.ts";
import type { RenderSpec, Span } from "../spec/types.ts";
import { dbToGain, RATE } from "./levels.ts";

export interface Piece {
  /** The index of its clip, or -1 for the music. */
  clip: number;
  media: string;
  start: number;
  end: number;
  /** The sample of the file, at 48 kHz, that sounds at `start`. */
  srcSample: number;
  src: Span | null;
  seq: Span;
}

export interface Lane {
  /** In order, never overlapping. */
  pieces: Piece[];
  isMusic: boolean;
}

export interface AudioPlan {
  lanes: Lane[];
  totalSamples: number;
  /** The lane's gains from `from` on. 0 where it is silent. */
  gains(lane: Lane, from: number, count: number): Float32Array;
  pieceAt(lane: Lane, sample: number): Piece | null;
  gainAt(lane: Lane, sample: number): number;
}

interface DuckWindow {
  start: number;
  full: number;
  fullEnd: number;
  end: number;
  db: number;
  /** The ramp's share at each of its samples. */
  ramp: Float64Array;
  /** The latest end of this window and those before it. */
  latestEnd: number;
}

/** Returns the first sample of a frame, exactly. */
export function sampleOf({ num, den }: RenderSpec["rate"], frame: number): number {
  const exact = BigInt(frame) * BigInt(den) * BigInt(RATE);
  const rate = BigInt(num);
  const below = exact < 0n && exact % rate !== 0n ? 1n : 0n;
  return Number(exact / rate - below);
}

type Planned = Pick<RenderSpec, "rate" | "duration" | "audio" | "music">;

/** Without `voice`, the music alone. */
export function createAudioPlan(spec: Planned, { voice = true } = {}): AudioPlan {
  const { rate, audio, music } = spec;
  const at = (frame: number) => sampleOf(rate, frame);
  const lanes = voice ? voiceLanes(audio, at) : [];
  const ducks = duckWindows(music, at);
  const ownGains = audio.map(({ gainDB }) => dbToGain(gainDB));
  const musicGain = dbToGain(music?.gainDB ?? 0);
  /** A duck keeps its depth for many samples. */
  let ducked = { depth: 0, gain: 1 };
  const fadeIn = at(music?.fadeInFrames ?? 0);
  const fadeOut = at(music?.fadeOutFrames ?? 0);
  if (music) {
    const { media, seq } = music;
    const piece = { clip: -1, media, seq, src: null, start: at(seq.start), end: at(seq.end) };
    lanes.push({ pieces: [{ ...piece, srcSample: 0 }], isMusic: true });
  }

  const pieceAt = (lane: Lane, sample: number) => {
    const piece = lane.pieces[firstEndingAfter(lane, sample)];
    return piece && piece.start <= sample ? piece : null;
  };
  const gainAt = (lane: Lane, sample: number) => {
    const piece = pieceAt(lane, sample);
    return piece ? gainOf(piece, sample) : 0;
  };
  return { lanes, totalSamples: at(spec.duration), gains, pieceAt, gainAt };

  function gains(lane: Lane, from: number, count: number): Float32Array {
    const found = new Float32Array(count);
    for (let index = firstEndingAfter(lane, from); index < lane.pieces.length; index++) {
      const piece = lane.pieces[index]!;
      if (piece.start >= from + count) break;
      const end = Math.min(piece.end, from + count);
      for (let s = Math.max(piece.start, from); s < end; s++) found[s - from] = gainOf(piece, s);
    }
    return found;
  }

  function gainOf({ clip, start, end }: Piece, sample: number): number {
    const [since, left] = [sample - start, end - 1 - sample];
    const own = audio[clip];
    if (own) return ownGains[clip]! * fadeAt(since, left, own.fadeInSamples, own.fadeOutSamples);
    const depth = duckDepthAt(ducks, sample);
    if (depth !== ducked.depth) ducked = { depth, gain: dbToGain(depth) };
    return musicGain * fadeAt(since, left, fadeIn, fadeOut) * ducked.gain;
  }
}

function voiceLanes(clips: RenderSpec["audio"], at: (frame: number) => number): Lane[] {
  const lanes: Lane[] = [];
  const inOrder = clips
    .map((clip, index) => ({ ...clip, index }))
    .toSorted((a, b) => a.seq.start - b.seq.start);
  for (const { index, media, seq, src } of inOrder) {
    const [start, end, srcSample] = [at(seq.start), at(seq.end), at(src.start)];
    const piece: Piece = { clip: index, media, start, end, srcSample, src, seq };
    const free = lanes.find(({ pieces }) => (pieces.at(-1)?.end ?? 0) <= start);
    if (free) free.pieces.push(piece);
    else lanes.push({ pieces: [piece], isMusic: false });
  }
  return lanes;
}

function firstEndingAfter({ pieces }: Lane, sample: number): number {
  let [low, high] = [0, pieces.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (pieces[middle]!.end > sample) high = middle;
    else low = middle + 1;
  }
  return low;
}

function fadeAt(since: number, left: number, fadeIn: number, fadeOut: number): number {
  return (since < fadeIn ? since / fadeIn : 1) * (left < fadeOut ? left / fadeOut : 1);
}

function duckWindows(music: RenderSpec["music"], at: (frame: number) => number): DuckWindow[] {
  // Easing takes a search, and most ducks have a ramp of the same length.
  const ramps = new Map<number, Float64Array>();
  const rampOf = (length: number) => {
    const ramp =
      ramps.get(length) ?? Float64Array.from({ length }, (_, sample) => ease(sample / length));
    ramps.set(length, ramp);
    return ramp;
  };
  let latestEnd = -Infinity;
  return (music?.duck ?? [])
    .map(({ seq, rampFrames, db }) => {
      const [full, fullEnd, length] = [at(seq.start), at(seq.end), at(rampFrames)];
      const ramp = rampOf(length);
      return { start: full - length, full, fullEnd, end: fullEnd + length, db, ramp, latestEnd: 0 };
    })
    .toSorted((a, b) => a.start - b.start)
    .map((window) => {
      latestEnd = Math.max(latestEnd, window.end);
      return { ...window, latestEnd };
    });
}

/** In dB. The deepest of overlapping ducks wins. */
function duckDepthAt(windows: readonly DuckWindow[], sample: number): number {
  let [low, high] = [0, windows.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (windows[middle]!.start <= sample) low = middle + 1;
    else high = middle;
  }
  let depth = 0;
  for (let index = low - 1; index >= 0; index--) {
    const window = windows[index]!;
    if (window.latestEnd <= sample) break;
    depth = Math.min(depth, window.db * shareAt(window, sample));
  }
  return depth;
}

function shareAt({ start, full, fullEnd, end, ramp }: DuckWindow, sample: number): number {
  if (sample >= full && sample < fullEnd) return 1;
  if (sample >= start && sample < full) return ramp[sample - start]!;
  if (sample >= fullEnd && sample < end) return 1 - ramp[sample - fullEnd]!;
  return 0;
}
