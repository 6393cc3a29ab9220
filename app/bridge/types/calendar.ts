/**
 * NAME     calendar: the computer's calendar, as reported to the Settings window
 * PURPOSE  The page shows whether the calendar can be read, and the event on now.
 * SCOPE    Types only, with no imports, since both pages and the main process use them.
 */
export type CalendarStatus =
  | {
      ok: true;
      /** The calendar can be read. */
      available: boolean;
      /** The operating system's word for the grant; "unavailable" where there is no calendar to read. */
      authStatus: string;
      /** The calendar is read regularly. */
      active: boolean;
    }
  | { ok: false };

/** The event under way, or about to begin. Its title is empty if it has none. */
export interface CalendarNow {
  ok: boolean;
  meeting: { title: string } | null;
}
