/**
 * NAME     watchdog: ends a recording that the user has forgotten
 * PURPOSE  Notes end after 8 minutes without speech, and after two hours.
 * SCOPE    createWatchdog; it runs for the life of the process.
 */
import type { AutoEndReason } from "#bridge/types/notes.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { overMaxLength } from "../gates/call-watch.ts";
import { computeAutoStop } from "../gates/silence-stop.ts";

const TICK_MS = 30_000;

export interface Watchdog {
  /** Someone has begun to speak, on either side. */
  noteSpeech(): void;
  /** Call at every start and stop, or the next recording inherits this one's times. */
  reset(): void;
}

export function createWatchdog(deps: {
  clock: Pick<Clock, "now" | "every">;
  capturing: () => boolean;
  end: (reason: AutoEndReason) => void;
}): Watchdog {
  const { clock, capturing, end } = deps;
  let startedAt = 0;
  let lastSpeechAt = 0;

  function tick(): void {
    const now = clock.now();
    const isOn = capturing();
    startedAt = isOn ? startedAt || now : 0;
    if (overMaxLength(startedAt, now)) return end("max-length");
    const action = computeAutoStop({ capturing: isOn, lastSpeechAt, now });
    if (action === "reset") lastSpeechAt = 0;
    if (action === "arm") lastSpeechAt = now;
    if (action === "stop") end("silence");
  }

  clock.every(TICK_MS, () => attempt(tick));
  return {
    noteSpeech: () => void (lastSpeechAt = clock.now()),
    reset() {
      startedAt = 0;
      lastSpeechAt = 0;
    },
  };
}
