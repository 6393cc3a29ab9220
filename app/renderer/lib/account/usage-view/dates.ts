/**
 * NAME     dates: the Usage page's dates and reset lines
 * PURPOSE  Days are calendar days of the display time zone, so daylight saving never shifts them.
 * SCOPE    Pure, given `now`.
 */
export const DAY_MS = 86_400_000;

export interface DisplayOptions {
  now?: Date | number | undefined;
  locale?: string;
  timeZone?: string;
}

/**
 * Numbers are read as epoch milliseconds. The type check comes first because new Date(null) would
 * give 1970 instead of no date.
 */
export function dateOf(value: unknown): Date | null {
  if (typeof value !== "string" && typeof value !== "number" && !(value instanceof Date))
    return null;
  const date = new Date(value);
  return Number.isNaN(date.getTime()) ? null : date;
}

/**
 * Takes the calendar date in the given zone and counts it as whole days since 1970, so two results
 * can be subtracted. 23:30 on 1 May and 00:30 on 2 May differ by 1 although only an hour apart.
 */
export function dayNumber(date: Date, { timeZone }: DisplayOptions = {}): number {
  const parts = new Intl.DateTimeFormat("en-US", {
    timeZone,
    year: "numeric",
    month: "numeric",
    day: "numeric",
  }).formatToParts(date);
  const part = (type: string) => Number(parts.find((it) => it.type === type)?.value);
  return Math.round(Date.UTC(part("year"), part("month") - 1, part("day")) / DAY_MS);
}

export function shortDate(date: Date, { locale, timeZone }: DisplayOptions): string {
  return date.toLocaleDateString(locale, { timeZone, month: "short", day: "numeric" });
}

export function timeOfDay(date: Date, { locale, timeZone }: DisplayOptions): string {
  return date.toLocaleTimeString(locale, {
    timeZone,
    hour: "numeric",
    minute: "2-digit",
    hour12: true,
  });
}

export function formatResets(date: unknown, now: unknown, options: DisplayOptions = {}): string {
  const reset = dateOf(date);
  if (!reset) return "";
  const days = dayNumber(reset, options) - dayNumber(dateOf(now) ?? new Date(), options);
  if (days <= 0) return `Resets today at ${timeOfDay(reset, options)}`;
  return days === 1 ? "Resets tomorrow" : `Resets in ${days} days`;
}

/**
 * A period from 1 June to 1 July, both midnight UTC, reads "Jun 1 to Jun 30" in en-US with the UTC
 * zone.
 */
export function formatPeriod(
  period: Record<string, unknown>,
  resetsAt: unknown,
  now: unknown,
  options: DisplayOptions = {},
): string {
  const start = dateOf(period["start"]);
  const end = dateOf(period["end"]);
  // The end is exclusive.
  const span =
    start &&
    end &&
    `${shortDate(start, options)} to ${shortDate(new Date(end.getTime() - 1), options)}`;
  // A missing start or end drops the span and a missing reset gives an empty string; filtering
  // both leaves no stray separator.
  return [span, formatResets(dateOf(resetsAt) ?? end, now, options)].filter(Boolean).join(" · ");
}
