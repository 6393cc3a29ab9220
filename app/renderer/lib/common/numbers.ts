/**
 * NAME     numbers: small sums that several features need
 * SCOPE    Pure.
 */

/** The mean of the two middle values for an even count, and 0 for none. */
export function median(values: ArrayLike<number>): number {
  const sorted = Float64Array.from(values).sort();
  const middle = sorted.length / 2;
  return ((sorted[Math.ceil(middle) - 1] ?? 0) + (sorted[Math.floor(middle)] ?? 0)) / 2;
}

/** Rounds to three decimals, such as seconds to milliseconds. */
export function round3(value: number): number {
  return Math.round(value * 1000) / 1000;
}
