/**
 * NAME     echo-detect: detects whether the microphone picks up the computer's speakers
 * PURPOSE  In a call without headphones, the far side's speech must not be attributed to the user.
 * SCOPE    EchoDetect, one per meeting capture.
 * NOTES    Compares loudness only, which is cheaper than echo cancellation and enough for detection.
 */
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { rms } from "./pcm.ts";

/** The frame length that the thresholds assume. */
export const ENVELOPE_WINDOW_MS = 50;
/** Number of system audio frames kept. */
export const HISTORY_FRAMES = 40;
/** Two levels are alike when the quieter is more than this share of the louder. */
export const CORRELATION_THRESHOLD = 0.7;
/** Quieter system audio is ignored. */
export const MIN_SYSTEM_RMS = 200;

const RECENT_MS = 2000;
const SILENCE = new Uint8Array();

export class EchoDetect {
  readonly #clock: Pick<Clock, "now">;
  #history: { rms: number; time: number }[] = [];

  constructor(clock: Pick<Clock, "now"> = systemClock) {
    this.#clock = clock;
  }

  pushSystemFrame(frame: Uint8Array | null | undefined): void {
    this.#history.push({ rms: rms(frame ?? SILENCE), time: this.#clock.now() });
    if (this.#history.length > HISTORY_FRAMES) this.#history.shift();
  }

  isEcho(micFrame: Uint8Array | null | undefined): boolean {
    const heard = rms(micFrame ?? SILENCE);
    if (heard < MIN_SYSTEM_RMS) return false;
    const now = this.#clock.now();
    const recent = this.#history.filter(({ time }) => now - time < RECENT_MS);
    if (recent.length === 0) return false;
    const played = recent.reduce((sum, frame) => sum + frame.rms, 0) / recent.length;
    if (played < MIN_SYSTEM_RMS) return false;
    return Math.min(heard, played) / Math.max(heard, played) > CORRELATION_THRESHOLD;
  }

  reset(): void {
    this.#history = [];
  }
}
