import { beforeAll, expect, test, vi } from "vitest";
import type * as DevShells from "#dev/shell/index.ts";
import type * as People from "#dev/driver/person.ts";
import type { Core } from "#main/main-impl/core/contract.ts";
import type { PageFrame, Shell, ShellWindow } from "#main/shell/contract.ts";
import { bootHere, built, loadApp } from "./app-here.ts";

// The app runs in this process, so that the test can also act as the main process.
const { CHANNELS } = await loadApp();

const registered: string[] = [];
/** Shell members that were used before the shell was ready. */
const early: string[] = [];
let dev: DevShells.DevShell;
let core: Core;
let person: People.Person;

beforeAll(async () => {
  const booted = await bootHere({}, (shell) => ({
    ...notingEarlyUse(shell),
    ipcMain: noting(shell.ipcMain),
  }));
  ({ core, dev, person } = booted);
  await booted.home;
  return () => booted.end();
});

function notingEarlyUse(shell: Shell): Shell {
  const waited = vi.spyOn(shell.app, "whenReady");
  const late = <Name extends keyof Shell>(name: Name): Shell[Name] =>
    new Proxy(shell[name], {
      get(part, member) {
        if (waited.mock.calls.length === 0) early.push(`${name}.${String(member)}`);
        const value: unknown = Reflect.get(part, member);
        return typeof value === "function" ? value.bind(part) : value;
      },
    });
  return {
    ...shell,
    screen: late("screen"),
    session: late("session"),
    safeStorage: late("safeStorage"),
    globalShortcut: late("globalShortcut"),
    powerMonitor: late("powerMonitor"),
    net: late("net"),
  };
}

const noting = (ipcMain: Shell["ipcMain"]): Shell["ipcMain"] => ({
  handle: (channel, listener) => {
    registered.push(channel);
    ipcMain.handle(channel, listener);
  },
  on: (channel, listener) => {
    registered.push(channel);
    return ipcMain.on(channel, listener);
  },
  removeHandler: (channel) => ipcMain.removeHandler(channel),
  removeListener: (channel, listener) => ipcMain.removeListener(channel, listener),
});

test("the app runs under its own name and shows its main window", async () => {
  expect(dev.shell.app.getName()).toBe("Ottervale");
  const shown = { page: expect.stringMatching(/index\.html$/), visible: true };
  await expect.poll(() => person.windows()).toContainEqual(expect.objectContaining(shown));
});

test("uses nothing before the real shell would provide it", () => {
  expect(early).toEqual([]);
});

test("the main page makes a request over the bridge and shows the response", async () => {
  expect(await person.evaluate("index.html", "ov.platformInfo()")).toHaveProperty("modules");

  core.send("notice", { message: "Couldn’t save the photo. Try again.", kind: "error" });
  const row = "!notice.hidden && notice.querySelector('p').textContent";
  expect(await person.waitFor("index.html", row)).toBe("Couldn’t save the photo. Try again.");
});

test("the same page in another window is refused", async () => {
  const other = new dev.shell.BrowserWindow({
    webPreferences: { preload: new URL("bridge/main/index.js", built).pathname },
  });
  await other.loadFile(new URL("renderer/index.html", built).pathname);
  expect(await other.webContents.executeJavaScript("ov.moxelPacingProfile()")).toEqual({
    ok: false,
    reason: "untrusted-frame",
  });
  other.destroy();
});

test("every channel has a handler", () => {
  expect(Object.keys(CHANNELS).filter((channel) => !core.channels.checks.has(channel))).toEqual([]);
});

test("every registered channel is in the table, and accepts only the senders listed there", () => {
  const { checks } = core.channels;
  const ours = registered.filter((channel) => channel in CHANNELS);
  expect(registered.filter((channel) => !checks.has(channel))).toEqual([]);
  expect(ours).toEqual(registered);

  const frame = (url: string): PageFrame => ({ url, parent: null });
  const overlayFrame = frame("overlay.html");
  const overlay = { isDestroyed: () => false, webContents: { mainFrame: overlayFrame } };
  core.state.overlays.set(-1, overlay as unknown as ShellWindow);
  const mainFrame = core.state.win?.webContents.mainFrame ?? null;
  const foreign = frame(mainFrame?.url ?? "");
  const wrong = Object.entries(CHANNELS).flatMap(([channel, { from }]) => {
    const check = checks.get(channel);
    if (!check) return [];
    const hears = [mainFrame, overlayFrame, foreign].map((senderFrame) => check({ senderFrame }));
    const may = [from === "main" || from === "app", from === "app", false];
    return hears.join() === may.join() ? [] : [`${channel}: ${hears.join()}`];
  });
  core.state.overlays.delete(-1);
  expect(wrong).toEqual([]);
});

test("a hostile page changes nothing and breaks nothing, whatever it passes", async () => {
  const settings = async () => {
    const all = Object(await person.evaluate("index.html", "ov.settingsGet()"));
    delete all.keysStatus; // a developer's keys can have any name
    delete all.accountEpoch; // signing out counts as a change of account
    return all;
  };
  const before = await settings();
  const fault = vi.spyOn(console, "error").mockImplementation(() => {});
  const failed = await person.evaluate("index.html", `(${attackEveryMember.toString()})()`);
  expect(failed).toEqual([]);
  expect(await settings()).toEqual(before);
  expect(Object.prototype).not.toHaveProperty("polluted");
  expect(fault.mock.calls.filter(([line]) => String(line).startsWith("[channels]"))).toEqual([]);
});

/**
 * Runs in the page. Returns the calls that threw, and those whose handler failed instead of
 * refusing.
 */
async function attackEveryMember(): Promise<string[]> {
  const poison: unknown = JSON.parse(
    '{"__proto__": {"polluted": true}, "constructor": {"prototype": {"polluted": true}}, "id": {"length": -1}}',
  );
  const strange = {
    id: "__proto__",
    runId: "../../x",
    path: "/etc/passwd",
    x: 1e308,
    w: Number.NaN,
  };
  const attacks: unknown[][] = [
    [null, null, null],
    [-1, Number.NaN, Infinity],
    [poison, poison, poison],
    [strange, [[strange]], true],
    ["__proto__", "constructor", "toString"],
    ["x".repeat(200_000), "x".repeat(200_000)],
    [() => {}, true, true],
  ];
  const expected = /No handler registered|could not be cloned/;
  /** One ends the app, the other waits for the user's choice in a file panel. */
  const endless = ["quit", "projectsPickFiles"];
  const failed: string[] = [];
  const answers: Promise<unknown>[] = [];
  for (const surface of ["ov", "cua", "jobs", "editing", "connectors", "voice", "moxel"]) {
    for (const [member, call] of Object.entries(Object(Reflect.get(globalThis, surface)))) {
      if (typeof call !== "function" || endless.includes(member)) continue;
      const note = (error: unknown) => {
        if (!expected.test(String(error))) failed.push(`${surface}.${member}: ${String(error)}`);
      };
      for (const args of attacks) {
        try {
          answers.push(Promise.resolve(Reflect.apply(call, null, args)).catch(note));
        } catch (error) {
          failed.push(`${surface}.${member} threw ${String(error)}`);
        }
      }
    }
  }
  await Promise.all(answers);
  return failed;
}
