import { beforeEach, describe, expect, test, vi } from "vitest";
import { createTestClock, type TestClock } from "#dev/test-kit/clock.ts";
import type { Tap, TapEvent, TapRequest } from "#main/platform/types.ts";
import { createInputTap, type InputTap } from "./input-tap.ts";
import { createTapActions, type HeldChord } from "./tap-actions.ts";

/** A fake helper: it starts when `works` is true and reports the events that the test sends. */
let works: boolean;
let trusted: boolean;
let firstRunPending: boolean;
let readiness: { ok: true } | { ok: false; reason: "binary-missing" | "integrity" };
let clock: TestClock;
let taps: { tap: Tap; request: TapRequest }[];
let log: string[];
let talk: HeldChord;
let input: InputTap;

const tell = (event: TapEvent) => taps.at(-1)?.request.onEvent(event);
const dies = () => tell({ type: "gone" });

beforeEach(() => {
  vi.spyOn(console, "log").mockReturnValue();
  works = trusted = true;
  firstRunPending = false;
  readiness = { ok: true };
  clock = createTestClock();
  taps = [];
  log = [];
  talk = {
    hold: () => void log.push("talk"),
    release: (ms) => void log.push(`talked ${ms}`),
    cancel: (why) => void log.push(`talk ended: ${why}`),
  };
  const mark: HeldChord = {
    hold: () => void log.push("mark"),
    release: (ms) => void log.push(`marked ${ms}`),
  };
  const chord = (name: string) => ({ talk, mark })[name];
  const act = createTapActions({
    chord,
    pressed: () => {},
    shortcut: (action) => () => void log.push(`does ${action}`),
    click: ({ x, y }) => void log.push(`click at ${x} ${y}`),
  });
  input = createInputTap({
    clock,
    platform: () => ({
      permissions: {
        axTrusted: () => trusted,
        mediaStatus: () => null,
        askMicrophone: async () => ({ ok: false, reason: "unsupported" }),
        settingsAddress: (kind) => kind,
        screenReaderOn: async () => ({ ok: false, reason: "unsupported" }),
      },
      hotkeys: {
        tapBinaryPath: () => null,
        chordKeys: () => null,
        tapReady: () => readiness,
        openTap(request) {
          if (!works) return { ok: false, reason: "spawn-failed" };
          const tap: Tap = {
            shortcuts: request.shortcuts.length,
            tellsClicks: true,
            alive: () => true,
            canWatch: () => false,
            watch: async () => ({ ok: true }),
            stop: () => void log.push("helper stopped"),
          };
          taps.push({ tap, request });
          log.push("helper");
          return { ok: true, tap };
        },
      },
    }),
    packaged: () => true,
    opened() {},
    firstRunPending: () => firstRunPending,
    shortcuts: () => [{ action: "draw", accel: "Alt+A" }],
    globalShortcuts: {
      registerGlobalShortcuts: () => void log.push("global shortcuts"),
      releaseAll: () => {},
    },
    promptAccessibility: () => void log.push("asks for Accessibility"),
    tell: (trouble) => log.push(trouble.replace("notice.", "says ")) > 0,
    panic: () => void log.push("panic"),
    act,
    chord,
    compose: (line) => void log.push(line),
    pointerHold: {
      noteUserInput: () => void log.push("user's hand"),
      noteWatchLost: () => void log.push("watch lost"),
    },
  });
});

test.each<{ event: TapEvent; does: string[] }>([
  { event: { type: "chord", chord: "mark", phase: "hold" }, does: ["mark"] },
  { event: { type: "chord", chord: "mark", phase: "release", ms: 249.6 }, does: ["marked 250"] },
  { event: { type: "chord", chord: "talk", phase: "release", ms: -3 }, does: ["talked 0"] },
  {
    event: { type: "chord", chord: "talk", phase: "cancel", why: "third-key" },
    does: ["talk ended: third-key"],
  },
  {
    event: { type: "chord", chord: "mark", phase: "cancel", why: "locked" },
    does: ["marked 0"],
  },
  { event: { type: "shortcut", action: "voice" }, does: ["does voice"] },
  { event: { type: "shortcut", action: "recap" }, does: [] },
  { event: { type: "click", x: -10.4, y: 20.5 }, does: ["click at -10 21"] },
  { event: { type: "compose", line: "compose:char:a" }, does: ["compose:char:a"] },
  { event: { type: "user-input" }, does: ["user's hand"] },
  { event: { type: "unavailable", on: true }, does: [] },
])("$event.type of the helper: $does", ({ event, does }) => {
  input.registerShortcuts();
  log = [];
  tell(event);
  expect(log).toEqual(does);
});

describe("a helper that dies", () => {
  beforeEach(() => input.registerShortcuts());

  test("is restarted with growing delays, then replaced by global shortcuts", async () => {
    for (const wait of [250, 500, 750]) {
      log = [];
      dies();
      await clock.advance(wait - 1);
      expect(log).toEqual([]);
      await clock.advance(1);
      expect(log).toEqual(["helper"]);
    }
    log = [];
    dies();
    expect(log).toEqual(["global shortcuts", "says keys-stopped", "asks for Accessibility"]);
    expect(input.open()).toBeNull();
  });

  test("gets its restarts back after running for a minute", async () => {
    for (let death = 0; death < 8; death++) {
      await clock.advance(60_000);
      dies();
      await clock.advance(250);
      expect(input.open()).toBe(taps.at(-1)?.tap);
    }
  });

  test("cancels the chords that were held, and says so", () => {
    tell({ type: "chord", chord: "talk", phase: "hold" });
    log = [];
    dies();
    expect(log).toEqual(["talk ended: missed-up", "says keys-lost"]);
  });

  test("reports the fault once across restarts", async () => {
    log = [];
    for (let start = 0; start < 3; start++) {
      tell({ type: "error", reason: "failed" });
      dies();
      await clock.advance(1_000);
    }
    expect(log.filter((line) => line.startsWith("says"))).toEqual(["says keys-not-working"]);
  });

  test("is not restarted after the shortcuts were registered again without it", async () => {
    dies();
    works = false;
    input.registerShortcuts();
    works = true;
    log = [];
    await clock.advance(10_000);
    expect(log).toEqual([]);
  });
});

test("the keys work as soon as Accessibility is allowed", async () => {
  trusted = false;
  input.registerShortcuts();
  for (let start = 0; start < 4; start++) {
    tell({ type: "error", reason: "not-permitted" });
    dies();
    await clock.advance(1_000);
  }
  expect(input.open()).toBeNull();
  log = [];
  await clock.advance(60_000);
  expect(log).toEqual([]);
  trusted = true;
  await clock.advance(60_000);
  expect(log).toEqual(["helper"]);
  expect(input.open()).not.toBeNull();
});

test("the keys work again after Accessibility was off for a moment", async () => {
  input.registerShortcuts();
  await clock.advance(60_000);
  log = [];
  trusted = false;
  await clock.advance(5_000);
  expect(log).toEqual(["helper stopped", "helper"]);
  tell({ type: "error", reason: "not-permitted" });
  expect(log.slice(2)).toEqual(["says keys-need-accessibility", "asks for Accessibility"]);
  dies();
  log = [];
  trusted = true;
  await clock.advance(1_000);
  expect(log.at(-1)).toBe("helper");
});

test.each([
  { when: "its file was changed", set: () => (readiness = { ok: false, reason: "integrity" }) },
  { when: "it does not start", set: () => (works = false) },
  { when: "setup has not explained the grant", set: () => (trusted = !(firstRunPending = true)) },
])("global shortcuts serve when $when", ({ set }) => {
  set();
  input.registerShortcuts();
  expect(log.at(-1)).toBe("global shortcuts");
  expect(input.open()).toBeNull();
});
