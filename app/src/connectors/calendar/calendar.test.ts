import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { type CalendarDetector, createCalendarDetector } from "./calendar-detect.ts";
import { extractMeetingUrl, safeJoinUrl } from "./join-link.ts";
import { type Meeting, pickMeeting } from "./pick-meeting.ts";

const NOW = Date.UTC(2026, 2, 4, 10);
const ME = { name: "Ada", accepted: true, isCurrentUser: true };
const ANA = { name: "Ana Lima", accepted: true };

/** Times are in minutes from now. */
const event = (title: string, from: number, to: number, more: object = {}) => ({
  title,
  startDate: new Date(NOW + 60_000 * from).toISOString(),
  endDate: new Date(NOW + 60_000 * to).toISOString(),
  attendees: [ME, ANA],
  ...more,
});

test.each([
  ["starts in 15 minutes", [event("soon", 15, 30)], "soon"],
  ["starts in 16 minutes, or has ended", [event("later", 16, 30), event("over", -30, -0.1)], null],
  [
    "the next one, once this ends in 4 minutes",
    [event("this", -30, 4), event("next", 3, 30)],
    "next",
  ],
  ["this one, while it has 6 minutes left", [event("this", -30, 6), event("next", 3, 30)], "this"],
  [
    "a meeting before a focus block",
    [event("focus", -1, 30, { attendees: [ME] }), event("meeting", -20, 30)],
    "meeting",
  ],
  [
    "a focus block before a meeting that was not accepted",
    [
      event("declined", -1, 30, { attendees: [{ ...ME, accepted: false }, ANA] }),
      event("focus", -20, 30, { attendees: [] }),
    ],
    "focus",
  ],
  [
    "the one on the call's site before any other",
    [event("accepted", -1, 30), event("call", -40, 30, { url: "https://us02web.zoom.us/j/1" })],
    "call",
  ],
  [
    "no all-day event",
    [event("holiday", -60, 60, { isAllDay: true }), null, { title: "no dates" }],
    null,
  ],
])("picks %s", (_name, events, title) => {
  expect(pickMeeting(events, { now: NOW, joinHost: "zoom.us" })?.title ?? null).toBe(title);
});

test("an address is never given as a person's name", () => {
  const attendees = [{ name: "ben@example.org" }, ANA];
  const meeting = pickMeeting([event("m", 0, 30, { attendees, organizer: "ana@example.org" })], {
    now: NOW,
  });
  expect(meeting).toMatchObject({ organizer: null, attendees: [{ accepted: false }, ANA] });
  expect(meeting?.attendees[0]).not.toHaveProperty("name");
});

test.each([
  ["https://zoom.us:443/j/1", "zoom.us"],
  ["http://zoom.us/j/1", null],
  ["https://ada:secret@zoom.us/j/1", null],
  ["https://zoom.us:8443/j/1", null],
  ["https://0x7f.1/j", null],
  ["https://[::1]/j", null],
  ["https://xn--zom-rna.us/j/1", null],
  ["https://localhost/j", null],
  ["https://zoom.us./j", null],
  ["https://zo\tom.us/j", null],
  [`https://zoom.us/${"x".repeat(2040)}`, null],
])("the host of the join link %j is %j", (link, host) => {
  expect(safeJoinUrl(link)?.host ?? null).toBe(host);
});

test.each([
  'Room 2, or "https://zoom.us/j/1", as usual',
  "Room 2 (https://zoom.us/j/1).",
  "https://zoom.us/j/1",
])("finds the link in the location %j", (location) => {
  expect(extractMeetingUrl({ url: "zoom", location })?.url).toBe("https://zoom.us/j/1");
});

test("a meeting is announced once, and a new title or link again; an addon that throws has no meeting", async () => {
  const clock = createTestClock(NOW);
  let events = () => [event("Planning", 0, 30)];
  const addon = {
    probe: () => ({ authorized: true, status: "authorized" }),
    getEvents: () => events(),
  };
  const onMeeting = vi.fn<(meeting: Meeting) => void>();
  const detector = createCalendarDetector({
    clock,
    onMeeting,
    onMeetingEnded() {},
    loadAddon: () => ({ addon, error: null }),
  });
  detector.start();
  await clock.advance(120_000);
  events = () => [event("Release planning", 0, 30)];
  await clock.advance(60_000);
  const url = "https://zoom.us/j/2";
  events = () => [event("Release planning", 0, 30, { url })];
  await clock.advance(120_000);
  expect(onMeeting.mock.calls.map(([meeting]) => [meeting.title, meeting.url])).toEqual([
    ["Planning", null],
    ["Release planning", null],
    ["Release planning", url],
  ]);
  events = () => {
    throw new Error("the calendar is locked");
  };
  expect(detector.getCurrentMeeting()).toBeNull();
});

test.each([
  { name: "ends", end: (_: CalendarDetector, events: unknown[]) => void events.pop() },
  { name: "can no longer be read", end: (detector: CalendarDetector) => detector.stop() },
])("an announced meeting that $name is reported over once", async ({ end }) => {
  const clock = createTestClock(NOW);
  const events: unknown[] = [event("Planning", 0, 30)];
  const onMeetingEnded = vi.fn();
  const detector = createCalendarDetector({
    clock,
    onMeeting() {},
    onMeetingEnded,
    loadAddon: () => ({ addon: { getEvents: () => events }, error: null }),
  });
  detector.start();
  await clock.advance(60_000);
  expect(onMeetingEnded).not.toHaveBeenCalled();
  end(detector, events);
  await clock.advance(120_000);
  detector.stop();
  expect(onMeetingEnded).toHaveBeenCalledTimes(1);
});

test("without a calendar everything says so", async () => {
  const detector = createCalendarDetector({
    clock: createTestClock(),
    onMeeting() {},
    onMeetingEnded() {},
    loadAddon: () => ({ addon: null, error: null }),
  });
  expect([detector.available(), detector.authStatus()]).toEqual([false, "unavailable"]);
  expect(await detector.requestAccess()).toMatchObject({ ok: false, error: "unavailable" });
});
