/*
 * Checks which words and action the calendar's row gets for each status, and when the current
 * meeting's title takes the place of its note. The functions under test return plain values, so
 * the statuses are built by hand and no page is needed.
 */
import { expect, test } from "vitest";
import { ConnectorsView } from "./connectors-view.ts";

const status = (authStatus: string, available = false, active = false) =>
  ({ ok: true, authStatus, available, active }) as const;

// The `denied` status appears twice: with `available` set it still reads as connected, because
// that flag outranks the word. The unknown word must end in the offer to connect.
test.each([
  { given: null, pill: "Not available", action: undefined },
  { given: { ok: false } as const, pill: "Not available", action: undefined },
  { given: status("unavailable"), pill: "Not available", action: undefined },
  { given: status("denied", true), pill: "Connected", action: undefined },
  { given: status("authorized", true, true), pill: "Watching your calendar", action: undefined },
  { given: status("denied"), pill: "Access denied", action: "open-settings" },
  { given: status("write-only"), pill: "Read access needed", action: "open-settings" },
  { given: status("restricted"), pill: "Restricted", action: undefined },
  { given: status("a new word"), pill: "Not connected", action: "request" },
])("$given reads as $pill", ({ given, pill, action }) => {
  const view = ConnectorsView.calendarView(given);
  expect([view.pill, view.action]).toEqual([pill, action]);
});

test("only a connected calendar names the event on now", () => {
  const now = { ok: true, meeting: { title: "Budget with Priya" } };
  const note = (authStatus: string, event = now) =>
    ConnectorsView.calendarNote(ConnectorsView.calendarView(status(authStatus)), event);
  expect(note("authorized")).toBe("On your calendar now: Budget with Priya.");
  expect(note("denied")).toBe("Turned off in System Settings");
  // A blank title counts as no meeting, so the row keeps its ordinary note.
  expect(note("authorized", { ok: true, meeting: { title: "" } })).toContain("Shows the event");
});
