import { expect, test, vi } from "vitest";
import { chmodSync, mkdirSync, writeFileSync } from "node:fs";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { pressKeys } from "#dev/test-kit/at-desktop.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { type SimulatedSystem, simulatedSystem } from "#dev/test-kit/simulated-system.ts";
import { type PlatformDeps, systemIo } from "../io.ts";
import { WATCH_ACK_MS } from "../tap-events.ts";
import type { TapEvent } from "../types.ts";
import { configLines, createHotkeys, lineEvent } from "./hotkeys.ts";

test.each([
  ["Cmd+Shift+A", "ask:0:1179648"],
  ["CommandOrControl+Space", "ask:49:1048576"],
  ["Ctrl+ALT+k", "ask:40:786432"],
  ["Meta+K", "ask:40:1048576"],
  ["AltGr+K", "ask:40:524288"],
  ["Shift+", undefined],
  ["Cmd+,", "ask:43:1048576"],
  ["Cmd+7", "ask:26:1048576"],
  ["Cmd", undefined],
  ["Cmd+F13", undefined],
  ["", undefined],
])("%j is sent to the helper as %s", (accel, line) => {
  expect(configLines([{ action: "ask", accel }])[0]).toBe(line);
});

test.each<[string, TapEvent | null]>([
  ["talk:hold", { type: "chord", chord: "talk", phase: "hold" }],
  ["dictation:release:0", { type: "chord", chord: "dictation", phase: "release", ms: 0 }],
  ["talk:release:", null],
  ["talk:release:12x", null],
  ["mark:hold!", null],
  ["click:-1200,40", { type: "click", x: -1200, y: 40 }],
  ["click:12.5,40", null],
  ["compose:char:\\n", { type: "compose", line: "compose:char:\\n" }],
  ["caps:hold", null],
  ["open-settings", { type: "shortcut", action: "open-settings" }],
])("%j is parsed as %j", (line, event) => {
  expect(lineEvent(line)).toEqual(event);
});

const simulate = simulatedSystem("mac");

async function openTap(change: (system: SimulatedSystem) => PlatformDeps = () => ({})) {
  const system = await simulate();
  // A stopped clock, so that a slow reply on a busy machine does not time out.
  const clock = createTestClock();
  const io = systemIo({ ...system.io, clock, ...change(system) });
  const spawn = vi.spyOn(io, "spawn");
  const hotkeys = createHotkeys(io);
  const events: TapEvent[] = [];
  const opened = hotkeys.openTap({
    shortcuts: [{ action: "ask", accel: "Cmd+Shift+K" }],
    onEvent(event) {
      events.push(event);
      if (event.type === "click") throw new Error("a listener's own fault");
    },
  });
  if (!opened?.ok) throw new Error(`no tap: ${opened?.reason}`);
  const types = () => events.filter(({ type }) => type !== "diagnostic").map(({ type }) => type);
  const ended = new Promise((done) => spawn.mock.results[0]?.value.once("close", done));
  return { ...system, clock, tap: opened.tap, events, types, ended };
}

test("reports holds, presses and clicks, and the run-stop watch reports user input", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const { desktop, tap, events, types, ended } = await openTap();
  await expect.poll(() => tap.canWatch()).toBe(true);
  pressKeys(desktop, "fn", "ctrl");
  desktop.click({ x: -20, y: 40 });
  await expect.poll(types).toEqual(["chord", "chord", "click"]);
  expect(events).toContainEqual({ type: "chord", chord: "talk", phase: "hold" });
  await vi.waitFor(() => {
    pressKeys(desktop, "cmd", "shift", "k");
    expect(events).toContainEqual({ type: "shortcut", action: "ask" });
  });
  expect(types()).not.toContain("user-input");
  const first = tap.watch(true);
  expect(await tap.watch(true)).toEqual({ ok: true });
  expect(await first).toEqual({ ok: false, reason: "aborted" });
  desktop.movePointer({ x: 5, y: 5 });
  await expect.poll(types).toContain("user-input");
  events.length = 0;
  tap.stop();
  tap.stop();
  expect(tap.alive()).toBe(false);
  await ended;
  expect(types()).toEqual(["watch-lost"]);
});

test("a shortcut is on the key that types its letter", async () => {
  const { desktop, tap, events } = await openTap(() => ({
    runSync: () => Buffer.from("com.apple.keylayout.Dvorak\n"),
  }));
  await expect.poll(() => tap.canWatch()).toBe(true);
  await vi.waitFor(() => {
    pressKeys(desktop, "cmd", "shift", "v");
    expect(events).toContainEqual({ type: "shortcut", action: "ask" });
  });
});

test("a helper that dies ends the watch and is reported once", async () => {
  const { tap, fault, types } = await openTap();
  await expect.poll(() => tap.canWatch()).toBe(true);
  await tap.watch(true);
  await fault("ottervale-input", "die");
  await expect.poll(types).toEqual(["watch-lost", "gone"]);
  expect(await tap.watch(true)).toEqual({ ok: false, reason: "unsupported" });
});

test("without the Accessibility permission the tap names the missing permission", async () => {
  const { events, types } = await openTap(({ desktop }) => {
    desktop.setFacts({ granted: false });
    return {};
  });
  await expect.poll(types).toEqual(["error", "gone"]);
  expect(events).toContainEqual({ type: "error", reason: "not-permitted" });
});

const appRoot = testFolder();
function writeHelper(lines: string): void {
  mkdirSync(appRoot("native", "bin"), { recursive: true });
  writeFileSync(appRoot("native", "bin", "ottervale-input"), `#!/bin/sh\n${lines}`);
  chmodSync(appRoot("native", "bin", "ottervale-input"), 0o755);
}

test("a watch that is confirmed too late is off, and stays off", async () => {
  writeHelper(
    `trap : USR1
     trap 'printf "hold:on\\nuser:input\\nhold:off\\nclick:1,1\\n"' USR2
     echo READY >&2; echo caps:hold
     while :; do sleep 0.05; done`,
  );
  vi.spyOn(console, "error").mockReturnValue();
  const { tap, clock, types } = await openTap(() => ({ appRoot: appRoot() }));
  await expect.poll(() => tap.canWatch()).toBe(true);
  const watching = tap.watch(true);
  await clock.advance(WATCH_ACK_MS);
  expect(await watching).toEqual({ ok: false, reason: "timeout" });
  await expect.poll(types).toEqual(["click"]);
});

test("a helper that is missing or was changed is not started", () => {
  const io = systemIo({ appRoot: appRoot(), verifyHash: () => false });
  const open = () => createHotkeys(io).openTap({ shortcuts: [], onEvent: () => undefined });
  expect(open()).toEqual({ ok: false, reason: "binary-missing" });
  writeHelper("exit");
  expect(open()).toEqual({ ok: false, reason: "integrity" });
});
