/**
 * NAME     calendar-bridge: the macOS calendar addon, with the events of a JSON file
 * PURPOSE  Journeys have a meeting in the calendar.
 * SCOPE    offerCalendar, before the app boots, when OTTERVALE_CALENDAR names the file. With OTTERVALE_CALENDAR_ALLOWED
 *          the user has allowed it in an earlier run.
 */
import { readFileSync } from "node:fs";
import { offerAddon } from "./native-addon.ts";

export function offerCalendar(file: string): void {
  let status = process.env["OTTERVALE_CALENDAR_ALLOWED"] ? "authorized" : "not-determined";
  const probe = () => ({ authorized: status === "authorized", status });
  offerAddon("calendar_bridge", {
    probe,
    requestAccess() {
      status = "authorized";
      return Promise.resolve({ ok: true, ...probe() });
    },
    getEvents(windowMs: number): unknown[] {
      if (status !== "authorized") return [];
      const events: unknown = JSON.parse(readFileSync(file, "utf8"));
      const near = (event: { startDate: string; endDate: string }) =>
        Date.parse(event.startDate) <= Date.now() + windowMs &&
        Date.parse(event.endDate) >= Date.now() - windowMs;
      return Array.isArray(events) ? events.filter(near) : [];
    },
  });
}
