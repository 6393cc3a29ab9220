/**
 * NAME     barge-in: detects by loudness that the user is speaking over Moxel
 * PURPOSE  Needs no recogniser, so it can react within three frames.
 * SCOPE    BargeInDetector, rmsEnergy.
 * NOTES    No caller yet.
 */
import { EventEmitter } from "node:events";

const ENERGY_THRESHOLD = 0.015;
const CONSECUTIVE_FRAMES = 3;
const COOLDOWN_MS = 500;

/** A zero keeps the default. */
interface Options {
  threshold?: number;
  consecutiveFrames?: number;
  cooldownMs?: number;
  now?: () => number;
}

export class BargeInDetector extends EventEmitter<{ "barge-in": [{ energy: number }] }> {
  readonly #options: Options;
  #isArmed = false;
  #loudFrames = 0;
  #lastAt = 0;

  constructor(options: Options = {}) {
    super();
    this.#options = options;
  }

  get isArmed(): boolean {
    return this.#isArmed;
  }

  arm(): void {
    this.#isArmed = true;
    this.#loudFrames = 0;
  }

  disarm(): void {
    this.#isArmed = false;
    this.#loudFrames = 0;
  }

  /** Returns true if this frame flags a barge-in. */
  feedAudio(frame: Float32Array): boolean {
    if (!this.#isArmed) return false;
    const { threshold, consecutiveFrames, cooldownMs, now = Date.now } = this.#options;
    const energy = rmsEnergy(frame);
    const isLoud = energy >= (threshold || ENERGY_THRESHOLD);
    this.#loudFrames = Math.max(0, this.#loudFrames + (isLoud ? 1 : -1));
    if (this.#loudFrames < (consecutiveFrames || CONSECUTIVE_FRAMES)) return false;
    if (now() - this.#lastAt < (cooldownMs || COOLDOWN_MS)) return false;
    this.#lastAt = now();
    this.#loudFrames = 0;
    this.emit("barge-in", { energy });
    return true;
  }
}

export function rmsEnergy(samples: Float32Array): number {
  const sum = samples.reduce((total, sample) => total + sample * sample, 0);
  return samples.length === 0 ? 0 : Math.sqrt(sum / samples.length);
}
