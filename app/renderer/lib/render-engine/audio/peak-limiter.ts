/**
 * NAME     peak-limiter: keeps a mix without a loudness target from clipping
 * PURPOSE  The gain falls in a straight line before each peak, and recovers after it.
 */
import { RATE } from "./levels.ts";

export class PeakLimiter {
  readonly ceiling: number;
  readonly lookahead: number;
  gain = 1;
  /** The lowest gain so far. */
  deepest = 1;
  private readonly release: number;

  constructor({ ceiling = 0.841, lookahead = 240, releaseSeconds = 0.08, sampleRate = RATE } = {}) {
    this.ceiling = Math.fround(ceiling);
    this.lookahead = Math.max(1, lookahead);
    this.release = Math.fround(1 - Math.exp(-1 / (releaseSeconds * sampleRate)));
  }

  /** Limits the first `frames` frames in place. Looks at up to `available` frames of the buffer. */
  process(buffer: Float32Array, frames: number, available: number): void {
    const seen = Math.min(available, buffer.length / 2, frames + this.lookahead);
    const over: { at: number; need: number }[] = [];
    for (let at = 0; at < seen; at++) {
      const peak = Math.max(Math.abs(buffer[at * 2]!), Math.abs(buffer[at * 2 + 1]!));
      if (peak > this.ceiling) over.push({ at, need: Math.fround(this.ceiling / peak) });
    }
    if (over.length === 0 && this.gain === 1) return;

    let first = 0;
    for (let frame = 0; frame < frames; frame++) {
      while ((over[first]?.at ?? frame) < frame) first++;
      const target = this.targetAt(frame, over, first);
      const recovered = this.gain + (1 - this.gain) * this.release;
      this.gain = target < this.gain ? target : Math.fround(Math.min(target, recovered));
      if (this.gain < this.deepest) this.deepest = this.gain;
      if (this.gain >= 1) continue;
      buffer[frame * 2]! *= this.gain;
      buffer[frame * 2 + 1]! *= this.gain;
    }
  }

  private targetAt(
    frame: number,
    over: readonly { at: number; need: number }[],
    first: number,
  ): number {
    let target = 1;
    for (let index = first; index < over.length; index++) {
      const { at, need } = over[index]!;
      if (at >= frame + this.lookahead) break;
      const line = Math.fround(need + ((1 - need) * (at - frame)) / this.lookahead);
      if (line < target) target = line;
    }
    return target;
  }
}
