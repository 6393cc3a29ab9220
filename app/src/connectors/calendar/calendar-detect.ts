/**
 * NAME     calendar-detect: reads the meeting under way from the computer's calendar
 * PURPOSE  It names a call and the people invited. It never starts anything.
 * SCOPE    createCalendarDetector, for the call watch and the calendar's channels
 * NOTES    Only macOS has a calendar to read. Elsewhere everything answers "unavailable".
 */
import type { AddonLoad } from "#main/platform/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { isRecord } from "#main/shared/values.ts";
import { type Meeting, pickMeeting } from "./pick-meeting.ts";

const POLL_INTERVAL_MS = 60_000;
/** How far the calendar is read before and after now. It must cover the early joiners. */
const WINDOW_MS = 1_200_000;

interface Deps {
  clock: Pick<Clock, "now" | "every">;
  loadAddon: () => AddonLoad;
  /** A meeting is under way that was not when the calendar was last read. */
  onMeeting: (meeting: Meeting) => void;
  /** The meeting that was last announced is over, or the calendar can no longer be read. */
  onMeetingEnded: () => void;
}

export interface CalendarAccess {
  ok: boolean;
  authorized: boolean;
  status: string;
  error?: string;
}

export interface CalendarDetector {
  /** The calendar can be read. */
  readonly available: () => boolean;
  readonly authStatus: () => string;
  readonly active: () => boolean;
  /** Shows the system's question. It does so only once. */
  readonly requestAccess: () => Promise<CalendarAccess>;
  readonly start: () => void;
  readonly stop: () => void;
  readonly getCurrentMeeting: (options?: { joinHost?: string; now?: number }) => Meeting | null;
}

export function createCalendarDetector({
  clock,
  loadAddon,
  onMeeting,
  onMeetingEnded,
}: Deps): CalendarDetector {
  let loaded: unknown = null;
  let stopPolling: (() => void) | null = null;
  let announced = "";

  /** Calls one of the addon's functions. Returns undefined if that is not possible. */
  function call(name: "probe" | "requestAccess" | "getEvents", ...args: number[]): unknown {
    return attempt(() => {
      loaded ??= loadAddon().addon;
      const method: unknown = isRecord(loaded) ? loaded[name] : undefined;
      return typeof method === "function" ? Reflect.apply(method, loaded, args) : undefined;
    });
  }

  function probe(): { authorized: boolean; status: string } {
    const answer = call("probe");
    const { authorized, status } = isRecord(answer) ? answer : {};
    return {
      authorized: authorized === true,
      status: typeof status === "string" && status ? status : "unavailable",
    };
  }

  function getCurrentMeeting({
    joinHost = "",
    now = clock.now(),
  }: { joinHost?: string; now?: number } = {}): Meeting | null {
    const events = call("getEvents", WINDOW_MS);
    return Array.isArray(events) ? pickMeeting(events, { now, joinHost }) : null;
  }

  function poll(): void {
    const meeting = getCurrentMeeting();
    // A link that is added or replaced shortly before the meeting is announced, too.
    const identity = meeting ? `${meeting.title}|${meeting.startDate}|${meeting.url}` : "";
    if (identity === announced) return;
    if (!meeting) return forgetAnnounced();
    announced = identity;
    onMeeting(meeting);
  }

  function forgetAnnounced(): void {
    const wasAnnounced = announced !== "";
    announced = "";
    if (wasAnnounced) onMeetingEnded();
  }

  return {
    getCurrentMeeting,
    available: () => probe().authorized,
    authStatus: () => probe().status,
    active: () => stopPolling !== null,
    async requestAccess() {
      const refused = (error: string): CalendarAccess => ({
        ok: false,
        authorized: false,
        status: probe().status,
        error,
      });
      const asked = call("requestAccess");
      if (asked === undefined) return refused("unavailable");
      try {
        const answer = await Promise.resolve(asked);
        if (!isRecord(answer)) return refused("request-failed");
        const { error } = answer;
        return {
          ok: answer["ok"] === true,
          ...probe(),
          ...(typeof error === "string" && { error }),
        };
      } catch {
        return refused("request-failed");
      }
    },
    start() {
      if (stopPolling) return;
      stopPolling = clock.every(POLL_INTERVAL_MS, poll);
      poll();
    },
    stop() {
      stopPolling?.();
      stopPolling = null;
      forgetAnnounced();
    },
  };
}
