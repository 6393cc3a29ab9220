/**
 * NAME     vad: voice activity detector
 * PURPOSE  Cuts a stream of frames into utterances, ignoring steady noise and short clicks.
 * SCOPE    VAD, one per stream.
 * NOTES    Time is the summed length of the frames. The caller must drop frames with an odd byte count.
 */
import { BYTES_PER_SAMPLE, rms, SAMPLE_RATE } from "./pcm.ts";

/** RMS that opens a segment, and RMS that keeps it open, in a silent room. */
const ONSET_RMS = 215;
const SUSTAIN_RMS = 125;
const HANGOVER_MS = 500;
const MAX_SPEECH_MS = 30_000;

/** Per-frame smoothing of the noise floor. It falls quickly so that speech after a noise is detected. */
const FLOOR_RISE = 0.03;
const FLOOR_FALL = 0.25;
/** Upper limit of the noise floor. It lifts the onset gate to about -29 dBFS. */
const NOISE_CEILING = 450;
/** Factors by which the floor lifts the onset and hold gates. */
const ONSET_OVER_FLOOR = 2.6;
const SUSTAIN_OVER_FLOOR = 1.6;
/** How fast the floor creeps toward a steady sound that opened a segment. */
const SPEAKING_FLOOR_RISE = 0.04;

/**
 * A segment is flat when its level's relative standard deviation stays under this for FLAT_FRAMES. Fans and rain
 * reach 0.3; spoken sentences 0.6 and more.
 */
const FLAT_SPREAD = 0.35;
const FLAT_FRAMES = 40;

/**
 * A pause inside a segment: at least PAUSE_MS of frames within a factor of PAUSE_SPREAD of their mean, at no more than
 * PAUSE_SHARE of the segment's mean level. A held vowel is as steady, but not that much quieter than the rest.
 */
const PAUSE_MS = 240;
const PAUSE_SPREAD = 1.7;
const PAUSE_SHARE = 0.6;

export interface VadOptions {
  enterRms?: number | null;
  holdRms?: number | null;
  /** Quiet time that ends a segment, rounded to whole frames. */
  hangoverMs?: number | null;
  /** Number of quiet frames that ends a segment. Takes precedence over `hangoverMs`. */
  hangoverFrames?: number | null;
  /** A segment is closed after this long, whatever the level, or split. */
  maxSpeechMs?: number | null;
  riseRate?: number | null;
  fallRate?: number | null;
  maxNoiseFloor?: number | null;
  onOpen?: (() => void) | null;
  /** Receives the voiced time, excluding dips; 0 for a steady noise. */
  onClose?: ((voicedMs: number) => void) | null;
  /** Called in place of `onClose` at `maxSpeechMs`, unless the sound is a steady noise. The segment stays open. */
  onSplit?: (() => void) | null;
}

const OPTIONS: ReadonlySet<string> = new Set<keyof VadOptions>([
  "enterRms",
  "holdRms",
  "hangoverMs",
  "hangoverFrames",
  "maxSpeechMs",
  "riseRate",
  "fallRate",
  "maxNoiseFloor",
  "onOpen",
  "onClose",
  "onSplit",
]);

export interface VadResult {
  speaking: boolean;
  /** RMS of the frame. */
  level: number;
  /** This frame opened or closed a segment. */
  changed: boolean;
}

/** Running statistics of frame levels: count, mean and sum of squared deviations. */
interface Levels {
  frames: number;
  mean: number;
  sq: number;
}

export class VAD {
  speaking = false;
  /** The adaptive noise floor. */
  ambientRms = 0;
  handlers: { start: () => void; end: (voicedMs: number) => void };

  readonly #enterRms: number;
  readonly #holdRms: number;
  readonly #hangoverMs: number;
  readonly #hangoverFrames: number | null;
  readonly #maxSpeechMs: number;
  readonly #riseRate: number;
  readonly #fallRate: number;
  readonly #maxNoiseFloor: number;
  readonly #onSplit: (() => void) | null;

  #quietRun = 0;
  #openMs = 0;
  #voicedMs = 0;
  #segment: Levels = { frames: 0, mean: 0, sq: 0 };
  /** The latest run of frames with about the same level. */
  readonly #steadyRun: Levels = { frames: 0, mean: 0, sq: 0 };

  constructor(options: VadOptions = {}) {
    for (const key of Object.keys(options))
      if (!OPTIONS.has(key)) throw new TypeError(`VAD: unknown option "${key}"`);
    this.#enterRms = options.enterRms ?? ONSET_RMS;
    this.#holdRms = options.holdRms ?? SUSTAIN_RMS;
    this.#hangoverMs = options.hangoverMs ?? HANGOVER_MS;
    this.#hangoverFrames = options.hangoverFrames ?? null;
    this.#maxSpeechMs = options.maxSpeechMs ?? MAX_SPEECH_MS;
    this.#riseRate = options.riseRate ?? FLOOR_RISE;
    this.#fallRate = options.fallRate ?? FLOOR_FALL;
    this.#maxNoiseFloor = options.maxNoiseFloor ?? NOISE_CEILING;
    this.#onSplit = options.onSplit ?? null;
    this.handlers = { start: options.onOpen || (() => {}), end: options.onClose || (() => {}) };
  }

  /** Voiced time of the open segment so far. */
  get voicedMs(): number {
    return this.#voicedMs;
  }

  /** Without `frameMs`, the length is computed from the byte count at 16 kHz. */
  process(frame: Uint8Array, frameMs?: number | null): VadResult {
    const ms = frameMs ?? frame.byteLength / ((SAMPLE_RATE * BYTES_PER_SAMPLE) / 1000);
    const level = rms(frame);
    const was = this.speaking;
    // Update the floor first: the frame is judged against the updated gates.
    if (was) this.#adaptWhileOpen(level, ms);
    else this.#adaptWhileClosed(level);
    if (was) this.#stepOpen(level, ms);
    else if (level >= liftedGate(this.#enterRms, this.ambientRms * ONSET_OVER_FLOOR))
      this.#open(level, ms);
    return { speaking: this.speaking, level, changed: this.speaking !== was };
  }

  /** Closes any segment and zeroes the floor. Fires no callback. */
  reset(): void {
    this.ambientRms = 0;
    this.#settle();
  }

  #adaptWhileClosed(level: number): void {
    const before = this.ambientRms;
    const rate = level < before ? this.#fallRate : this.#riseRate;
    const smoothed = before * (1 - rate) + level * rate;
    this.ambientRms = smoothed > before ? Math.min(smoothed, this.#maxNoiseFloor) : smoothed;
  }

  /** A fan that opened a segment lifts the floor until it counts as quiet. */
  #adaptWhileOpen(level: number, ms: number): void {
    foldLevel(this.#segment, level);
    this.#learnFromPause(level, ms);
    if (level <= this.ambientRms || !isFlat(this.#segment)) return;
    const crept = this.ambientRms * (1 - SPEAKING_FLOOR_RISE) + level * SPEAKING_FLOOR_RISE;
    this.ambientRms = Math.min(this.#maxNoiseFloor, crept);
  }

  /**
   * Takes the floor from a pause. If speech starts before the floor has settled, room noise stays above the hold gate,
   * and a segment that contains speech is never flat: without this it would stay open until the cap.
   */
  #learnFromPause(level: number, ms: number): void {
    const run = this.#steadyRun;
    if (level > run.mean * PAUSE_SPREAD || level < run.mean / PAUSE_SPREAD) clearLevels(run);
    foldLevel(run, level);
    if (run.frames * ms < PAUSE_MS || run.mean > this.#segment.mean * PAUSE_SHARE) return;
    this.ambientRms = Math.max(this.ambientRms, Math.min(this.#maxNoiseFloor, run.mean));
  }

  #open(level: number, ms: number): void {
    this.speaking = true;
    this.#quietRun = 0;
    this.#openMs = ms;
    this.#voicedMs = ms;
    this.#segment = { frames: 1, mean: level, sq: 0 };
    this.handlers.start();
  }

  #stepOpen(level: number, ms: number): void {
    this.#openMs += ms;
    if (level >= liftedGate(this.#holdRms, this.ambientRms * SUSTAIN_OVER_FLOOR)) {
      this.#quietRun = 0;
      this.#voicedMs += ms;
    } else {
      this.#quietRun++;
      const allowance = this.#hangoverFrames ?? Math.max(1, Math.round(this.#hangoverMs / ms));
      if (this.#quietRun >= allowance) return this.#close(this.#voicedMs);
    }
    if (this.#openMs < this.#maxSpeechMs) return;
    if (isFlat(this.#segment)) this.#close(0);
    else if (this.#onSplit) this.#split(this.#onSplit);
    else this.#close(this.#voicedMs);
  }

  #split(tell: () => void): void {
    this.#openMs = 0;
    this.#voicedMs = 0;
    clearLevels(this.#segment);
    tell();
  }

  #close(voicedMs: number): void {
    this.#settle();
    this.handlers.end(voicedMs);
  }

  #settle(): void {
    this.speaking = false;
    this.#quietRun = 0;
    this.#openMs = 0;
    this.#voicedMs = 0;
    clearLevels(this.#segment);
    clearLevels(this.#steadyRun);
  }
}

function liftedGate(fixed: number, overFloor: number): number {
  return Math.max(fixed, overFloor);
}

function clearLevels(levels: Levels): void {
  levels.frames = 0;
  levels.mean = 0;
  levels.sq = 0;
}

function foldLevel(levels: Levels, level: number): void {
  levels.frames++;
  const distance = level - levels.mean;
  levels.mean += distance / levels.frames;
  levels.sq += distance * (level - levels.mean);
}

function isFlat({ frames, mean, sq }: Levels): boolean {
  return frames >= FLAT_FRAMES && Math.sqrt(sq / frames) <= FLAT_SPREAD * mean;
}
