/**
 * NAME     voice-meter: measures the user's level and whether they are speaking
 * PURPOSE  Drives the character's face during a talk hold, at a limited update rate.
 * SCOPE    createVoiceMeter, METER. Takes 16 kHz 16-bit frames and returns a reading when one is due.
 * NOTES    The speaking flag runs on audio time, so late or bunched frames do not affect it. Only the rate limit uses
 *          the clock.
 */
import { FULL_SCALE, rmsOf, SAMPLE_RATE, samplesOf } from "./pcm.ts";

export const METER = Object.freeze({
  /** Audio for one measurement. */
  hopMs: 10,
  /** dBFS that read as 0 and as 1. */
  floorDb: -58,
  ceilDb: -18,
  /** Time constants of the level on its way up and down. */
  attackMs: 30,
  releaseMs: 150,
  /** The voice detector's gates, RMS 215 and 125. */
  onDb: -43.7,
  offDb: -48.4,
  /** Continuous time above or below the gate before the flag turns on or off. */
  onsetMs: 40,
  hangoverMs: 280,
  /** At most 15 readings a second. */
  minGapMs: 1000 / 15,
  moveLevel: 0.03,
  heartbeatMs: 250,
});

type Tuning = { -readonly [Key in keyof typeof METER]: number };

export interface VoiceMeterOptions extends Partial<Omit<Tuning, "hopMs">> {
  /** Wall clock, ms. */
  now?: () => number;
}

export interface Reading {
  /** 0 to 1, in hundredths. */
  level: number;
  speaking: boolean;
}

export interface VoiceMeter {
  /** Returns null when no reading is due. */
  push: (frame: unknown) => Reading | null;
  /** Call at the start of each hold. */
  reset: () => void;
  state: () => Reading & { db: number };
}

const SILENT_DB = -120;
const HOP_SAMPLES = (METER.hopMs * SAMPLE_RATE) / 1000;
const SAMPLES_PER_MS = SAMPLE_RATE / 1000;
/** How far under `floorDb` the level rests. */
const REST_UNDER_DB = 12;
const ROUNDING = 1e-9;

export function createVoiceMeter(options: VoiceMeterOptions = {}): VoiceMeter {
  const now = typeof options.now === "function" ? options.now : Date.now;
  const tuning = tuned(options);
  const rest = tuning.floorDb - REST_UNDER_DB;
  let db = rest;
  let speaking = false;
  let above = 0;
  let below = 0;
  let sent = { at: -Infinity, level: 0, speaking: false };

  function step(raw: number, ms: number): void {
    const target = Math.max(rest, raw);
    const tau = target > db ? tuning.attackMs : tuning.releaseMs;
    db += (target - db) * (1 - Math.exp(-ms / Math.max(1, tau)));
    above = raw >= tuning.onDb ? above + ms : 0;
    below = raw < tuning.offDb ? below + ms : 0;
    if (!speaking && above >= tuning.onsetMs) speaking = true;
    else if (speaking && below >= tuning.hangoverMs) speaking = false;
  }

  function level(): number {
    const share = (db - tuning.floorDb) / (tuning.ceilDb - tuning.floorDb);
    return Math.round(Math.min(1, Math.max(0, share)) * 100) / 100;
  }

  return {
    push(frame) {
      const samples = samplesIn(frame);
      if (samples.length === 0) return null;
      for (let from = 0; from < samples.length; from += HOP_SAMPLES) {
        const hop = samples.subarray(from, from + HOP_SAMPLES);
        step(hopDb(hop), hop.length / SAMPLES_PER_MS);
      }
      const reading = { level: level(), speaking };
      const at = Number(now());
      const gap = at - sent.at;
      if (!(gap >= tuning.minGapMs - ROUNDING)) return null;
      const isDue =
        speaking !== sent.speaking ||
        Math.abs(reading.level - sent.level) >= tuning.moveLevel - ROUNDING ||
        gap >= tuning.heartbeatMs;
      if (!isDue) return null;
      sent = { at, ...reading };
      return reading;
    },
    reset() {
      db = rest;
      speaking = false;
      above = 0;
      below = 0;
      sent = { at: -Infinity, level: 0, speaking: false };
    },
    state: () => ({ level: level(), speaking, db }),
  };
}

function tuned(options: VoiceMeterOptions): Tuning {
  const tuning: Tuning = { ...METER };
  for (const [key, value] of Object.entries(options))
    if (isTunable(key) && typeof value === "number" && Number.isFinite(value)) tuning[key] = value;
  return tuning;
}

function isTunable(key: string): key is keyof Tuning {
  return key !== "hopMs" && Object.hasOwn(METER, key);
}

function samplesIn(frame: unknown): Int16Array {
  if (frame instanceof ArrayBuffer) return samplesOf(new Uint8Array(frame));
  if (!ArrayBuffer.isView(frame)) return new Int16Array();
  return samplesOf(new Uint8Array(frame.buffer, frame.byteOffset, frame.byteLength));
}

function hopDb(samples: Int16Array): number {
  const level = rmsOf(samples);
  return level > 0 ? Math.max(SILENT_DB, 20 * Math.log10(level / FULL_SCALE)) : SILENT_DB;
}
