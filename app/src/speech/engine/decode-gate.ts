/**
 * NAME     decode-gate: bounds and orders the on-device decodes of a meeting
 * PURPOSE  Two busy channels cannot start a pile of decoder processes, and finals go before provisional passes.
 * SCOPE    Exports createDecodeGate. Every caller that is let through must release exactly once.
 */
import type { Clock } from "#main/shared/clock.ts";

export const DECODE_PRIORITY = { final: 0, interim: 1 } as const;
const MAX_CONCURRENT_DECODES = 2;
/** A waiter is let through after this long, even if no slot came free. */
export const DECODE_TIMEOUT_MS = 30_000;

export interface DecodeGate {
  acquire(priority: number): Promise<void>;
  release(): void;
  /** Lets every waiter through, so that none stays blocked after its capture has ended. */
  drain(): void;
}

interface Waiter {
  priority: number;
  admit(): void;
}

export function createDecodeGate(clock: Pick<Clock, "after">): DecodeGate {
  let holders = 0;
  const waiters: Waiter[] = [];

  return {
    acquire(priority) {
      if (holders < MAX_CONCURRENT_DECODES) {
        holders++;
        return Promise.resolve();
      }
      return new Promise((resolve) => {
        const waiter: Waiter = {
          priority,
          admit() {
            cancelEscape();
            waiters.splice(waiters.indexOf(waiter), 1);
            holders++;
            resolve();
          },
        };
        const cancelEscape = clock.after(DECODE_TIMEOUT_MS, () => waiter.admit());
        waiters.push(waiter);
        waiters.sort((a, b) => a.priority - b.priority);
      });
    },
    release() {
      holders--;
      if (holders < MAX_CONCURRENT_DECODES) waiters[0]?.admit();
    },
    drain() {
      while (waiters[0]) waiters[0].admit();
    },
  };
}
