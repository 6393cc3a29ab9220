/**
 * NAME     echo-detect: whether the microphone hears the computer's own speakers
 * PURPOSE  in a call without headphones, the far side's words are not taken for the user's
 * SCOPE    EchoDetect, one per meeting capture
 * NOTES    compares loudness only: cheaper than cancelling the echo, and enough to say whether there is one
 */
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { rms } from "./pcm.ts";

/** The length of frame that the thresholds are meant for. */
export const ENVELOPE_WINDOW_MS = 50;
/** How many frames of the system's sound are remembered. */
export const HISTORY_FRAMES = 40;
/** Two levels are alike when the quieter is more than this share of the louder. */
export const CORRELATION_THRESHOLD = 0.7;
/** Anything quieter cannot be judged. */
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
