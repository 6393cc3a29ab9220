import { EventEmitter } from "node:events";
import { join } from "node:path";
import { PassThrough } from "node:stream";
import { text } from "node:stream/consumers";
import { beforeEach, expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import { simulatedSystem } from "#dev/test-kit/simulated-system.ts";
import { systemIo } from "#main/platform/io.ts";
import type { HelperChild } from "#main/platform/types.ts";
import { systemClock } from "#main/shared/clock.ts";
import { createNotchHelper } from "./index.ts";
import type { NotchEvent } from "./protocol.ts";

const simulate = simulatedSystem("mac");
const soon = (read: () => unknown) => expect.poll(read);

beforeEach(() => {
  vi.spyOn(console, "log").mockImplementation(() => {});
});

test("the helper starts, shows the current phase, and exits when asked", async () => {
  const { desktop, io } = await simulate();
  const { spawn, appRoot } = systemIo(io);
  const path = join(appRoot, "native", "bin", "notch-helper");
  const start = () => ({ child: spawn(path, [], { stdio: "pipe" }), why: null, path });
  const notch = createNotchHelper({ clock: systemClock, start, secrets: createTestSecrets() });
  const heard: NotchEvent[] = [];

  expect(notch.show()).toBe(false);
  expect(notch.ensureHelper((event) => heard.push(event))).toBe(true);
  notch.setActivity("thinking");
  notch.show();
  await soon(() => heard).toEqual([{ event: "ready" }]);
  await soon(() => desktop.find("Thinking")).toBeDefined();
  notch.setRecording(true);
  notch.setActivity("idle");
  await soon(() => desktop.find("Listening")).toBeDefined();
  notch.setRecording(false);
  await soon(() => desktop.find("Listening")).toBeUndefined();
  notch.stop();
  await soon(() => desktop.state.notch).toBeNull();
  expect(heard).toHaveLength(1);
});

/** A surface that does only what the test says. */
function stubborn() {
  const [stdin, stdout, stderr] = [new PassThrough(), new PassThrough(), new PassThrough()];
  const signals: unknown[] = [];
  const child = Object.assign(new EventEmitter(), {
    stdin,
    stdout,
    stderr,
    kill: (signal?: string) => signals.push(signal) > 0,
  }) satisfies HelperChild;
  return { child, signals, exit: (...how: unknown[]) => child.emit("close", ...how) };
}

function manySurfaces() {
  const clock = createTestClock();
  const surfaces: ReturnType<typeof stubborn>[] = [];
  const notch = createNotchHelper({
    clock,
    secrets: createTestSecrets(),
    start() {
      const surface = stubborn();
      surfaces.push(surface);
      return { child: surface.child, why: null, path: null };
    },
  });
  const at = (index: number) => surfaces[index] ?? expect.fail(`no surface ${index}`);
  return { clock, notch, at };
}

test("kills a surface that will not exit, without affecting its replacement", async () => {
  const { clock, notch, at } = manySurfaces();
  notch.ensureHelper(() => {});
  notch.stop();
  const heard: NotchEvent[] = [];
  expect(notch.ensureHelper((event) => heard.push(event))).toBe(true);
  at(1).child.stdout.write('{"event":"rea');
  await clock.advance(499);
  expect(at(0).signals).toEqual(["SIGTERM"]);
  await clock.advance(1);
  expect(at(0).signals).toEqual(["SIGTERM", "SIGKILL"]);

  at(0).exit(null, "SIGKILL");
  at(1).child.stdout.write('dy"}\n\nnonsense\n{"event":"from-tomorrow"}\n{"event":"click"}\n');
  await soon(() => heard).toEqual([{ event: "ready" }, { event: "click" }]);
  expect(notch.show()).toBe(true);
  expect(at(1).signals).toEqual([]);
});

test("reports a crash, even while a command is being written", async () => {
  const { notch, at } = manySurfaces();
  const heard: NotchEvent[] = [];
  const gone = vi.fn();
  vi.spyOn(console, "error").mockImplementation(() => {});
  notch.stop(); // nothing runs: this must not hide the next exit
  notch.onNoticeGone(gone);
  notch.ensureHelper((event) => heard.push(event));
  notch.show();
  at(0).child.stdin.emit("error", new Error("EPIPE"));
  at(0).exit(null, "SIGKILL");
  expect(heard).toEqual([{ event: "error", message: "helper-exited signal=SIGKILL code=null" }]);
  expect(gone.mock.calls).toEqual([["lost"]]);
  expect(notch.show()).toBe(false);
});

test("the surface shows a notice without its secrets, can close it, and answers nothing", async () => {
  const { notch, at } = manySurfaces();
  const gone = vi.fn();
  const heard: NotchEvent[] = [];
  notch.onNoticeGone(gone);
  notch.ensureHelper((event) => heard.push(event));
  const text = "Your sign-in code is 481516.";
  expect(notch.notice({ icon: "info.circle", text, actions: [] })).toBe(true);
  const written = String(at(0).child.stdin.read());
  expect(written).toContain("Your sign-in code is shown on your screen.");
  at(0).child.stdout.write('{"event":"cardAction","id":"yes"}\n{"event":"cardDismiss"}\n');
  await soon(() => gone.mock.calls).toEqual([["closed"]]);
  expect(heard).toEqual([{ event: "cardDismiss" }]);
});

test.each([
  { said: " coral ", skin: "coral" },
  { said: "x".repeat(40), skin: "x".repeat(32) },
  { said: "  ", skin: "turquoise" },
  { said: null, skin: "turquoise" },
])("sends skin $said as $skin", async ({ said, skin }) => {
  const { notch, at } = manySurfaces();
  notch.ensureHelper(() => {});
  notch.setSkin(said);
  at(0).child.stdin.end();
  expect(await text(at(0).child.stdin)).toBe(`{"cmd":"skin","skin":"${skin}"}\n`);
});
