/**
 * NAME     vad: finds where somebody speaks in a stream of frames
 * PURPOSE  a dictation, a hold and a meeting are cut into utterances, and neither a fan nor a door counts as one
 * SCOPE    VAD, one per stream
 * NOTES    its clock is the length of the frames it hears. Frames with half a sample are the callers' to drop.
 */
import { BYTES_PER_SAMPLE, rms, SAMPLE_RATE } from "./pcm.ts";

/** RMS that opens a segment, and RMS that keeps it open, in a silent room. */
const ONSET_RMS = 215;
const SUSTAIN_RMS = 125;
const HANGOVER_MS = 500;
const MAX_SPEECH_MS = 30_000;

/** How fast the noise floor follows the room, a frame at a time: quickly down, so that words after a noise are heard. */
const FLOOR_RISE = 0.03;
const FLOOR_FALL = 0.25;
/** Nobody has to shout over more than this: it lifts the onset to about -29 dBFS. */
const NOISE_CEILING = 450;
/** How far above the room's noise speech begins, and goes on. */
const ONSET_OVER_FLOOR = 2.6;
const SUSTAIN_OVER_FLOOR = 1.6;
/** How fast the floor creeps toward a steady sound that opened a segment. */
const SPEAKING_FLOOR_RISE = 0.04;

/**
 * A level that strays less than this share from its mean, over so many frames, is no speech: fans and rain stray by up to
 * 0.3, spoken sentences by 0.6 and more.
 */
const FLAT_SPREAD = 0.35;
const FLAT_FRAMES = 40;

export interface VadOptions {
  enterRms?: number | null;
  holdRms?: number | null;
  /** Quiet time that ends a segment, counted in frames. */
  hangoverMs?: number | null;
  /** So many quiet frames end it, however long they are. */
  hangoverFrames?: number | null;
  /** A segment is closed after this, whatever it hears. */
  maxSpeechMs?: number | null;
  riseRate?: number | null;
  fallRate?: number | null;
  maxNoiseFloor?: number | null;
  onOpen?: (() => void) | null;
  /** Told how long there was speech, without the dips; 0 for a steady noise. */
  onClose?: ((voicedMs: number) => void) | null;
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
]);

export interface Heard {
  speaking: boolean;
  /** RMS of the frame. */
  level: number;
  /** This frame opened or closed a segment. */
  changed: boolean;
}

/** Of a segment's frame levels: their mean, and the sum of squared distances from it. */
interface Levels {
  frames: number;
  mean: number;
  sq: number;
}

export class VAD {
  speaking = false;
  /** The noise of the room. */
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

  #quietRun = 0;
  #openMs = 0;
  #voicedMs = 0;
  #segment: Levels = { frames: 0, mean: 0, sq: 0 };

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
    this.handlers = { start: options.onOpen || (() => {}), end: options.onClose || (() => {}) };
  }

  /** Of the open segment so far. */
  get voicedMs(): number {
    return this.#voicedMs;
  }

  /** The length is taken from the bytes at 16 kHz unless it is given. */
  process(frame: Uint8Array, frameMs?: number | null): Heard {
    const ms = frameMs ?? frame.byteLength / ((SAMPLE_RATE * BYTES_PER_SAMPLE) / 1000);
    const level = rms(frame);
    const was = this.speaking;
    // the frame is judged against what the room has just become
    if (was) this.#adaptWhileOpen(level);
    else this.#adaptWhileClosed(level);
    if (was) this.#stepOpen(level, ms);
    else if (level >= liftedGate(this.#enterRms, this.ambientRms * ONSET_OVER_FLOOR))
      this.#open(level, ms);
    return { speaking: this.speaking, level, changed: this.speaking !== was };
  }

  /** Back to a silent room, without a word to anybody. */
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
  #adaptWhileOpen(level: number): void {
    foldLevel(this.#segment, level);
    if (level <= this.ambientRms || !isFlat(this.#segment)) return;
    const crept = this.ambientRms * (1 - SPEAKING_FLOOR_RISE) + level * SPEAKING_FLOOR_RISE;
    this.ambientRms = Math.min(this.#maxNoiseFloor, crept);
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
    if (this.#openMs >= this.#maxSpeechMs) this.#close(isFlat(this.#segment) ? 0 : this.#voicedMs);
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
    this.#segment = { frames: 0, mean: 0, sq: 0 };
  }
}

function liftedGate(fixed: number, overFloor: number): number {
  return Math.max(fixed, overFloor);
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
