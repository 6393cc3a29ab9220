import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type * as Desktops from "#dev/desktop/port.ts";
import type * as DevShells from "#dev/shell/index.ts";
import type * as Main from "#main/main-impl/index.ts";
import type { Root } from "#main/main-impl/root.ts";
import type * as Platforms from "#main/platform/index.ts";
import type { Platform } from "#main/platform/types.ts";
import type {} from "#main/main-impl/wire-input.ts";

// The built app with Windows' helpers as processes of their own, over a desktop that this process plays.
const built = new URL("../../dist/", import.meta.url);
const load = (path: string): Promise<unknown> => import(new URL(path, built).href);
const { openDesktop } = (await load("dev/desktop/port.js")) as typeof Desktops;
const { createShell } = (await load("dev/shell/index.js")) as typeof DevShells;
const { boot } = (await load("src/main-impl/index.js")) as typeof Main;
const { platform } = (await load("src/platform/index.js")) as typeof Platforms;

const data = mkdtempSync(join(tmpdir(), "ottervale-windows-"));
const helpers = new URL("native/bin", built).pathname;
let desk: Desktops.OpenDesktop;
let dev: DevShells.DevShell;
let root: Root;
let windows: Platform;

beforeAll(async () => {
  vi.stubEnv("OTTERVALE_PLATFORM", "win32");
  vi.stubEnv("OTTERVALE_TOOLS", join(helpers, "tools"));
  desk = await openDesktop({ scene: "morning", system: "windows", helpers });
  dev = await createShell({ data, desktop: desk.port, platform: "win32", log: () => {} });
  const booted = await boot(dev.shell);
  if (!booted) throw new Error("The app did not start");
  root = booted.root;
  await booted.home;
  windows = platform();
}, 60_000);

afterAll(async () => {
  await dev.stop();
  await desk.close();
  vi.unstubAllEnvs();
  rmSync(data, { recursive: true, force: true });
});

const soon = (read: () => unknown) => expect.poll(read, { timeout: 30_000 });

test("the app hears the user's chord, and reads and types into the app in front", async () => {
  const { desktop } = desk;
  const heard: string[] = [];
  root.services.markChord = {
    hold: () => heard.push("hold"),
    release: () => heard.push("release"),
  };
  await soon(() => root.services.inputTap?.open()?.canWatch()).toBe(true);
  for (const key of ["shift", "win"]) desktop.keyDown(key);
  for (const key of ["win", "shift"]) desktop.keyUp(key);
  await soon(() => heard).toEqual(["hold", "release"]);
  desktop.bringToFront(655);
  expect(await windows.screen.axRun(["--front"])).toMatchObject({ parsed: { pid: 655 } });
  expect(await windows.input.injectRun(["--insert"], " Jr.")).toMatchObject({ ok: true });
  expect(desktop.focusedField()?.text.value).toBe("Ada Winther Jr.");
  expect(windows.screen.displayMap()).not.toEqual([]);
});

test("a question that cannot wait is answered while this process stands still", () => {
  const file = join(data, "here.txt");
  writeFileSync(file, "words");
  expect(windows.apps.awayFilesSync([{ full: file, stat: { size: 5, blocks: 0 } }])).toEqual([]);
});
