import { chmodSync, mkdirSync, statSync, writeFileSync } from "node:fs";
import { expect, onTestFinished, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { type SimulatedSystem, simulatedSystem } from "#dev/test-kit/simulated-system.ts";
import { normalizeScene } from "#main/screen/ax/reader/normalize.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { systemIo } from "../io.ts";
import type { MicUser, TapEvent } from "../types.ts";
import { createWindowsAdapter } from "./index.ts";

vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 }); // processes take their time on a busy machine
const soon = <T>(read: () => T) => expect.poll(read);

const simulate = simulatedSystem("windows");
async function windows(scene?: Parameters<typeof simulate>[0]) {
  const system = await simulate(scene);
  const started: string[] = [];
  const { spawn } = systemIo(system.io);
  const clock = createTestClock();
  /** The adapter's pauses that have not ended. A longer timer is the deadline of a helper at work. */
  const pauses = new Set<object>();
  const adapter = createWindowsAdapter({
    ...system.io,
    clock: {
      ...clock,
      after(ms, task) {
        const pause = {};
        if (ms <= 250) pauses.add(pause);
        const end = () => void pauses.delete(pause);
        const cancel = clock.after(ms, () => (end(), task()));
        return () => (end(), cancel());
      },
    },
    spawn(program, args, options) {
      started.push(program.split(/[\\/]/).at(-1) ?? "");
      return spawn(program, args, options);
    },
  });
  return { ...system, adapter, clock, pauses, started };
}

function hold({ desktop }: SimulatedSystem, ...keys: string[]) {
  for (const key of keys) desktop.keyDown(key);
  return () => {
    for (const key of keys.toReversed()) desktop.keyUp(key);
  };
}

test("one helper reports chords, user input and the frontmost app", async () => {
  const system = await windows("morning");
  const { adapter, desktop, fault, clock, started } = system;
  const events: TapEvent[] = [];
  const fronts: unknown[] = [];
  expect(adapter.overlay.onWorkspace("app-activated", (_event, info) => fronts.push(info))).toBe(1);
  const opened = adapter.hotkeys.openTap({ shortcuts: [], onEvent: (event) => events.push(event) });
  if (!opened?.ok) throw new Error(`no tap: ${opened?.reason}`);
  const { tap } = opened;
  onTestFinished(() => tap.stop());

  await soon(tap.canWatch).toBe(true);
  hold(system, "ctrl", "win")();
  await soon(() => events).toEqual([
    { type: "chord", chord: "talk", phase: "hold" },
    { type: "chord", chord: "talk", phase: "release", ms: expect.any(Number) },
  ]);
  expect(await tap.watch(true)).toEqual({ ok: true });
  desktop.movePointer({ x: 5, y: 5 });
  await soon(() => events.at(-1)).toEqual({ type: "user-input" });
  desktop.bringToFront(5_000_640);
  await soon(() => fronts).toEqual([
    {
      NSWorkspaceApplicationKey: {
        bundleIdentifier: "Chrome",
        localizedName: "Chrome",
        processIdentifier: 5_000_640,
      },
    },
  ]);
  expect(started).toEqual(["ottervale-input.exe"]);

  // The helper dies during a hold: the hold ends without a turn, and the next helper reports the
  // frontmost app.
  const release = hold(system, "alt", "win");
  await soon(() => events.at(-1)).toMatchObject({ chord: "dictation", phase: "hold" });
  await fault("ottervale-input", "die");
  await soon(() => events.slice(-3)).toEqual([
    { type: "chord", chord: "dictation", phase: "cancel", why: "missed-up" },
    { type: "watch-lost" },
    { type: "gone" },
  ]);
  release();
  expect(await tap.watch(true)).toEqual({ ok: false, reason: "unsupported" });
  await fault("ottervale-input", null);
  await clock.advance(100);
  await vi.waitFor(
    () => {
      desktop.bringToFront(desktop.state.front?.pid === 5_000_588 ? 5_000_640 : 5_000_588);
      expect(fronts.length).toBeGreaterThan(1);
    },
    { timeout: 30_000, interval: 200 },
  );
  expect(started).toHaveLength(2);
});

test("reads the frontmost app as a scene, in the macOS reader's vocabulary", async () => {
  const { adapter, desktop, started } = await windows();
  const read = await adapter.screen.axRun(["--scene"]);
  const scene = normalizeScene(read.parsed);
  const share = desktop.find("Share")?.at;
  expect(scene).toMatchObject({ granted: true, app: "Charts.exe", windowTitle: "Visitors.chart" });
  expect(scene.targets).toContainEqual(
    expect.objectContaining({
      role: "AXButton",
      label: "Share",
      bounds: { x: share?.x, y: share?.y, w: share?.width, h: share?.height },
    }),
  );
  expect(scene.menus).toContainEqual(expect.objectContaining({ path: "File > Share" }));
  expect((await adapter.screen.axRun(["--front"])).parsed).toMatchObject({ appName: "Charts" });
  expect(started).toEqual(["ottervale-uia.exe"]);
});

test("a browser's page and address are known", async () => {
  const { adapter, desktop } = await windows("morning");
  desktop.bringToFront(5_000_640);
  const { parsed } = await adapter.screen.axRun(["--scene", "--no-menus"]);
  const scene = normalizeScene(parsed);
  expect(scene.url).toBe("harbourmuseum.example");
  expect(scene.targets.map(({ role }) => role)).toContain("AXWebArea");
});

test("resolves in time when the reader refuses, dies, prints garbage or hangs", async () => {
  const { adapter, fault, clock } = await windows();
  const read = (signal?: AbortSignal) =>
    adapter.screen.axRun(["--frontmost"], { timeoutMs: 1000, ...(signal ? { signal } : {}) });
  await fault("ottervale-uia", "nonsense");
  await expect(read()).rejects.toThrow("did not start: spawn-failed");
  await fault("ottervale-uia", "refuse:elevated-target");
  expect(await read()).toMatchObject({ code: 1, parsed: { error: "elevated-target" } });
  await fault("ottervale-uia", "die");
  // during or before the read; a running reader picks up its injected fault a little later
  await expect
    .poll(async () => JSON.stringify(await read().catch(errorMessage)))
    .toMatch(/"exit"|spawn-failed/);
  await fault("ottervale-uia", null);
  expect(await read()).toMatchObject({ code: 0 });
  await fault("ottervale-uia", "hang");
  const stopped = new AbortController();
  const waiting = read(stopped.signal);
  stopped.abort();
  await expect(waiting).rejects.toMatchObject({ name: "AbortError" });
  const late = read();
  await clock.advance(1250);
  expect(await late).toMatchObject({ code: null, signal: "SIGTERM" });
  await clock.advance(3000); // silent for too long: the next read gets a fresh one
  await fault("ottervale-uia", null);
  expect(await read()).toMatchObject({ code: 0 });
});

test("reports the volume and the microphone's users, and speaks with the system voice", async () => {
  const { adapter, desktop } = await windows();
  const { sound } = adapter;
  desktop.setFacts({ muted: true });
  expect(await sound.outputVolumeRaw()).toEqual({
    ok: true,
    text: "output volume:44, output muted:true",
  });
  expect(await sound.unmuteOutput()).toEqual({ ok: true });
  expect(desktop.facts.muted).toBe(false);

  const call = { pid: 9, app: "Call.exe", name: "Call", since: 5 };
  const heard: MicUser[][] = [];
  desktop.setFacts({ micUsers: [call] });
  const off = sound.onMicUsers((users) => heard.push(users));
  await soon(() => heard.at(-1)).toEqual([call]);
  desktop.setFacts({ micUsers: [] });
  await soon(() => heard.at(-1)).toEqual([]);
  off?.();
  desktop.setFacts({ micUsers: [call] });
  expect(await sound.micUsers()).toEqual({ ok: true, users: [call] });

  const voice = sound.spawnSystemVoice({ rate: 190 })?.child;
  voice?.stdin?.end("नमस्ते 👋");
  await soon(() => desktop.facts.spoken).toBe("नमस्ते 👋");
});

async function field() {
  const system = await windows("evening");
  system.desktop.bringToFront(5_000_655);
  const { clock, desktop, adapter, pauses } = system;
  const { input } = adapter;
  return {
    ...system,
    input,
    value: () => desktop.focusedField()?.text.value ?? "",
    clickElsewhere: () => {
      const { x, y } = desktop.find("E-mail")?.at ?? { x: 0, y: 0 };
      desktop.click({ x: x + 5, y: y + 5 });
    },
    /** Types a text that waits for the app in between. The time passes only then, so that no app seems slow. */
    typeLong: async (text: string) => {
      const result = vi.fn<(typed: unknown) => void>();
      void Promise.resolve(input.injectRun(["--insert"], text)).then(result);
      const typed = () =>
        clock.advance(pauses.size > 0 ? 150 : 0).then(() => expect(result).toHaveBeenCalled());
      await vi.waitFor(typed, { timeout: 50_000, interval: 100 });
      return result.mock.lastCall?.[0];
    },
  };
}
type Field = Awaited<ReturnType<typeof field>>;

test("words are typed at the caret, swapped, or put in place of what a field holds", async () => {
  const { input, value, started } = await field();
  const typed = { ok: true, tier: "sendinput" };
  expect(await input.injectRun(["--insert"], "\nनमस्ते 👋")).toEqual(typed);
  expect(value()).toBe("Ada Winther नमस्ते 👋");
  expect(await input.injectRun(["--read"])).toMatchObject({ value: value(), partial: true });
  // the field was only partly read, so it must not be overwritten
  expect(await input.injectRun([], "Grace")).toEqual({ ok: false, reason: "partial-field" });
  // three UTF-16 units are two presses, and the word before them stays
  expect(await input.injectRun(["--replace", "3"], "!")).toEqual(typed);
  expect(value()).toBe("Ada Winther नमस्ते!");
  started.length = 0;
  expect(await input.injectRun(["--replace", "7"], "नमस्ते?")).toEqual(typed);
  expect(value()).toBe("Ada Winther नमस्ते?");
  expect(started).toHaveLength(2); // one character erased, one typed
  expect(await input.injectRun([], "Grace")).toEqual(typed);
  expect(value()).toBe("Grace");
});

test("a long text goes in by runs, which a Stop ends", async () => {
  const { input, value, started } = await field();
  const text = " Plum trees in March, told again and again.".repeat(12);
  const typing = input.injectRun(["--insert"], text);
  const runs = () => started.filter((name) => name === "cua-click.exe").length;
  await soon(runs).toBeGreaterThan(1);
  input.stopTyping();
  const begun = runs();
  expect(await typing).toEqual({ ok: false, reason: "aborted" });
  expect(runs()).toBe(begun);
  expect(`Ada Winther${text}`.startsWith(value())).toBe(true);
});

test("a text that a held key interrupts goes on where it was", async () => {
  const system = await field();
  const { input, value, started, clock } = system;
  const runs = () => started.filter((name) => name === "cua-click.exe").length;
  let release = () => {};
  const { push } = started;
  started.push = (name) => {
    if (name === "cua-click.exe" && runs() === 1) release = hold(system, "alt", "win");
    return push.call(started, name);
  };
  const text = " Plum trees in March, told again and again.".repeat(3);
  const typing = input.injectRun(["--insert"], text);
  await soon(runs).toBe(2); // until then, the helpers' own deadlines must not come early
  const later = (check: () => void) =>
    vi.waitFor(() => clock.advance(250).then(check), { timeout: 30_000, interval: 100 });
  await later(() => expect(runs()).toBeGreaterThan(3));
  release();
  await later(() => expect(value()).toBe(`Ada Winther${text}`));
  expect(await typing).toEqual({ ok: true, tier: "sendinput" });
});

test.each([
  { name: "selects text", act: (system: Field) => hold(system, "ctrl", "a")() },
  { name: "clicks into another field", act: (system: Field) => system.clickElsewhere() },
])("the rest of a long text goes nowhere once the user $name", async ({ act }) => {
  const system = await field();
  const { value, desktop, typeLong } = system;
  let found = "";
  desktop.on(() => {
    if (found || value().length < 140) return;
    found = "set before the listener runs again";
    setImmediate(() => {
      act(system);
      found = value();
    });
  });
  const text = " Plum trees in March, told again and again.".repeat(6);
  expect(await typeLong(text)).toEqual({ ok: false, reason: "cannot-focus" });
  expect(value()).toBe(found);
});

test("a long text goes in where the user has clicked since the field was read", async () => {
  const { input, value, clickElsewhere, typeLong } = await field();
  expect(await input.injectRun(["--read"])).toMatchObject({ value: "Ada Winther" });
  clickElsewhere();
  const text = "Plum trees in March, told again and again. ".repeat(4);
  expect(await typeLong(text)).toEqual({ ok: true, tier: "sendinput" });
  expect(value()).toBe(text);
});

test("a part of a long text that lands in another field is the last one", async () => {
  const { value, started, clickElsewhere, typeLong } = await field();
  const runs = () => started.filter((name) => name === "cua-click.exe").length;
  const { push } = started;
  started.push = (name) => {
    if (name === "cua-click.exe" && runs() === 2) clickElsewhere();
    return push.call(started, name);
  };
  const text = [
    " The plum trees are in bloom since Tuesday, and we would love to show you",
    " the orchard before the rain comes on Friday; bring boots, a warm coat and",
    " whoever else feels like a walk, then stay for soup in the old kitchen.",
  ].join("");
  expect(await typeLong(text)).toEqual({ ok: false, reason: "cannot-focus" });
  expect(value()).toBe(text.slice(120, 180));
});

test("never sends keys or text to a password field or to the wrong app", async () => {
  const { adapter, desktop, fault } = await windows("evening");
  const { input } = adapter;
  desktop.bringToFront(5_000_655);
  await input.injectRun(["--insert"], "x");
  const other = desktop.state.scene.apps.find(({ pid }) => pid !== 5_000_655);
  desktop.bringToFront(other?.pid ?? 0);
  expect(await input.injectRun(["--replace", "1"], "y")).toEqual({
    ok: false,
    reason: "cannot-focus",
  });
  desktop.bringToFront(5_000_655);
  expect(await input.secureInputHolder()).toEqual({ ok: true, pid: null });
  const password = desktop.find("Password")?.at ?? { x: 0, y: 0 };
  desktop.click({ x: password.x + 5, y: password.y + 5 });
  expect(await input.secureInputHolder()).toEqual({ ok: true, pid: 5_000_655 });
  for (const argv of [["--insert"], [], ["--read"]])
    expect(await input.injectRun(argv, "x")).toEqual({ ok: false, reason: "secure-field" });
  expect(await input.postKey("a", { ctrl: true })).toEqual({ ok: false, reason: "unsupported" });
  await fault("cua-click", "nonsense");
  expect(await input.pasteKeystroke()).toEqual({ ok: false, reason: "bad-reply" });
});

test("raises a running app, opens another, and reports one that is not installed", async () => {
  const { adapter, desktop } = await windows("morning");
  const { input, apps } = adapter;
  expect(await input.openTarget({ app: "Accounts" })).toEqual({ ok: true });
  expect(desktop.state.front?.name).toBe("Accounts");
  const url = "https://www.youtube.com/results?search_query=cats";
  expect(await input.openTarget({ app: "Google Chrome", url })).toEqual({ ok: true });
  expect(desktop.state.front?.name).toBe("Chrome");
  expect(await input.openTarget({ app: "Nowhere" })).toEqual({
    ok: false,
    reason: "failed",
    detail: "not-installed",
  });
  expect(await apps.openById("Evil.App")).toEqual({
    ok: false,
    reason: "unsupported",
    detail: "not-on-the-list",
  });
  expect(await apps.findAppByName("Account")).toMatchObject({ ok: true, app: null });
  expect(await apps.processTable()).toMatchObject({ text: expect.stringMatching(/^4 0 System\n/) });
});

test("a screen reader counts only while it runs", async () => {
  const { adapter, desktop } = await windows();
  expect(await adapter.permissions.screenReaderOn()).toEqual({ ok: true, on: false });
  desktop.setFacts({ screenReader: true });
  expect(await adapter.permissions.screenReaderOn()).toEqual({ ok: true, on: true });
});

const folder = testFolder();

test("detects files that other users can open, and makes them private", async () => {
  const { storage } = (await windows()).adapter;
  const [file, dir] = [folder("notes.json"), folder("account")];
  writeFileSync(file, "");
  mkdirSync(dir);
  for (const [path, mode, why] of [
    [file, 0o777, "others-can-write"],
    [dir, 0o754, "others-can-read"],
  ] as const) {
    chmodSync(path, mode);
    expect(storage.isPrivate(path)).toEqual({ private: false, why });
    expect(storage.makePrivate(path)).toBe(true);
    expect(statSync(path).mode & 0o077).toBe(0);
  }
});
