import { expect, test } from "vitest";
import { bringForwardFor } from "#main/moxel/routing/tasks/bring-forward.ts";
import { APP_TABLE } from "#main/platform/windows/app-table.ts";
import { systemClock } from "#main/shared/clock.ts";
import { createAppLookup } from "./app-lookup.ts";

/** Polls without waiting. */
const clock = {
  ...systemClock,
  after: (_ms: number, task: () => void) => systemClock.after(0, task),
};
const WINDOW = { x: 0, y: 0, w: 800, h: 600 };

test.each([
  { app: "Chrome", window: "Chrome" },
  { app: "Chrome", window: "Chrome.UserData.Profile1" },
  { app: "Spotify", window: "Spotify" },
  { app: "Microsoft.Windows.Explorer", window: "explorer.exe" },
  {
    app: String.raw`{6D809377-6AF0-444B-8957-A3773F02200E}\Audacity\Audacity.exe`,
    window: "audacity.exe",
  },
  { app: String.raw`D:\Spotify\Spotify.exe`, window: "Spotify" },
])("Windows brings $app forward, whose window is named $window", async ({ app, window }) => {
  let front = "notepad.exe";
  const apps = createAppLookup({
    home: "",
    apps: () => ({
      appTable: () => APP_TABLE,
      findAppByName: async () => ({ ok: true, app: null }),
      async openById(id) {
        if (id !== app) return { ok: false, reason: "unsupported" };
        front = window;
        return { ok: true };
      },
    }),
  });
  const found = { name: "It", bundle: app };
  const read = await bringForwardFor({ app: "It", sure: true, site: false, found }, apps, {
    clock,
    readFront: async () => ({ granted: true, pid: 7, app: front, windowBounds: WINDOW }),
    ownIds: () => [],
    ownPid: 1,
    lastApp: () => null,
    fileManager: "explorer.exe",
    openPermit: () => null,
  });
  expect(read?.app).toBe(window);
});

test("Windows opens the app that stands for an app of the Mac, as a long job lists it", async () => {
  const opened: string[] = [];
  const apps = createAppLookup({
    home: "",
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
