/**
 * NAME     mixer: sums the lanes of a sound plan and hands the mix out in chunks
 * SCOPE    createMixer. One mixer serves one pass: `nextRaw` to measure, or `next` to encode.
 */
import { RenderError } from "../spec/node.ts";
import { MasterChain, type MasterSettings } from "./master.ts";
import { PeakLimiter } from "./peak-limiter.ts";
import type { AudioPlan, Lane } from "./sound-plan.ts";

/** In frames. */
export const CHUNK = 4096;

/** Returns the lane's stereo sound before any gain, and silence where it has none. */
export type ReadLane = (lane: Lane, from: number, count: number) => Promise<Float32Array>;

export interface Mixer {
  /** The next chunk for the encoder, or null after the last. */
  next(): Promise<Float32Array | null>;
  /** The next chunk of the plain sum, neither limited nor clipped. */
  nextRaw(): Promise<Float32Array | null>;
  /** Frames handed out by `next`. */
  readonly position: number;
  readonly finished: boolean;
  /** The largest sample that had to be cut, or 0. */
  readonly clippedPeak: number;
  readonly limiter: PeakLimiter;
  readonly chain: MasterChain | null;
}

export function createMixer(
  plan: AudioPlan,
  readLane: ReadLane,
  { master = null }: { master?: MasterSettings | null } = {},
): Mixer {
  const { totalSamples } = plan;
  const limiter = new PeakLimiter();
  const chain = master && new MasterChain(master);
  let summed = 0;
  let position = 0;
  let clippedPeak = 0;
  let waiting: Float32Array = new Float32Array();
  let isChainFinished = false;

  return {
    next,
    nextRaw,
    limiter,
    chain,
    get position() {
      return position;
    },
    get finished() {
      return position >= totalSamples;
    },
    get clippedPeak() {
      return clippedPeak;
    },
  };

  async function nextRaw(): Promise<Float32Array | null> {
    const count = Math.min(CHUNK, totalSamples - summed);
    if (count <= 0) return null;
    const from = summed;
    summed += count;
    const sum = new Float32Array(count * 2);
    for (const lane of plan.lanes) {
      const gains = plan.gains(lane, from, count);
      if (gains.every((gain) => gain === 0)) continue;
      const sound = await readLane(lane, from, count);
      for (let frame = 0; frame < count; frame++) {
        const gain = gains[frame]!;
        if (gain === 0) continue;
        sum[frame * 2]! += sound[frame * 2]! * gain;
        sum[frame * 2 + 1]! += sound[frame * 2 + 1]! * gain;
      }
    }
    return sum;
  }

  async function next(): Promise<Float32Array | null> {
    if (position >= totalSamples) return null;
    if (chain) await masterAhead(chain);
    else await sumAhead();
    const count = Math.min(CHUNK, waiting.length / 2, totalSamples - position);
    if (count === 0) throw new RenderError("render_failed", "the sound stopped short");
    if (!chain) limiter.process(waiting, count, waiting.length / 2);
    const chunk = waiting.slice(0, count * 2);
    waiting = waiting.slice(count * 2);
    position += count;
    return clipped(chunk);
  }

  async function sumAhead(): Promise<void> {
    while (waiting.length / 2 < CHUNK + limiter.lookahead) {
      const sum = await nextRaw();
      if (!sum) return;
      waiting = joined(waiting, sum);
    }
  }

  async function masterAhead(master: MasterChain): Promise<void> {
    while (waiting.length / 2 < CHUNK && !isChainFinished) {
      const sum = await nextRaw();
      isChainFinished = !sum;
      waiting = joined(waiting, sum ? master.process(sum) : master.finish());
    }
  }

  function clipped(chunk: Float32Array): Float32Array {
    for (let at = 0; at < chunk.length; at++) {
      const sample = chunk[at]!;
      if (Math.abs(sample) <= 1) continue;
      clippedPeak = Math.max(clippedPeak, Math.abs(sample));
      chunk[at] = Math.sign(sample);
    }
    return chunk;
  }
}

function joined(first: Float32Array, second: Float32Array): Float32Array {
  const both = new Float32Array(first.length + second.length);
  both.set(first);
  both.set(second, first.length);
  return both;
}
