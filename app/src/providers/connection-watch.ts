/**
 * NAME     connection-watch: gives up a model call whose connection is lost
 * PURPOSE  After a change of network no answer can arrive, and the request itself would fail only minutes later.
 * SCOPE    watchConnection, for answers and for the steps of a task
 */
import { unreachable } from "#main/services/gateway/errors.ts";
import type { Clock } from "#main/shared/clock.ts";

/** A model may think for long before its first word, and until then there may be no keep-alives. */
const UNANSWERED_MS = 120_000;

export interface ConnectionWatch {
  /** For the call: aborted by the caller, or when the call is given up. */
  readonly signal: AbortSignal;
  readonly giveUp: () => void;
  /** Returns a function that ends the limit. */
  readonly giveUpAfter: (ms: number) => () => void;
  /** The call was given up, and not aborted by the caller. */
  readonly isLost: () => boolean;
  /** Resolves as `call` does. Rejects with a network error if there is no answer in time. */
  readonly answerTo: <T>(call: Promise<T>) => Promise<T>;
}

export function watchConnection(
  clock: Pick<Clock, "after">,
  aborted: AbortSignal | undefined,
): ConnectionWatch {
  const lost = new AbortController();
  const giveUp = () => lost.abort();
  const giveUpAfter = (ms: number) => clock.after(ms, giveUp);
  const isLost = () => lost.signal.aborted && !aborted?.aborted;
  return {
    signal: aborted ? AbortSignal.any([aborted, lost.signal]) : lost.signal,
    giveUp,
    giveUpAfter,
    isLost,
    async answerTo(call) {
      const endLimit = giveUpAfter(UNANSWERED_MS);
      try {
        return await call;
      } catch (error) {
        throw isLost() ? unreachable({ cause: error, stage: "unknown" }) : error;
      } finally {
        endLimit();
      }
    },
  };
}
