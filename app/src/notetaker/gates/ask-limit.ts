/**
 * NAME     ask-limit: spaces and caps the questions about one discussion
 * PURPOSE  The box answers questions about the discussion and never becomes a free chat.
 * SCOPE    createAskLimit; every discussion has its own.
 */
const MAX_ASKS = 20;
const COOLDOWN_MS = 4000;

export type AskVerdict = { ok: true } | { ok: false; reason: "cooldown" | "cap" };

export interface AskLimit {
  /** Counts a question asked at `at`, unless it is refused. */
  take(at: number): AskVerdict;
  reset(): void;
}

export function createAskLimit({ max = MAX_ASKS, cooldownMs = COOLDOWN_MS } = {}): AskLimit {
  let count = 0;
  let lastAt = -Infinity;
  return {
    take(at) {
      if (at - lastAt < cooldownMs) return { ok: false, reason: "cooldown" };
      if (count >= max) return { ok: false, reason: "cap" };
      count += 1;
      lastAt = at;
      return { ok: true };
    },
    reset() {
      count = 0;
      lastAt = -Infinity;
    },
  };
}
