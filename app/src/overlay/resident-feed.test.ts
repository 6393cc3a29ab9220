/*
 * Runs the resident feed against a fake page that records each message, and a test clock that
 * moves only when told to. The tests follow one open turn at a time through its phases, and check
 * both the returned flags and the messages sent. They also pin what stays behind: words, file
 * paths and repeated job signals.
 */
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { expressionOfLine } from "#main/moxel/talk/expression/index.ts";
import { createResidentFeed, type ResidentFeedDeps } from "./resident-feed.ts";

function feed(change: Partial<ResidentFeedDeps> = {}) {
  const sent: [channel: string, payload: unknown][] = [];
  // Kept outside the window object so that a test can switch loading on and off after the feed
  // exists.
  const page = { isLoading: false };
  const primary = {
    isDestroyed: () => false,
    webContents: {
      isDestroyed: () => false,
      isLoading: () => page.isLoading,
      send: (channel: string, payload: unknown) => void sent.push([channel, payload]),
    },
  };
  const clock = createTestClock(0);
  const resident = createResidentFeed({
    clock,
    primary: () => primary,
    enabled: () => true,
    // Deliberately above 1, to show that the feed clamps the level before sending it.
    meter: () => ({ push: () => ({ level: 1.234, speaking: true }), reset() {} }),
    kindOf: (words) => (words === "thanks" ? "thanks" : null),
    leadOf: (words) => (words.startsWith("hello") ? "greet" : null),
    expressionOf: () => null,
    ...change,
  });
  const phases = () =>
    sent.flatMap(([channel, payload]) => (channel === "overlay:turn" ? [payload] : []));
  return { ...resident, clock, sent, page, phases };
}

test("a held chord’s phases arrive in order, and the level drops to zero on release", () => {
  const { turn, mic, heard, phases, sent } = feed();
  // Array items run from left to right, so this is one sequence. The second frame is refused
  // because the turn has left "listen".
  expect([turn("listen"), mic(Buffer.alloc(2)), turn("release"), mic(Buffer.alloc(2))]).toEqual([
    true,
    true,
    true,
    false,
  ]);
  heard("chord", "thanks");
  // "composing" may follow only "heard", so its repeat fails; "error" cannot follow "done".
  expect([turn("composing"), turn("composing"), turn("done"), turn("error")]).toEqual([
    true,
    false,
    true,
    false,
  ]);
  const all = { v: 1, src: "chord", seq: 1, at: 0 };
  expect(phases()).toEqual([
    { ...all, phase: "listen" },
    { ...all, phase: "release" },
    { ...all, phase: "heard", kind: "thanks", empty: false, lead: false },
    { ...all, phase: "composing" },
    { ...all, phase: "done" },
  ]);
  const level = { v: 1, seq: 1, at: 0 };
  // The first message is the clamped frame; the zero comes from the release itself, not from a
  // frame.
  expect(sent.filter(([channel]) => channel === "overlay:user-level")).toEqual([
    ["overlay:user-level", { ...level, level: 1, speaking: true }],
    ["overlay:user-level", { ...level, level: 0, speaking: false }],
  ]);
});

test("a late call never moves a turn to an earlier phase", () => {
  const { turn, heard, phases } = feed();
  // With no turn open, nothing can advance, and "listen" opens a turn only for the chord.
  expect([
    turn("release"),
    turn("done"),
    heard("chord", "hi"),
    turn("listen", { src: "typed" }),
  ]).toEqual([false, false, false, false]);
  heard("typed", "hello, book the room");
  turn("composing", { src: "typed" });
  turn("listen");
  // The chord's "listen" replaced the typed turn, so its late "done" no longer matches the open
  // source. New typed words are also refused while the chord is held.
  expect([turn("done", { src: "typed" }), heard("typed", "and the car")]).toEqual([false, false]);
  turn("release");
  // Once the chord is released, typed words may open turn 3. Blank text still counts as heard, but
  // is marked empty.
  heard("typed", "  ");
  expect(phases()).toMatchObject([
    { seq: 1, phase: "heard", kind: null, lead: true },
    { seq: 1, phase: "composing" },
    { seq: 2, phase: "listen" },
    { seq: 2, phase: "release" },
    { seq: 3, src: "typed", phase: "heard", empty: true, lead: false },
  ]);
});

test("phases advance even when no page is listening", () => {
  let isOn = false;
  const { heard, turn, phases, page } = feed({ enabled: () => isOn });
  // Returns false because nothing was sent, yet the turn opens and reaches "heard".
  expect(heard("typed", "why?")).toBe(false);
  isOn = true;
  page.isLoading = true;
  expect(turn("composing", { src: "typed" })).toBe(false);
  page.isLoading = false;
  turn("done", { src: "typed" });
  // "done" is accepted only because the unsent phases were recorded; seq 1 shows that it is still
  // the same turn.
  expect(phases()).toMatchObject([{ seq: 1, phase: "done" }]);
});

const edit = (event: object) => ["editing:event", { runId: "run-1", ...event }] as const;
const stage = (event: object) =>
  ["jobs:event", { jobId: "job-1", stageId: "cut", ...event }] as const;
// A row without `kind` is an event that must be dropped. The others list the fields expected in
// the message, such as 7 of 5 steps done being reported as 5 of 5.
test.each([
  {
    of: edit({ type: "state", state: "cutting", from: "/Users/ada" }),
    kind: "state",
    state: "cutting",
  },
  { of: edit({ type: "progress", done: 7, total: 5 }), kind: "progress", done: 5, total: 5 },
  { of: edit({ type: "progress", done: 0, total: 0 }) },
  {
    of: edit({ type: "delivered", gaps: [], movie: "/Users/ada/party.mp4" }),
    kind: "delivered",
    gaps: false,
    movie: true,
  },
  { of: stage({ type: "stage-skipped" }), kind: "stage", stage: { id: "cut", step: "skipped" } },
  { of: stage({ type: "job-done" }) },
  { of: stage({ type: "stage-done", stageId: "Cut the party" }) },
  { of: ["editing:event", { runId: "../run", type: "state", state: "cutting" }] as const },
])("passes on $of.1 as $kind", ({ of: [stream, event], ...told }) => {
  const { job, sent } = feed();
  expect(job(stream, event)).toBe("kind" in told);
  expect(sent.map(([, payload]) => payload)).toMatchObject("kind" in told ? [told] : []);
  // The home folder in the sample paths must not reach the page.
  expect(JSON.stringify(sent)).not.toContain("ada");
});

test("repeats the same job signal at most once a second", async () => {
  const { job, clock } = feed();
  const [stream, event] = edit({ type: "state", state: "cutting" });
  const other = { ...event, state: "checking" };
  // Only the latest signal is remembered, so the first one passes again after a different one,
  // even though no time has gone by.
  expect([job(stream, event), job(stream, event), job(stream, other), job(stream, event)]).toEqual([
    true,
    false,
    true,
    true,
  ]);
  // 1,200 ms exceeds the 1,000 ms window, so the identical signal is sent again.
  await clock.advance(1_200);
  expect(job(stream, event)).toBe(true);
});

test("a spoken line is read for body language only with Moxel Life on, and its words stay here", () => {
  const settings = { moxelLife: false };
  // Wraps the real reader in a spy, so the test can prove that it was never called while the
  // setting is off.
  const expressionOf = vi.fn(expressionOfLine);
  const { says, sent } = feed({ enabled: () => settings.moxelLife, expressionOf });
  expect([says("Hello, Ada.", 1), expressionOf.mock.calls]).toEqual([false, []]);
  settings.moxelLife = true;
  expect(says("Hello, Ada.", 2)).toBe(true);
  expect(sent).toMatchObject([
    ["overlay:expression", { gen: 2, sentences: [{ gesture: "greet" }] }],
  ]);
  expect(JSON.stringify(sent)).not.toContain("Ada");
});
