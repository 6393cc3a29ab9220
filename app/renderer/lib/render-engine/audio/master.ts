/**
 * NAME     master: brings a mix to a loudness target without clipping
 * SCOPE    masterSettings chooses the settings, MasterChain applies them.
 */
import { ProgramCompressor } from "./compressor.ts";
import { dbToGain, gainToDB } from "./levels.ts";
import { LoudnessMeter } from "./loudness-meter.ts";
import { TruePeakLimiter } from "./true-peak.ts";

const MAX_GAIN_DB = 24;
/** The overshoot that the limiter takes without being heard. */
const LIMITER_ALONE_DB = 2;
const MAX_MAKEUP_DB = 9;
/** Encoding raises the peaks. */
const ENCODER_ROOM_DB = 1;
const TOLERANCE_LU = 0.1;
const MIN_SLOPE = 0.2;

export interface MasterSettings {
  gainDB: number;
  /** Null for no compressor. */
  compressorThresholdDB: number | null;
  makeupDB: number;
  ceilingDB: number;
}

export interface LoudnessTarget {
  lufs: number;
  truePeakDB: number;
}

/** Both are minus infinity for silence. */
export interface Measurement {
  lufs: number;
  peakDB: number;
}

export interface MasterReport {
  targetLUFS: number;
  measuredLUFS: number;
  measuredPeakDB: number;
  settings: MasterSettings;
  /** How often the mix was measured. */
  passes: number;
  /** The mix is too far from the target. */
  gainHeld: boolean;
}

/** Measures the whole mix: as planned with null, or else through a new chain with these settings. */
export type MeasureMix = (settings: MasterSettings | null) => Promise<Measurement>;

/** Returns null when there is nothing to measure. */
export async function masterSettings(
  target: LoudnessTarget,
  measure: MeasureMix,
): Promise<MasterReport | null> {
  const planned = await measure(null);
  if (!Number.isFinite(planned.lufs) || !Number.isFinite(planned.peakDB)) return null;
  const ceilingDB = target.truePeakDB - ENCODER_ROOM_DB;
  const wanted = target.lufs - planned.lufs;
  const gainDB = Math.max(-MAX_GAIN_DB, Math.min(MAX_GAIN_DB, wanted));
  const settings: MasterSettings = { gainDB, compressorThresholdDB: null, makeupDB: 0, ceilingDB };
  const report: MasterReport = {
    targetLUFS: target.lufs,
    measuredLUFS: planned.lufs,
    measuredPeakDB: planned.peakDB,
    settings,
    passes: 1,
    gainHeld: gainDB !== wanted,
  };

  const over = planned.peakDB + gainDB - ceilingDB;
  if (over <= 0 || report.gainHeld) return report;
  if (over > LIMITER_ALONE_DB) {
    settings.compressorThresholdDB = Math.max(ceilingDB - over - 2, target.lufs + 3);
  }
  const remeasure = async () => {
    report.passes++;
    return (await measure({ ...settings })).lufs;
  };

  const first = await remeasure();
  const short = target.lufs - first;
  if (!Number.isFinite(first) || short <= TOLERANCE_LU) return report;
  settings.makeupDB = Math.min(MAX_MAKEUP_DB, short);

  const second = await remeasure();
  const left = target.lufs - second;
  const slope = (second - first) / settings.makeupDB;
  if (Number.isFinite(second) && Math.abs(left) > TOLERANCE_LU && slope > MIN_SLOPE) {
    const corrected = settings.makeupDB + left / slope;
    settings.makeupDB = Math.min(MAX_MAKEUP_DB, Math.max(0, corrected));
  }
  return report;
}

/** Serves one pass over one mix. */
export class MasterChain {
  readonly settings: MasterSettings;
  readonly compressor: ProgramCompressor | null;
  readonly limiter: TruePeakLimiter;
  readonly meter = new LoudnessMeter();
  private readonly gain: number;
  private readonly makeup: number;

  constructor(settings: MasterSettings) {
    this.settings = settings;
    this.gain = Math.fround(dbToGain(settings.gainDB));
    this.makeup = Math.fround(dbToGain(settings.makeupDB));
    const threshold = settings.compressorThresholdDB;
    this.compressor = threshold === null ? null : new ProgramCompressor(threshold);
    this.limiter = new TruePeakLimiter(dbToGain(settings.ceilingDB));
  }

  /** Leaves the block as it is, and returns what has become ready. */
  process(block: Float32Array): Float32Array {
    const mix = block.slice();
    if (this.compressor) {
      multiply(mix, this.gain);
      this.compressor.process(mix);
      multiply(mix, this.makeup);
    } else multiply(mix, Math.fround(this.gain * this.makeup));
    return this.measured(this.limiter.push(mix));
  }

  finish(): Float32Array {
    return this.measured(this.limiter.finish());
  }

  get compressorDB(): number {
    return -(this.compressor?.deepestDB ?? 0);
  }

  get limiterDB(): number {
    return -gainToDB(this.limiter.deepest);
  }

  /** Of the frames given out, the share that the limiter lowers audibly. */
  get limiterShare(): number {
    const { busyFrames, frames } = this.limiter;
    return frames > 0 ? busyFrames / frames : 0;
  }

  private measured(ready: Float32Array): Float32Array {
    this.meter.add(ready);
    return ready;
  }
}

function multiply(block: Float32Array, gain: number): void {
  if (gain === 1) return;
  for (let at = 0; at < block.length; at++) block[at]! *= gain;
}
