/**
 * NAME     utc-time: turns the parts of a written date into a time
 * PURPOSE  Date rolls 30 February over into March. A date that does not exist is refused here instead.
 */
export interface DateParts {
  year: number;
  /** 1 to 12. */
  month: number;
  day: number;
  hour: number;
  minute: number;
  /** 60 is a leap second, and counts as the first second of the next minute. */
  second: number;
  millisecond: number;
}

/** Milliseconds since 1970, or null for a date that does not exist. */
export function utcTime(parts: DateParts): number | null {
  const { year, month, day, hour, minute, second, millisecond } = parts;
  if (hour > 23 || minute > 59 || second > 60) return null;
  const date = new Date(0);
  date.setUTCFullYear(year, month - 1, day);
  if (date.getUTCMonth() !== month - 1 || date.getUTCDate() !== day) return null;
  return date.setUTCHours(hour, minute, second, millisecond);
}

/** The milliseconds of a written fraction of a second. Further digits are cut, never rounded. */
export function millisecondsOf(fraction: string): number {
  return Number(fraction.slice(0, 3).padEnd(3, "0"));
}
