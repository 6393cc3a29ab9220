/**
 * NAME     levels: converts between decibels and linear gain
 */
export const RATE = 48_000;

export function dbToGain(db: number): number {
  return 10 ** (db / 20);
}

/** Returns minus infinity for silence. */
export function gainToDB(gain: number): number {
  return gain > 0 ? 20 * Math.log10(gain) : -Infinity;
}
