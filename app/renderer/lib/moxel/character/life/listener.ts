/**
 * NAME     listener: follows the user's voice while Moxel listens
 * PURPOSE  Moxel nods once in the pause after a run of speech, as a person does.
 * SCOPE    Exports Listener, for the core.
 */
import { clamp } from "#page/lib/common/geometry.ts";
import { LISTEN } from "./tables.ts";

export class Listener {
  #level = 0;
  #smoothed = 0;
  #isSpeaking = false;
  #runStart: number | null = null;
  #quietSince: number | null = null;
  #lastNodAt = -Infinity;

  /** The smoothed level, within 0..1. */
  get level(): number {
    return this.#smoothed;
  }

  hear(level: number, isSpeaking: boolean, now: number): void {
    this.#level = clamp(level, 0, 1);
    this.#isSpeaking = isSpeaking;
    if (!isSpeaking || this.#level < LISTEN.quietLevel) return;
    this.#runStart ??= now;
    this.#quietSince = null;
  }

  resetRun(): void {
    this.#runStart = this.#quietSince = null;
  }

  follow(dtMs: number): void {
    this.#smoothed += (this.#level - this.#smoothed) * (1 - Math.exp(-dtMs / LISTEN.levelMs));
  }

  /** Returns true when a nod is due, which ends the run. */
  takeNod(t: number): boolean {
    const isQuiet = !this.#isSpeaking || this.#smoothed < LISTEN.quietLevel;
    if (!isQuiet || this.#runStart === null) {
      this.#quietSince = null;
      return false;
    }
    this.#quietSince ??= t;
    const isDue =
      this.#quietSince - this.#runStart >= LISTEN.runMs &&
      t - this.#quietSince >= LISTEN.pauseMs + LISTEN.waitMs &&
      t - this.#lastNodAt >= LISTEN.nodGapMs;
    if (!isDue) return false;
    this.#lastNodAt = t;
    this.resetRun();
    return true;
  }
}
