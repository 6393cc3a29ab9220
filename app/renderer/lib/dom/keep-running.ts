/**
 * NAME     keep-running: starts an audio context again after its output device has failed
 * PURPOSE  The browser suspends the context then, as when a headset goes or the computer wakes up, and never resumes it.
 *          Its microphone would deliver nothing more, without an error.
 * SCOPE    keepRunning
 */
import { sleep } from "./sleep.ts";

const RETRY_MS = 500;

/** While `isWanted` returns false, the context may stay suspended. */
export function keepRunning(context: AudioContext, isWanted = () => true): void {
  let isRetrying = false;
  async function resume(): Promise<void> {
    if (isRetrying) return;
    isRetrying = true;
    while (context.state === "suspended" && isWanted()) {
      context.resume().catch(() => {});
      await sleep(RETRY_MS);
    }
    isRetrying = false;
  }
  context.addEventListener("statechange", () => void resume());
}
