/**
 * NAME     levels: measures the loudness of audio, one byte per hop
 * PURPOSE  A line gives the same levels whether it is measured whole or chunk by chunk.
 * SCOPE    Exports levelsStream, levels and channelsOf. Pure.
 */
import { clamp } from "#page/lib/common/geometry.ts";
import { HOP_MS, MAX_LEVEL } from "./messages.ts";

export type Samples = ArrayLike<number>;
/** The part of an AudioBuffer that is read here. */
export interface DecodedAudio {
  readonly sampleRate: number;
  readonly numberOfChannels: number;
  getChannelData(channel: number): Samples;
}
export type Audio = Samples | readonly Samples[] | DecodedAudio | null | undefined;

export interface LevelMeter {
  /** Returns the levels of the hops that this piece completed. */
  push(piece: Audio): Uint8Array;
  reset(): void;
  readonly sampleRate: number;
  readonly hopMs: number;
  /** Hops emitted. */
  readonly count: number;
  /** Frames taken in. */
  readonly samples: number;
}

interface MeterOptions {
  sampleRate?: number | undefined;
  hopMs?: number | undefined;
}

/** A level is dBFS plus this. */
export const LEVEL_OFFSET_DB = 100;
/** Decoders overshoot full scale a little. Anything beyond this is corrupt. */
const SAMPLE_LIMIT = 16;

export function levelsStream({ sampleRate = 0, hopMs = HOP_MS }: MeterOptions): LevelMeter {
  if (!(sampleRate >= 1000 && sampleRate <= 768_000))
    throw new RangeError("sampleRate must be 1000..768000 Hz");
  if (!(hopMs >= 1 && hopMs <= 1000)) throw new RangeError("hopMs must be 1..1000 ms");
  const perHop = (sampleRate * hopMs) / 1000;
  // Computed from the running count, so that a fractional hop never drifts.
  const endOf = (hop: number) => Math.floor(hop * perHop + 1e-7);
  let [count, samples, squares] = [0, 0, 0];

  function push(piece: Audio): Uint8Array {
    const mono = mixToMono(channelsOf(piece));
    const done: number[] = [];
    let end = endOf(count + 1);
    for (let i = 0; i < mono.length; i++) {
      const sample = mono[i];
      if (typeof sample === "number" && Math.abs(sample) <= SAMPLE_LIMIT)
        squares += sample * sample;
      if (++samples < end) continue;
      const db = 10 * Math.log10(squares / (end - endOf(count)));
      done.push(clamp(Math.round(db + LEVEL_OFFSET_DB), 0, MAX_LEVEL));
      squares = 0;
      end = endOf(++count + 1);
    }
    return Uint8Array.from(done);
  }

  return {
    push,
    reset() {
      count = samples = squares = 0;
    },
    sampleRate,
    hopMs,
    get count() {
      return count;
    },
    get samples() {
      return samples;
    },
  };
}

/** Measures a whole line. Decoded audio brings its own sample rate. */
export function levels(
  audio: Audio,
  rate?: number | MeterOptions,
  more?: MeterOptions,
): Uint8Array {
  const options = typeof rate === "number" ? { ...more, sampleRate: rate } : { ...more, ...rate };
  const sampleRate = options.sampleRate ?? (isDecoded(audio) ? audio.sampleRate : undefined);
  return levelsStream({ ...options, sampleRate }).push(audio);
}

export function channelsOf(audio: Audio): readonly Samples[] {
  if (audio === null || audio === undefined) return [];
  if (isDecoded(audio)) {
    const length = Math.max(0, audio.numberOfChannels);
    return Array.from({ length }, (_, channel) => audio.getChannelData(channel));
  }
  if (ArrayBuffer.isView(audio) && hasLength(audio)) return [audio];
  if (Array.isArray(audio)) {
    const list: readonly unknown[] = audio;
    if (list.every(hasLength)) return list;
    if (list.every((it) => typeof it === "number")) return [list];
  }
  throw new TypeError("audio must be samples, an array of channels or a decoded buffer");
}

/** Channels of different lengths are cut to the shortest. */
export function frameCount(channels: readonly Samples[]): number {
  return channels.length === 0 ? 0 : Math.min(...channels.map(({ length }) => length));
}

function mixToMono(channels: readonly Samples[]): Samples {
  if (channels.length <= 1) return channels[0] ?? [];
  const mono = new Float64Array(frameCount(channels));
  for (const channel of channels)
    for (let i = 0; i < mono.length; i++)
      mono[i] = (mono[i] ?? 0) + (channel[i] ?? 0) / channels.length;
  return mono;
}

function isDecoded(audio: Audio): audio is DecodedAudio {
  return typeof audio === "object" && audio !== null && "getChannelData" in audio;
}

function hasLength(value: unknown): value is Samples {
  return typeof value === "object" && value !== null && "length" in value;
}
