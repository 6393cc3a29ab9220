import { mkdirSync, writeFileSync } from "node:fs";
import { basename } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { ScriptedProcess } from "#dev/test-kit/scripted-helper.ts";
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import { usePlatformApps } from "#main/agents/gates/platform-browsers.ts";
import { bringForwardFor, namedAppOf } from "#main/moxel/routing/tasks/bring-forward.ts";
import type { FoundApp } from "#main/moxel/routing/tasks/agent.ts";
import { findApp } from "#main/platform/mac/find-app.ts";
import type { AppsArea } from "#main/platform/types.ts";
import { APP_TABLE } from "#main/platform/windows/app-table.ts";
import { createWindowsAdapter } from "#main/platform/windows/index.ts";
import { systemClock } from "#main/shared/clock.ts";
import { createAppLookup } from "./app-lookup.ts";

type Apps = Pick<AppsArea, "appTable" | "findAppByName" | "openById">;

/** The lookup on Windows, unless `apps` says otherwise. No app is installed. */
const lookIn = (apps: Partial<Apps>) =>
  createAppLookup({
    home: "",
    noteRaise: () => {},
    apps: () => ({
      appTable: () => APP_TABLE,
      findAppByName: async () => ({ ok: true, app: null }),
      openById: async () => ({ ok: true }),
      ...apps,
    }),
  });

/** Polls without waiting. */
let now = 0;
const clock = {
  monotonic: () => now,
  after(ms: number, task: () => void) {
    now += ms;
    return systemClock.after(0, task);
  },
};
const WINDOW = { x: 0, y: 0, w: 800, h: 600 };

const PROGRAMS = String.raw`{6D809377-6AF0-444B-8957-A3773F02200E}`;

test.each([
  { app: "Chrome", window: "Chrome" },
  { app: "Chrome", window: "Chrome.UserData.Profile1" },
  { app: "Spotify", window: "Spotify" },
  { app: "Microsoft.Windows.Explorer", window: "explorer.exe" },
  { app: String.raw`${PROGRAMS}\Audacity\Audacity.exe`, window: "audacity.exe" },
  { app: String.raw`D:\Spotify\Spotify.exe`, window: "Spotify" },
])("Windows brings $app forward, whose window is named $window", async ({ app, window }) => {
  const read = await open({ name: "It", bundle: app }, { opens: { app: window, pid: 8 } });
  expect(read?.app).toBe(window);
});

const BLENDER = { name: "Blender 4.2", path: "Blender\\blender-launcher.exe" };
const STEAM = { name: "Steam", path: "Steam\\steam.exe" };
const CHROME = { name: "Chrome", path: "Chrome\\start.exe" };

test.each([
  { opens: "its program", ...BLENDER, window: "blender.exe", pid: 8, taken: true },
  { opens: "a helper", ...STEAM, window: "steamwebhelper.exe", pid: 8, taken: true },
  { opens: "what was in front", ...BLENDER, window: "blender.exe", pid: 7, taken: false },
  { opens: "another app", ...BLENDER, window: "notepad.exe", pid: 8, taken: false },
  { opens: "a browser", ...CHROME, window: "chrome.exe", pid: 8, taken: false },
])("a launcher that brings forward $opens", async ({ name, path, window, pid, taken }) => {
  const found = { name, bundle: `${PROGRAMS}\\${path}` };
  const read = await open(found, { opens: { app: window, pid } });
  expect(read?.app).toBe(taken ? window : undefined);
});

/** Brings an app of Windows forward, over Notepad (7). `opens` is what comes to the front. */
function open(
  found: FoundApp & { bundle: string },
  { opens }: { opens: { app: string; pid: number } },
) {
  let front = { app: "notepad.exe", pid: 7 };
  const apps = lookIn({
    async openById(id) {
      if (id !== found.bundle) return { ok: false, reason: "unsupported" };
      front = opens;
      return { ok: true };
    },
  });
  return bringForwardFor({ app: found.name, sure: true, site: false, found }, apps, {
    clock,
    readFront: async () => ({ granted: true, ...front, windowBounds: WINDOW }),
    ownIds: () => [],
    ownPid: 1,
    findLastApp: async () => null,
    fileManager: "explorer.exe",
    openPermit: () => null,
  });
}

test("Windows opens the app that stands for an app of the Mac, as a long job lists it", async () => {
  const opened: string[] = [];
  const apps = lookIn({
    async openById(id) {
      opened.push(id);
      return id.startsWith("com.") ? { ok: false, reason: "unsupported" } : { ok: true };
    },
  });
  expect(await apps.activateApp("com.microsoft.word")).toBe(true);
  expect(opened.at(-1)).toBe("microsoft.office.winword.exe.15");
});

test("a German Mac's Kalender is looked up by the id of Calendar", async () => {
  const apps = lookIn({
    appTable: () => null,
    findAppByName: async (name, { id = "" } = {}) => ({ ok: true, app: id ? { name, id } : null }),
  });
  expect(await apps.resolveApp("Kalender")).toEqual({ name: "Kalender", bundle: "com.apple.iCal" });
});

const folder = testFolder();
const START = [
  { name: "Notepad", aumid: "Microsoft.WindowsNotepad_8wekyb3d8bbwe!App" },
  { name: "Notepad++", aumid: "D:\\Notepad++\\notepad++.exe" },
  { name: "Snipping Tool", aumid: "Microsoft.ScreenSketch_8wekyb3d8bbwe!App" },
  { name: "7-Zip File Manager", aumid: "D:\\7-Zip\\7zFM.exe" },
  { name: "Terminal", aumid: "Microsoft.WindowsTerminal_8wekyb3d8bbwe!App" },
  { name: "Blender 4.2", aumid: "BlenderFoundation.Blender" },
  { name: "VLC media player - reset preferences and cache files", aumid: "VideoLAN.Reset" },
  { name: "VLC media player", aumid: "VideoLAN.VLC" },
  { name: "Adobe Photoshop 2024", aumid: "Adobe.Photoshop.24" },
  { name: "Adobe Photoshop 2025", aumid: "Adobe.Photoshop.25" },
];

/** Finds the app that a task names, as a run does before it starts. */
const appOf = (task: string, apps: Apps) =>
  namedAppOf(task, lookIn(apps), { openPermit: (words) => openPermit(words) });

/** The apps of a Windows computer whose Start menu lists START. */
function startMenu(): AppsArea {
  const bin = folder("native", "bin", "win32-x64");
  mkdirSync(bin, { recursive: true });
  writeFileSync(`${bin}/ottervale-uia.exe`, "");
  const { apps } = createWindowsAdapter({
    appRoot: folder(),
    resourcesPath: null,
    clock: createTestClock(),
    verifyHash: () => true,
    spawn: () => new ScriptedProcess().serve("uia-reader", { "apps.list": () => START }),
  });
  return apps;
}

test.each([
  ["Open Snipping Tool", "Snipping Tool"],
  ["Open the Snipping Tool", "Snipping Tool"],
  ["Open the terminal", "Terminal"],
  ["Open Notepad", "Notepad"],
  ["Open Notepad++", "Notepad++"],
  ["Open the file manager", undefined],
])("on Windows, %j means %s", async (task, name) => {
  const apps = startMenu();
  usePlatformApps(apps);
  onTestFinished(() => usePlatformApps(null));
  expect((await appOf(task, apps))?.app).toBe(name);
});

test.each([
  ["Open Blender", "BlenderFoundation.Blender"],
  ["Open VLC", "VideoLAN.VLC"],
  ["Open Photoshop", "Adobe.Photoshop.25"],
  ["Öffne mal bitte Blender", "BlenderFoundation.Blender"],
])("on Windows, %j finds %s", async (task, id) => {
  expect((await appOf(task, startMenu()))?.found?.bundle).toBe(id);
});

test.each([
  ["Open Photoshop", "Adobe Photoshop 2025"],
  ["Photoshopを開いて", "Adobe Photoshop 2025"],
  ["Open Affinity Photo", "Affinity Photo 2"],
  ["Open After Effects", "Adobe After Effects 2026"],
])("on a Mac, %j finds %s", async (task, name) => {
  for (const app of ["Adobe Photoshop 2025", "Adobe After Effects 2026", "Affinity Photo 2"])
    mkdirSync(folder("Applications", app, `${app}.app`), { recursive: true });
  const run = async (program: string, args: readonly string[]) => {
    const app = /([^/]+)\.app\//.exec(args.at(-1) ?? "")?.[1] ?? "";
    return { stdout: basename(program) === "plutil" ? app.replaceAll(" ", ".") : "", stderr: "" };
  };
  const named = await appOf(task, {
    appTable: () => null,
    findAppByName: (asked, opts) => findApp({ run }, asked, { ...opts, root: folder() }),
    openById: async () => ({ ok: true }),
  });
  expect(named?.found?.bundle).toBe(name.replaceAll(" ", "."));
});
