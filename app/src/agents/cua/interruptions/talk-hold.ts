/**
 * NAME     talk-hold: pauses a run while the user talks to Moxel, or dictates
 * PURPOSE  The words may turn out to be "stop", so no step begins before they have been read. Dictated words are typed
 *          before a step can take the keyboard.
 * SCOPE    Exports createTalkHold, one for the process.
 * NOTES    It only delays. It never stops a run, and is never a consent.
 */
import { sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";

/** How long after the keys come up the words may take to be read. */
const KEYS_UP_MS = 3000;
/** How long the user may think between opening the typing box and the first letter, or between two letters. */
const TYPING_MS = 10_000;
const HOLD_MAX_MS = 30_000;
const DICTATION_POLL_MS = 100;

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
  /** Resolves when no hold and no dictation is on, or when `signal` aborts. Null when none is. */
  wait: (signal?: AbortSignal) => Promise<void> | null;
}

/** `isDictating`: dictated words are still to be typed. It must not stay true for ever. */
export function createTalkHold(
  clock: Pick<Clock, "after" | "monotonic">,
  isDictating: () => boolean,
): TalkHold {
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

  async function waitForAll(signal?: AbortSignal): Promise<void> {
    while (!signal?.aborted) {
      if (endsAt !== null) await waitForHold(signal);
      else if (isDictating()) await sleep(clock, DICTATION_POLL_MS, signal).catch(() => {});
      else return;
    }
  }

  function waitForHold(signal?: AbortSignal): Promise<void> {
    return new Promise((resolve) => {
      const wake = (): void => {
        waiting.delete(wake);
        signal?.removeEventListener("abort", wake);
        resolve();
      };
      waiting.add(wake);
      signal?.addEventListener("abort", wake, { once: true });
    });
  }

  return {
    hold: () => endAt(clock.monotonic() + HOLD_MAX_MS),
    keysUp() {
      if (endsAt !== null) endAt(Math.min(endsAt, clock.monotonic() + KEYS_UP_MS));
    },
    typing: () => endAt(Math.max(endsAt ?? 0, clock.monotonic() + TYPING_MS)),
    release,
    held: () => endsAt !== null,
    wait: (signal) => (endsAt === null && !isDictating() ? null : waitForAll(signal)),
  };
}
