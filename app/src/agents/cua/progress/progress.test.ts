/*
 * Runs the act layer and the action tape against a fake fleet of two overlays and a test clock.
 * Both send through one `send`, so a single log holds what each display would have been told, in
 * order. Reading that log empties it, so an expectation covers only what was sent since the last
 * read. Timeouts pass only when a test advances the clock, and an acknowledgement arrives only
 * when a test hands over its token.
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { OverlayEntry } from "#main/overlay/fleet/index.ts";
import { ACTION_ACK_TIMEOUT_MS, createActLayer } from "./act-layer.ts";
import { createActionTape } from "./action-tape.ts";

/** Two displays side by side: the second is twice as dense, has the cursor and a taskbar. */
function setUp() {
  const clock = createTestClock();
  const sent: { to: number; channel: string; payload: unknown }[] = [];
  const displays = [1, 2].map((id) => ({
    id,
    bounds: { x: (id - 1) * 1000, y: 0, width: 1000, height: 800 },
    scaleFactor: id,
  }));
  const entries = displays.map((display) => ({ win: { isDestroyed: () => false }, display }));
  // A display listed here has no overlay to look up by display, yet `forEachMoxelOverlay` still
  // visits it.
  const gone = new Set<unknown>();
  const at = (win: unknown) => entries.find((entry) => entry.win === win)?.display.id ?? 0;
  const entryOf = (wanted: { id: number } | null) =>
    entries.find(({ display: { id } }) => id === wanted?.id && !gone.has(id)) ?? null;
  const send = (win: unknown, channel: string, payload: unknown) => {
    sent.push({ to: at(win), channel, payload });
    // The result has to be truthy, since `announce` ends its wait at once when a send returns
    // nothing.
    return "show" as const;
  };
  const fleet = {
    forEachMoxelOverlay: (visit: (win: never, display: never) => void) => {
      for (const { win, display } of entries) visit(win as never, display as never);
    },
    overlayForDisplay: (display: { id: number } | null) => entryOf(display) as OverlayEntry | null,
    sendOverlayEvent: send,
    tellOverlay: (...args: Parameters<typeof send>) => send(...args) === "show",
  };
  const screen = {
    getAllDisplays: () => displays as never,
    getCursorScreenPoint: () => ({ x: 1500, y: 5 }),
    getDisplayNearestPoint: () => displays[1] as never,
  };
  // Only a display that starts right of zero has the 48-high bar, so the second one yields an
  // inset.
  const insets = ({ x }: { x: number }) => ({ top: 0, right: 0, left: 0, bottom: x > 0 ? 48 : 0 });
  // Replaced by the act layer's own listener once `createActLayer` registers it; `acknowledge`
  // reads the variable at call time and so reaches that listener.
  let seen = (_token: string) => {};
  return {
    clock,
    gone,
    sent: () => sent.splice(0),
    acknowledge: (token: number) => seen(String(token)),
    tape: createActionTape({ clock, fleet, screen, area: () => ({ workAreaInsets: insets }) }),
    acts: createActLayer({ clock, fleet, screen, onActionSeen: (hear) => (seen = hear) }),
  };
}

test("a run's steps go to every display, and screen control's pill to its own", () => {
  const { tape, sent, gone } = setUp();
  tape.driveTape([{ label: "Click Save", status: "running" }], { title: "save it" });
  expect(sent().map(({ to }) => to)).toEqual([1, 2]);
  // The 50 letters are cut to 40, and 0.5 is no count, so the step is sent as 0.
  const pill = { mode: "computer", displayId: 2, app: "A".repeat(50), step: 0.5 } as const;
  tape.driveTape([], pill);
  const inset = { bottom: 48, left: 0, right: 0 };
  // The plain tape was up on both displays, so the first one is cleared before the pill goes to
  // the second.
  expect(sent()).toMatchObject([
    { to: 1, channel: "overlay:tape-clear" },
    { to: 2, payload: { corner: "br", app: "A".repeat(40), note: "", step: 0, inset } },
  ]);
  // Still on the same display, so this sends the tape with no clear before it.
  tape.driveTape([], pill);
  tape.driveTape([], { ...pill, displayId: 1 }); // the run has moved on to another app
  tape.driveTape([], pill);
  const went = sent().map(({ to, channel }) => `${channel} ${to}`);
  expect(went).toEqual([
    "overlay:tape 2",
    "overlay:tape-clear 2",
    "overlay:tape 1",
    "overlay:tape-clear 1",
    "overlay:tape 2",
  ]);
  // With no overlay for its display, the pill falls back to all of them.
  gone.add(2);
  tape.driveTape([], pill);
  expect(sent().map(({ to }) => to)).toEqual([1, 2]);
});

test("a tape is cleared after its run's end, unless another run has begun", async () => {
  const { tape, clock, sent } = setUp();
  tape.driveTape([], { status: "done" });
  // This call cancels the clear that "done" had set for 2500 ms later, so the tape is still up
  // after ten seconds.
  tape.driveTape([], { status: "running" });
  await clock.advance(10_000);
  expect(tape.isUp()).toBe(true);
  tape.driveTape([], { status: "vetoed" });
  sent();
  await clock.advance(10_000);
  expect([tape.isUp(), sent().map(({ channel }) => channel)]).toEqual([
    false,
    ["overlay:tape-clear", "overlay:tape-clear"],
  ]);
});

test("an action waits until the overlay has shown it, but never long", async () => {
  const { acts, clock, sent, acknowledge } = setUp();
  const bounds = { x: 1090, y: 190, w: 20, h: 20 };
  const shown = acts.driveAction({ phase: "before", x: 1100, y: 200, bounds });
  // The second display starts at x 1000 with scale 2: (1100 - 1000) * 2 = 200 and 200 * 2 = 400.
  // The box becomes (1090 - 1000) * 2 = 180, 190 * 2 = 380, and 20 * 2 = 40 a side.
  const local = { x: 200, y: 400, bounds: { x: 180, y: 380, w: 40, h: 40 } };
  expect(sent()).toMatchObject([{ to: 2, payload: { token: 1, ...local } }]);
  acknowledge(1);
  await shown;

  let isOver = false;
  void acts.driveAction({ phase: "before", x: 10, y: 10 }).then(() => (isOver = true));
  // The second action waits under token 2, so a repeat of token 1 finds no entry and ends nothing.
  acknowledge(1); // late
  await clock.advance(ACTION_ACK_TIMEOUT_MS - 1);
  expect(isOver).toBe(false);
  await clock.advance(1);
  // No timer is left: the acknowledgement cancelled the first action's, and the second's has
  // fired.
  expect([isOver, clock.waiting]).toEqual([true, 0]);
});

test("the character leaves the display that a run has moved on from", () => {
  const { acts, sent } = setUp();
  // `driveAction` sends before it first waits, so the log can be read without awaiting these
  // calls.
  void acts.driveAction({ phase: "before", x: 1100, y: 200 });
  void acts.driveAction({ phase: "before", x: 10, y: 10 });
  void acts.driveAction({ phase: "before", x: 20, y: 10 });
  expect(sent()).toMatchObject([
    { to: 2, payload: { phase: "before" } },
    { to: 2, payload: { phase: "end" } },
    { to: 1, payload: { phase: "before" } },
    { to: 1, payload: { phase: "before" } },
  ]);
});

test("a step without a point is shown where the last action was, or at the cursor", () => {
  const { acts, sent, gone } = setUp();
  void acts.driveAction({ phase: "before", x: 10, y: 10 });
  void acts.driveAction({ phase: "before" });
  void acts.driveAction({ phase: "after" });
  expect(sent().map(({ to }) => to)).toEqual([1, 1, 1]);
  void acts.driveAction({ phase: "end", ok: true });
  void acts.driveAction({ phase: "park" });
  void acts.driveAction({ phase: "before" });
  // The "end" reaches both overlays and forgets the last one. The "park" then has nowhere to go,
  // and the "before" follows the cursor at x 1500 to display 2.
  expect(sent().map(({ to }) => to)).toEqual([1, 2, 2]);
  gone.add(1);
  void acts.driveAction({ phase: "before", x: 10, y: 10 });
  // The failed lookup has left no last overlay, so "after" is not sent to display 2 either.
  void acts.driveAction({ phase: "after" });
  expect(sent()).toEqual([]);
});
