import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type * as Desktops from "#dev/desktop/port.ts";
import type * as DevShells from "#dev/shell/index.ts";
import type * as People from "#dev/shell/person.ts";
import type { ShellWindowOver } from "#dev/shell/window.ts";
import type * as Main from "#main/main-impl/index.ts";
import type { Root } from "#main/main-impl/root.ts";
import type {} from "#main/main-impl/wire-window.ts";

// All of it is the built app, in this process, so that the test can be its notch or panel.
const built = new URL("../../dist/", import.meta.url);
const load = (path: string): Promise<unknown> => import(new URL(path, built).href);
const { openDesktop } = (await load("dev/desktop/port.js")) as typeof Desktops;
const { createShell } = (await load("dev/shell/index.js")) as typeof DevShells;
const { createPerson } = (await load("dev/shell/person.js")) as typeof People;
const { boot } = (await load("src/main-impl/index.js")) as typeof Main;

const data = mkdtempSync(join(tmpdir(), "ottervale-window-"));
let desk: Desktops.OpenDesktop;
let dev: DevShells.DevShell;
let root: Root;
let person: People.Person;
const surface = { comes: true, up: false };

beforeAll(async () => {
  vi.stubEnv("OTTERVALE_PLATFORM", "darwin");
  desk = await openDesktop({ scene: "morning", system: "mac" });
  dev = await createShell({ data, desktop: desk.port, platform: "darwin", log: () => {} });
  const booted = await boot(dev.shell);
  if (!booted) throw new Error("The app runs already.");
  root = booted.root;
  root.services.enterHome = async () => (surface.up = surface.comes);
  root.services.leaveHome = () => void (surface.up = false);
  await booted.home;
  person = createPerson(dev);
}, 30_000);

afterAll(async () => {
  await dev.stop();
  await desk.close();
  rmSync(data, { recursive: true, force: true });
});

const PATIENT = { timeout: 15_000 };
const PAGE = "index.html";
const window_ = async () => (await person.windows()).find(({ page }) => page.includes(PAGE));
const becomes = (seen: object) => expect.poll(window_, PATIENT).toMatchObject(seen);
/** What the system tells the running app when it is started once more. */
const launchAgain = () =>
  void Reflect.get(dev.shell.app, "emit").call(dev.shell.app, "second-instance");

test("a new user ends up at home", async () => {
  await expect.poll(() => surface.up, PATIENT).toBe(true);
  await becomes({ visible: false });
  expect(root.services.settings?.getSettings().onboardingDone).toBe(true);
});

test("Settings opens where it was left, and closing it leads home", async () => {
  launchAgain();
  await becomes({ visible: true, focused: true, title: "Ottervale", bounds: { width: 960 } });
  expect(surface.up).toBe(false);
  const left = { x: 120, y: 60, width: 900, height: 600 };
  main().setBounds(left);
  await person.clickOn(PAGE, "#close");
  await becomes({ visible: false });
  expect(surface.up).toBe(true);

  main().setBounds({ x: 400, y: 200, width: 800, height: 560 }); // whatever home did with it
  launchAgain();
  await becomes({ visible: true, bounds: left });
  if (process.env["LOOK"]) await person.look(process.env["LOOK"]);
  launchAgain();
  await becomes({ visible: true, focused: true, bounds: left });
});

test("a hidden Settings window goes home; where no home comes up, it comes back", async () => {
  main().hide();
  await expect.poll(() => surface.up, PATIENT).toBe(true);
  launchAgain();
  await becomes({ visible: true });
  surface.comes = false;
  await person.clickOn(PAGE, "#close");
  await expect.poll(() => root.state.settingsOnly, PATIENT).toBe(false);
  await expect.poll(() => root.state.settingsOnly, PATIENT).toBe(true);
  await becomes({ visible: true });
  surface.comes = true;
  main().close(); // as another program would, or Alt+F4
  await becomes({ visible: false });
  expect(surface.up).toBe(true);
});

test("setup shows once it has painted, and holds its window until it has finished", async () => {
  root.state.firstRunPending = true;
  main().destroy();
  launchAgain();
  launchAgain();
  expect(main().isVisible()).toBe(false);
  await person.waitFor(PAGE, "document.readyState === 'complete'");
  await person.evaluate(PAGE, "ov.onboardingPainted(), 0");
  await becomes({ visible: true, focused: true });
  await root.services.windowSurface?.goHome();
  root.services.windowSurface?._dismissWindowSurface();
  await becomes({ visible: true });
  const ends = "Promise.all([ov.onboardingFinish(), ov.onboardingFinish()])";
  expect(await person.evaluate(PAGE, ends)).toEqual([
    { ok: true, home: "notch" },
    { ok: false, reason: "busy" },
  ]);
  await becomes({ visible: false });
});

test("a page that crashed is there again after a second launch", async () => {
  const { webContents } = main();
  await webContents.evaluate("(globalThis.old = true)");
  const crashed = vi.spyOn(webContents, "isCrashed").mockReturnValueOnce(true);
  launchAgain();
  crashed.mockRestore();
  await becomes({ visible: true });
  await person.waitFor(PAGE, "globalThis.old === undefined");
});

function main(): ShellWindowOver {
  return root.state.win as unknown as ShellWindowOver; // the shell of this run made it
}
