import { mkdirSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptedHelper } from "#dev/test-kit/scripted-helper.ts";
import { WATCH_ACK_MS } from "../../tap-events.ts";
import type { Tap, TapEvent } from "../../types.ts";
import { watchForeground } from "../foreground-watch.ts";
import { createHotkeys } from "../hotkeys.ts";
import { createInputHelper, type Hold } from "./input-helper.ts";
import { STEADY_MS } from "./kept-watch.ts";
import { frontWindow, handleText, raiseApp } from "../window-order.ts";

const folder = testFolder();
function start() {
  const bin = folder("native", "bin", "win32-x64");
  mkdirSync(bin, { recursive: true });
  writeFileSync(`${bin}/ottervale-input.exe`, "");
  const system = scriptedHelper({ appRoot: folder(), resourcesPath: null });
  return { ...system, helper: createInputHelper(system.io) };
}

function held(hold: ReturnType<ReturnType<typeof createInputHelper>["hold"]>): Hold {
  if (!hold.ok) throw new Error(hold.reason);
  return hold;
}

// ---- who holds the process ------------------------------------------------------------------------------------------

test("the process runs while it has a holder, even if one releases before the greeting", async () => {
  const { helper, last, started, settle } = start();
  const gone: string[] = [];
  helper.onGone(() => gone.push("gone"));
  expect(await helper.request("out.volume")).toMatchObject({ detail: "helper-exited" });
  const holds = [helper.hold(), helper.hold(), helper.hold()].map(held);
  expect(started).toHaveLength(1);
  holds[0]?.release();
  last().greet(["out.volume"]);
  expect(await holds[1]?.ready).toEqual({ ok: true });
  holds[1]?.release();
  holds[1]?.release();
  await settle();
  expect(last().heard).toEqual([]);
  const asked = helper.request("out.volume");
  holds[2]?.release();
  expect(await asked).toMatchObject({ reason: "failed", detail: "exit" });
  await settle();
  expect(last().heard.at(-1)).toEqual({ t: "bye" });
  expect(gone).toEqual([]);
});

test("a hold on a process that has ended does not keep the next one running", async () => {
  const { helper, last, settle } = start();
  helper.hold();
  last().greet([]);
  await settle();
  last().end();
  await settle();
  const next = held(helper.hold());
  last().greet([]);
  await next.ready;
  next.release();
  await settle();
  expect(last().heard.at(-1)).toEqual({ t: "bye" });
});

test("resumes foreground reports after the helper exits, unless it keeps exiting", async () => {
  const { helper, io, clock, last, started, settle } = start();
  const fronts: unknown[] = [];
  const off = watchForeground(helper, io.clock)((front) => fronts.push(front));
  const comeUp = async () => {
    last().greet(["fg.watch"]);
    await settle();
    last().answer("fg.watch");
    await settle();
  };
  await comeUp();
  last().say(
    { t: "evt", name: "fg", data: { pid: 0, app: "a.exe" } },
    { t: "evt", name: "fg", data: { pid: 5, app: "a".repeat(300), title: "Dear diary" } },
  );
  await settle();
  expect(fronts).toEqual([{ pid: 5, app: "a".repeat(200), name: "", elevated: false }]);

  for (const wait of [100, 200, 300]) {
    const before = started.length;
    last().end();
    await clock.advance(wait - 1);
    expect(started).toHaveLength(before);
    await clock.advance(1);
    expect(started).toHaveLength(before + 1);
    await comeUp();
  }
  await clock.advance(STEADY_MS); // the restart count is reset
  last().end();
  await clock.advance(100);
  expect(started).toHaveLength(5);
  await comeUp();
  for (const wait of [200, 300]) {
    last().end();
    await clock.advance(wait);
    await comeUp();
  }
  last().end();
  await clock.advance(STEADY_MS);
  expect(started).toHaveLength(7);
  off();
});

// ---- windows --------------------------------------------------------------------------------------------------------

test.each([
  [[0x2b, 0x1a, 0, 0, 0, 0, 0, 0], "0x1a2b"],
  [[0x2b, 0x1a, 0, 0], "0x1a2b"],
  [[0, 0, 0, 0, 0, 0, 0, 0], null],
  [[1, 0, 0, 0, 0, 0, 1, 0], null],
  [[1, 0, 0, 0, 0, 0], null],
])("the window handle %j is %s to the helper", (bytes, text) => {
  expect(handleText(Buffer.from(bytes))).toBe(text);
});

test("a window is raised by its app's first eight ids, and what the helper answers is checked", async () => {
  const { helper, last, settle } = start();
  const [ids, first8] = ["a b c d e f g h i j", "a b c d e f g h"].map((all) => all.split(" "));
  const ask = async (prefer: string, answer: object) => {
    const raised = raiseApp(helper, ["", ...(ids ?? [])], prefer);
    last().greet(["window.raise"]);
    await settle();
    const { args } = last().heard[0] ?? {};
    last().answer("window.raise", answer);
    return { args, raised: await raised };
  };
  expect(await ask("0X00AB", { result: "refused", why: "Budget.xlsx" })).toEqual({
    args: { app: first8, prefer: "0x00ab" },
    raised: { ok: true, result: "refused" },
  });
  expect(await ask("0x1234567890abc", { result: "moved" })).toEqual({
    args: { app: first8 },
    raised: { ok: false, reason: "bad-reply" },
  });
  const own = frontWindow(helper, Buffer.from([1, 0, 0, 0]));
  last().greet([]);
  expect(await own).toMatchObject({ reason: "unsupported" });
});

// ---- chords and the run-stop watch ----------------------------------------------------------------------------------

async function openTap(react: (tap: Tap) => void = () => {}) {
  const system = start();
  const { helper, io, last, settle } = system;
  const hotkeys = createHotkeys(helper, io.clock);
  const events: TapEvent[] = [];
  const opened = hotkeys.openTap({
    shortcuts: [],
    onEvent(event) {
      events.push(event);
      if (opened?.ok) react(opened.tap);
    },
  });
  if (!opened?.ok) throw new Error("no tap");
  last().greet(["chords.set", "run.watch"]);
  await settle();
  const tell = async (name: string, data: object = {}) => {
    events.length = 0;
    last().say({ t: "evt", name, data });
    await settle();
    return events.map((event) => Object.values(event).join(" "));
  };
  return { ...system, hotkeys, events, tell, tap: opened.tap };
}

test("a hold ends once, with a valid duration or reason", async () => {
  const { last, settle, tell } = await openTap();
  last().answer("chords.set");
  await settle();
  const chord = (phase: string, more = {}) => tell("chord", { chord: "talk", phase, ...more });
  expect(await tell("chord", { chord: "constructor", phase: "hold" })).toEqual([]);
  expect(await chord("release", { ms: 5 })).toEqual([]);
  for (const [ms, told] of [
    [86_400_000, 86_400_000],
    [86_400_001, 0],
    [12.5, 0],
  ]) {
    expect(await chord("hold")).toEqual(["chord talk hold"]);
    expect(await chord("hold")).toEqual([]);
    expect(await chord("release", { ms })).toEqual([`chord talk release ${told}`]);
  }
  await chord("hold");
  expect(await chord("cancel", { why: "typed: secret" })).toEqual(["chord talk cancel missed-up"]);
  await chord("hold");
  expect(await tell("unavailable", { on: true })).toEqual([
    "chord talk cancel focus-lost",
    "unavailable true",
  ]);
  expect(await tell("user.input")).toEqual([]);
});

test("the watch is on only when the helper has said so in time", async () => {
  const { clock, last, settle, tap, tell, events } = await openTap();
  expect(await tap.watch(true)).toEqual({ ok: false, reason: "unsupported" });
  last().answer("chords.set");
  await settle();
  const late = tap.watch(true);
  await clock.advance(WATCH_ACK_MS);
  expect(await late).toEqual({ ok: false, reason: "timeout" });
  expect(last().heard.at(-1)).toMatchObject({ verb: "run.watch", args: { on: false } });

  const [first, off] = [tap.watch(true), tap.watch(false)];
  expect([await first, await off]).toEqual([{ ok: false, reason: "aborted" }, { ok: true }]);
  const on = tap.watch(true);
  await settle();
  last().answer("run.watch", { on: true });
  expect(await on).toEqual({ ok: true });
  expect(await tell("user.input")).toEqual(["user-input"]);
  expect(await tell("run.watch.lost", { why: "hook: C:\\Users" })).toEqual([
    "diagnostic ottervale-input: watch lost (unknown)",
    "watch-lost",
  ]);
  events.length = 0;
  tap.stop();
  tap.stop();
  expect(events).toEqual([{ type: "watch-lost" }]);
});

test("a tap whose keys are refused reports why and ends", async () => {
  const { last, settle, events, tap } = await openTap();
  const { id } = last().heard[0] ?? {};
  last().say({ t: "res", id, ok: false, error: { code: "not-granted" } });
  await settle();
  expect(events.map(({ type }) => type)).toEqual(["diagnostic", "error", "gone"]);
  expect(events[1]).toEqual({ type: "error", reason: "not-permitted" });
  expect(tap.alive()).toBe(false);
  expect(last().heard.at(-1)).toEqual({ t: "bye" });
});

test.each([
  { ends: "by a stop", told: ["watch-lost"] },
  { ends: "with its helper", told: ["watch-lost", "gone"] },
])("a tap that ends $ends is already closed when it reports that", async ({ ends, told }) => {
  const alive: boolean[] = [];
  const { last, settle, events, tap } = await openTap((own) => {
    alive.push(own.alive());
    own.stop();
  });
  last().answer("chords.set");
  await settle();
  if (ends === "by a stop") tap.stop();
  else last().end();
  await settle();
  expect(events.map(({ type }) => type)).toEqual(told);
  expect(alive).not.toContain(true);
});

test("a tap stopped before its chords were confirmed releases the keys, although others hold the helper", async () => {
  const { helper, last, settle, tap } = await openTap();
  helper.hold();
  tap.stop();
  await settle();
  expect(last().heard.at(-1)).toMatchObject({ verb: "chords.set", args: { chords: [] } });
});
