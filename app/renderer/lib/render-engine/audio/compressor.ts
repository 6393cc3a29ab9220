/**
 * NAME     compressor: evens out a mix that is too lively for its loudness target
 * PURPOSE  Halves what lies above the threshold, over a soft knee, with one gain for both channels.
 */
import { RATE } from "./levels.ts";

const SLOPE = 0.5;
const KNEE_DB = 6;
const SILENT_GAIN_DB = -0.0001;

export class ProgramCompressor {
  gainDB = 0;
  /** The lowest gain so far. */
  deepestDB = 0;

  private readonly threshold: number;
  private readonly attack: number;
  private readonly release: number;

  constructor(
    thresholdDB: number,
    { attackSeconds = 0.025, releaseSeconds = 0.4, sampleRate = RATE } = {},
  ) {
    this.threshold = Math.fround(thresholdDB);
    this.attack = Math.fround(Math.exp(-1 / (attackSeconds * sampleRate)));
    this.release = Math.fround(Math.exp(-1 / (releaseSeconds * sampleRate)));
  }

  /** Changes the block in place. */
  process(block: Float32Array): void {
    const kneeStart = 10 ** ((this.threshold - KNEE_DB / 2) / 20);
    for (let at = 0; at + 1 < block.length; at += 2) {
      const peak = Math.max(Math.abs(block[at]!), Math.abs(block[at + 1]!));
      const wanted = peak > kneeStart ? this.wantedDB(20 * Math.log10(peak) - this.threshold) : 0;
      const speed = wanted < this.gainDB ? this.attack : this.release;
      this.gainDB = Math.fround(wanted + (this.gainDB - wanted) * speed);
      if (this.gainDB >= SILENT_GAIN_DB) continue;
      const gain = 10 ** (this.gainDB / 20);
      block[at]! *= gain;
      block[at + 1]! *= gain;
      if (this.gainDB < this.deepestDB) this.deepestDB = this.gainDB;
    }
  }

  private wantedDB(over: number): number {
    const half = KNEE_DB / 2;
    return over >= half ? -SLOPE * over : (-SLOPE * (over + half) ** 2) / (2 * KNEE_DB);
  }
}
