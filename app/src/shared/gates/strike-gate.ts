/**
 * NAME     strike-gate: pauses a lane that keeps failing
 * PURPOSE  An invalid key or a hanging reader is reported once, not retried on every tick.
 * SCOPE    Exports createStrikeGate. Its owner resets it when the user has fixed the cause.
 */
export interface Strike {
  paused: boolean;
  /** True on the failure that paused the lane: the moment to tell the user. */
  justPaused: boolean;
  cause: string;
}

export interface StrikeGate {
  noteFailure(cause?: string): Strike;
  noteSuccess(): void;
  reset(): void;
  paused(): boolean;
  /** Returns the cause of the latest failure, also while paused. */
  cause(): string;
  /** Failures in a row. */
  strikes(): number;
}

const DEFAULT_STRIKES = 3;

export function createStrikeGate({ maxStrikes }: { maxStrikes?: number } = {}): StrikeGate {
  const cap = Math.max(1, Number(maxStrikes) || DEFAULT_STRIKES);
  let strikes = 0;
  let paused = false;
  let cause = "";

  function reset(): void {
    strikes = 0;
    paused = false;
    cause = "";
  }
  return {
    noteFailure(why = "") {
      cause = why;
      if (paused) return { paused, justPaused: false, cause };
      strikes += 1;
      paused = strikes >= cap;
      return { paused, justPaused: paused, cause };
    },
    noteSuccess: reset,
    reset,
    paused: () => paused,
    cause: () => cause,
    strikes: () => strikes,
  };
}
