/**
 * NAME     cost: what a job costs in credits
 * PURPOSE  The card names a limit before the job starts, and the job ends when it is reached.
 * SCOPE    costMicro, creditsOf and creditLimitFor; pure
 */
import { CREDIT_MICRO } from "#main/services/gateway/vocabulary.ts";

/** The list price of `SCREEN_CONTROL.model`, in thousandths of a micro-dollar per token. The gateway uses the same. */
const LANE_RATES = {
  in: 4000,
  out: 20_000,
  cacheRead: 200,
  cacheWrite: 5000,
} as const;

/** What steady work is expected to use. */
const CREDITS_PER_HOUR = 900;
const HOUR_MS = 3_600_000;

export interface TokenCounts {
  input: number;
  output: number;
  cacheRead: number;
  cacheWrite: number;
}

/** Returns micro-dollars, rounded up. */
export function costMicro(usage: Partial<TokenCounts>): number {
  const count = (tokens = 0) => (Number.isFinite(tokens) && tokens > 0 ? tokens : 0);
  const milli =
    count(usage.input) * LANE_RATES.in +
    count(usage.output) * LANE_RATES.out +
    count(usage.cacheRead) * LANE_RATES.cacheRead +
    count(usage.cacheWrite) * LANE_RATES.cacheWrite;
  return Math.ceil(milli / 1000);
}

export function creditsOf(micro: number): number {
  return micro > 0 ? Math.ceil(micro / CREDIT_MICRO) : 0;
}

/** Rounded up to whole hundreds. */
export function creditLimitFor(boxMs: number): number {
  const credits = (boxMs / HOUR_MS) * CREDITS_PER_HOUR;
  return Math.max(100, Math.ceil(credits / 100) * 100);
}
