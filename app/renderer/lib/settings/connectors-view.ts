/**
 * NAME     connectors-view: what the calendar's row says, and the one action that helps
 * PURPOSE  Each state has its own words, so that colour never carries the meaning alone.
 * SCOPE    ConnectorsView. Pure.
 */
import type { CalendarNow, CalendarStatus } from "#bridge/types/calendar.ts";

/**
 * `calendarView` builds this from the status alone. The current meeting is brought in separately
 * by `calendarNote`, which reads `state` and `note`.
 */
export interface CalendarRowView {
  state: "idle" | "on" | "warn";
  pill: string;
  /** The line under the label. */
  note: string;
  /** Raises the system's prompt, or opens its settings. */
  action?: "request" | "open-settings";
  /**
   * Present exactly when `action` is.
   */
  actionLabel?: string;
}

const WHAT_IT_DOES = "Shows the event on now and its join link";
/**
 * `as const` keeps the action as its literal type. Widened to a string, it would no longer fit
 * `CalendarRowView` when spread into a result.
 */
const OPEN = { action: "open-settings", actionLabel: "Open Settings…" } as const;

export const CAL_ABOUT =
  "Reads the event on now from this Mac’s calendar for its title, join link and the names of the people invited. When you record that meeting, those names go with the transcript so the summary can suggest who spoke, and you confirm each one. Email addresses and the rest of your calendar never leave this Mac.";

export function calendarView(status: CalendarStatus | null): CalendarRowView {
  // Comes first so that a null or failed answer is out of the way before the fields of a good one
  // are read.
  if (!status?.ok || status.authStatus === "unavailable")
    return { state: "idle", pill: "Not available", note: WHAT_IT_DOES };
  // Either sign is enough, and this is asked before the switch: a status of `denied` with
  // `available` true gives "Connected", not "Access denied".
  if (status.available || status.authStatus === "authorized") {
    const pill = status.active ? "Watching your calendar" : "Connected";
    return { state: "on", pill, note: WHAT_IT_DOES };
  }
  switch (status.authStatus) {
    case "denied":
      return {
        state: "warn",
        pill: "Access denied",
        note: "Turned off in System Settings",
        ...OPEN,
      };
    case "write-only":
      return {
        state: "warn",
        pill: "Read access needed",
        note: "Needs full access in System Settings",
        ...OPEN,
      };
    // The one warning without an action, so the row has nothing to offer here.
    case "restricted":
      return {
        state: "warn",
        pill: "Restricted",
        note: "Blocked by a device profile or parental control",
      };
    // Takes in each status not named above, including words this code doesn't know, and offers the
    // system's prompt.
    default:
      return {
        state: "warn",
        pill: "Not connected",
        note: WHAT_IT_DOES,
        action: "request",
        actionLabel: "Connect…",
      };
  }
}

export function calendarNote(view: CalendarRowView, now: CalendarNow | null): string {
  // Falls back to the view's own note when the calendar isn't connected, the reading is null or
  // failed, there is no meeting, or its title is blank.
  const title = view.state === "on" && now?.ok ? now.meeting?.title : "";
  return title ? `On your calendar now: ${title}.` : view.note;
}

export const ConnectorsView = Object.freeze({ calendarView, calendarNote, CAL_ABOUT });
