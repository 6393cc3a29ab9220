/**
 * NAME     talk-hold: pauses a run while the user holds the talk keys
 * PURPOSE  The words may turn out to be "stop", so no step begins before they have been read.
 * SCOPE    Exports createTalkHold, one for the process.
 * NOTES    It only delays. It never stops a run, and is never a consent.
 */
import type { Clock } from "#main/shared/clock.ts";

/** How long after the keys come up the words may take to be read. */
const KEYS_UP_MS = 3000;
/** How long the user may think between opening the typing box and the first letter, or between two letters. */
const TYPING_MS = 10_000;
const HOLD_MAX_MS = 30_000;

export interface TalkHold {
  /** The talk keys went down. */
  hold: () => void;
  /** The talk keys came up, and the words are being read. */
  keysUp: () => void;
  /** The user has opened the typing box or typed a letter. A step could take the keyboard to its own app. */
  typing: () => void;
  /** The words were not a stop, or the turn has ended. */
  release: () => void;
  held: () => boolean;
  /** Resolves when the hold ends or `signal` aborts. Null when no hold is on. */
  wait: (signal?: AbortSignal) => Promise<void> | null;
}

export function createTalkHold(clock: Pick<Clock, "after" | "monotonic">): TalkHold {
  let endsAt: number | null = null;
  let cancelTimer = () => {};
  const waiting = new Set<() => void>();

  function endAt(time: number): void {
    cancelTimer();
    endsAt = time;
    cancelTimer = clock.after(time - clock.monotonic(), release);
  }

  function release(): void {
    cancelTimer();
    endsAt = null;
    const woken = [...waiting];
    waiting.clear();
    for (const wake of woken) wake();
  }

  return {
    hold: () => endAt(clock.monotonic() + HOLD_MAX_MS),
    keysUp() {
      if (endsAt !== null) endAt(Math.min(endsAt, clock.monotonic() + KEYS_UP_MS));
    },
    typing: () => endAt(Math.max(endsAt ?? 0, clock.monotonic() + TYPING_MS)),
    release,
    held: () => endsAt !== null,
    wait(signal) {
      if (endsAt === null) return null;
      if (signal?.aborted) return Promise.resolve();
      return new Promise((resolve) => {
        const wake = (): void => {
          waiting.delete(wake);
          signal?.removeEventListener("abort", wake);
          resolve();
        };
        waiting.add(wake);
        signal?.addEventListener("abort", wake, { once: true });
      });
    },
  };
}
