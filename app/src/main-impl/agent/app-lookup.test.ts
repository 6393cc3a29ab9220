import { expect, test } from "vitest";
import { bringForwardFor } from "#main/moxel/routing/tasks/bring-forward.ts";
import type { FoundApp } from "#main/moxel/routing/tasks/agent.ts";
import { APP_TABLE } from "#main/platform/windows/app-table.ts";
import { systemClock } from "#main/shared/clock.ts";
import { createAppLookup } from "./app-lookup.ts";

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
  const apps = createAppLookup({
    home: "",
    noteRaise: () => {},
    apps: () => ({
      appTable: () => APP_TABLE,
      findAppByName: async () => ({ ok: true, app: null }),
      async openById(id) {
        if (id !== found.bundle) return { ok: false, reason: "unsupported" };
        front = opens;
        return { ok: true };
      },
    }),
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
  const apps = createAppLookup({
    home: "",
    noteRaise: () => {},
    apps: () => ({
      appTable: () => APP_TABLE,
      findAppByName: async () => ({ ok: true, app: null }),
      async openById(id) {
        opened.push(id);
        return id.startsWith("com.") ? { ok: false, reason: "unsupported" } : { ok: true };
      },
    }),
  });
  expect(await apps.activateApp("com.microsoft.word")).toBe(true);
  expect(opened.at(-1)).toBe("microsoft.office.winword.exe.15");
});

test("a German Mac's Kalender is looked up by the id of Calendar", async () => {
  const apps = createAppLookup({
    home: "",
    noteRaise: () => {},
    apps: () => ({
      appTable: () => null,
      findAppByName: async (name, { id = "" } = {}) => ({
        ok: true,
        app: id ? { name, id } : null,
      }),
      openById: async () => ({ ok: true }),
    }),
  });
  expect(await apps.resolveApp("Kalender")).toEqual({ name: "Kalender", bundle: "com.apple.iCal" });
});
