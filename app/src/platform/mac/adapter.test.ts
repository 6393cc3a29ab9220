import { writeFileSync } from "node:fs";
import { expect, onTestFinished, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { simulatedSystem } from "#dev/test-kit/simulated-system.ts";
import { returnTo } from "#main/overlay/return-to.ts";
import { readLines } from "../lines.ts";
import { createMacAdapter } from "./index.ts";

vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 }); // processes take their time on a busy machine

const simulate = simulatedSystem("mac");
const folder = testFolder();
async function mac(scene?: Parameters<typeof simulate>[0]) {
  const system = await simulate(scene);
  return { ...system, adapter: createMacAdapter({ ...system.io, clock: createTestClock() }) };
}

test("reads the frontmost app, and reports how a reader failed", async () => {
  const { adapter, fault } = await mac();
  const read = (timeoutMs = 30_000, signal = new AbortController().signal) =>
    adapter.screen.axRun(["--scene"], { timeoutMs, signal });
  expect(await read()).toMatchObject({
    code: 0,
    parsed: { app: "com.inkwell.charts", windowTitle: "Visitors.chart" },
  });
  await fault("ax-reader", "nonsense");
  expect(await read()).toMatchObject({ code: 0, parseError: expect.stringContaining("JSON") });
  await fault("ax-reader", "die");
  expect(await read()).toMatchObject({ code: null, signal: "SIGKILL" });
  await fault("ax-reader", "hang");
  expect(await read(100.05)).toMatchObject({ code: null, signal: "SIGTERM" });
  await expect(read(30_000, AbortSignal.timeout(300))).rejects.toThrow(/abort/i);
});

test("types at the caret, and passes on the inserter's refusal", async () => {
  const { adapter, desktop, fault } = await mac("evening");
  desktop.bringToFront(5_000_655);
  const { input } = adapter;
  await input.injectRun(["--insert"], " नमस्ते 👋");
  expect(await input.injectRun(["--read"])).toMatchObject({ value: "Ada Winther नमस्ते 👋" });
  await fault("ax-inject-text", "refuse:secure-field");
  expect(await input.injectRun(["--insert"], "x")).toEqual({ ok: false, reason: "secure-field" });
  await fault("ax-inject-text", "nonsense");
  expect(await input.injectRun(["--insert"], "x")).toMatchObject({ reason: "parse-failed" });
});

test("sends keys to the frontmost app, but not to a password field", async () => {
  const { adapter, desktop } = await mac("evening");
  desktop.bringToFront(5_000_655);
  desktop.writeClipboard(new Map([["text/plain", Buffer.from("Grace")]]));
  expect(await adapter.input.postKey("a", { cmd: true })).toEqual({ ok: true });
  expect(await adapter.input.pasteKeystroke()).toEqual({ ok: true });
  expect(desktop.focusedField()?.text.value).toBe("Grace");
  expect(await adapter.input.postKey("f1")).toEqual({ ok: false, reason: "unsupported" });
  expect(await adapter.input.secureInputHolder()).toEqual({ ok: true, pid: null });
  const password = desktop.find("Password")?.at ?? { x: 0, y: 0 };
  desktop.click({ x: password.x + 5, y: password.y + 5 });
  expect(await adapter.input.secureInputHolder()).toEqual({ ok: true, pid: 5_000_655 });
});

test.each([
  { layout: "French", key: "a", code: 12 },
  { layout: "Belgian", key: "z", code: 13 },
  { layout: "German", key: "z", code: 16 },
  { layout: "Czech-QWERTY", key: "z", code: 6 },
  { layout: "Dvorak", key: "b", code: 45 },
  { layout: null, key: "a", code: 0 },
])("presses the key that types $key on the layout $layout", async ({ layout, key, code }) => {
  const scripts: string[] = [];
  const { input } = createMacAdapter({
    async run(program, args) {
      if (program === "osascript") scripts.push(args.at(-1) ?? "");
      else if (!layout) throw new Error("no such key");
      return { stdout: `com.apple.keylayout.${layout}\n`, stderr: "" };
    },
  });
  expect(await input.postKey(key, { cmd: true })).toEqual({ ok: true });
  expect(scripts).toEqual([expect.stringMatching(`key code ${code} using {command down}$`)]);
});

test("opens an app by name or id, and reports one that is not installed", async () => {
  const { adapter, desktop } = await mac("morning");
  const { input, apps } = adapter;
  expect(await input.openTarget({ app: "Accounts" })).toEqual({ ok: true });
  expect(desktop.state.front?.name).toBe("Accounts");
  const mail = await apps.findAppByName("Mail");
  if (!mail.ok || !mail.app) throw new Error("the desktop has Mail");
  expect(await apps.openById(mail.app.id)).toEqual({ ok: true });
  expect(desktop.state.front?.name).toBe("Mail");
  expect(await input.openTarget({ app: "Nowhere" })).toEqual({
    ok: false,
    reason: "failed",
    detail: "not-installed",
  });
});

test("returns to an app that shows a window, unless the user has moved on, and opens none in an app without", async () => {
  const { adapter, desktop } = await mac("morning");
  const named = (name: string) => desktop.state.scene.apps.find((app) => app.name === name);
  const [mail, accounts] = [named("Mail"), named("Accounts")];
  const isThere = () => false;
  await returnTo(adapter, mail?.ids.mac ?? "", isThere);
  expect(desktop.state.front).toBe(mail);
  await returnTo(adapter, accounts?.ids.mac ?? "", () => true);
  expect(desktop.state.front).toBe(mail);
  const open = new Set(accounts?.windows.map(({ id }) => id));
  desktop.state.order = desktop.state.order.filter((id) => !open.has(id));
  await returnTo(adapter, accounts?.ids.mac ?? "", isThere);
  expect(desktop.state.front).toBe(mail);
});

test("returns the volume in macOS's format, within its timeout", async () => {
  const { adapter, desktop, io } = await mac();
  desktop.setFacts({ muted: true });
  const volume = () => adapter.sound.outputVolumeRaw();
  expect(await volume()).toMatchObject({ text: expect.stringContaining("output muted:true") });
  expect(await adapter.sound.unmuteOutput()).toEqual({ ok: true });
  await vi.waitFor(() => expect(desktop.facts.muted).toBe(false));
  const clock = createTestClock();
  const late = createMacAdapter({ ...io, clock }).sound.outputVolumeRaw();
  await clock.advance(800);
  expect(await late).toEqual({ ok: false, reason: "timeout" });
});

test("VoiceOver counts only while it runs", async () => {
  const { adapter, desktop } = await mac();
  expect(await adapter.permissions.screenReaderOn()).toEqual({ ok: true, on: false });
  desktop.setFacts({ screenReader: true });
  expect(await adapter.permissions.screenReaderOn()).toEqual({ ok: true, on: true });
});

test("the notch helper starts, unless its file was changed", async () => {
  const { adapter, io } = await mac();
  const { child, why } = adapter.overlay.spawnNotch() ?? {};
  if (!child?.stdout) throw new Error(`no notch: ${why}`);
  onTestFinished(() => void child.kill());
  const lines: string[] = [];
  readLines(child.stdout, (line) => lines.push(line));
  child.stdin?.write('{"cmd":"show"}\n');
  await vi.waitFor(() => expect(lines).toEqual(['{"event":"ready"}']));
  const changed = createMacAdapter({ ...io, verifyHash: () => false });
  expect(changed.overlay.spawnNotch()).toMatchObject({ child: null, why: "integrity" });
  expect(await changed.documents.readPdf("/a.pdf")).toEqual({ ok: false, reason: "integrity" });
  expect(() => changed.video.spawnRender("/bin/true", [])).toThrow("failed its check");
});

test("reports a file that is not a PDF as a read result, not as a helper failure", async () => {
  const { documents } = (await mac()).adapter;
  writeFileSync(folder("notes.pdf"), "plain words");
  const read = { ok: true, code: 1, stdout: "" };
  expect(await documents.readPdf(folder("notes.pdf"))).toEqual(read);
  expect(documents.readPdfSync(folder("notes.pdf"))).toEqual(read);
});
