/**
 * NAME     session-rows: the rows of the list of saved discussions
 * PURPOSE  Words a discussion's date by calendar days, and offers to delete an unreadable one only if it is damaged.
 * SCOPE    sessionWhen and sessionRow. Pure.
 */
import type { SessionSummary } from "#bridge/types/notes.ts";
import { attempt } from "../common/attempt.ts";

const DAY_MS = 86_400_000;
/** An unreadable record's time comes from its file name, which is in UTC but does not say so. */
const WITHOUT_ZONE = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d$/;

export interface WhenOptions {
  now?: number | Date;
  locale?: string;
  timeZone?: string;
}

export interface SessionRow {
  title: string;
  when: string;
  opens: boolean;
  actions: readonly ("copy" | "delete")[];
}

/** Returns "Today, 10:30 AM" or "Oct 28, 2025, 2:05 PM", and "" for what is no date. */
export function sessionWhen(
  value: string | Date | null | undefined,
  options: WhenOptions = {},
): string {
  const date = new Date(
    typeof value === "string" && WITHOUT_ZONE.test(value) ? `${value}Z` : (value ?? ""),
  );
  if (Number.isNaN(date.getTime())) return "";
  return attempt(() => formatWhen(date, options))?.replace(/[\u202f\u00a0]/g, " ") ?? "";
}

export function sessionRow(
  { createdAt, title = "", unreadable, locked }: Partial<SessionSummary> = {},
  options?: WhenOptions,
): SessionRow {
  const when = sessionWhen(createdAt, options);
  if (unreadable) {
    const actions = locked ? [] : (["delete"] as const);
    return { title: "Couldn’t open this discussion", when, opens: false, actions };
  }
  return { title, when, opens: true, actions: ["copy", "delete"] };
}

function formatWhen(date: Date, { now = Date.now(), locale, timeZone }: WhenOptions): string {
  const time = { hour: "numeric", minute: "2-digit", timeZone } as const;
  const [then, today] = [calendarDay(date, timeZone), calendarDay(new Date(now), timeZone)];
  const daysBack = today.day - then.day;
  if (daysBack === 0 || daysBack === 1) {
    const word = new Intl.RelativeTimeFormat(locale, { numeric: "auto" }).format(-daysBack, "day");
    return `${word.charAt(0).toLocaleUpperCase(locale)}${word.slice(1)}, ${date.toLocaleTimeString(locale, time)}`;
  }
  const year = then.year === today.year ? undefined : "numeric";
  return date.toLocaleString(locale, { ...time, month: "short", day: "numeric", year });
}

function calendarDay(date: Date, timeZone: string | undefined): { day: number; year: number } {
  const [month = NaN, day = NaN, year = NaN] = date
    .toLocaleDateString("en-US", { timeZone })
    .split("/")
    .map(Number);
  return { day: Date.UTC(year, month - 1, day) / DAY_MS, year };
}
