import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { afterAll, beforeAll, expect, test } from "vitest";
import type * as Desktops from "#dev/desktop/port.ts";
import type * as DevShells from "#dev/shell/index.ts";
import type * as Launches from "#dev/shell/launch.ts";
import type * as People from "#dev/shell/person.ts";
import type * as Main from "#main/main-impl/index.ts";
import type { Root } from "#main/main-impl/root.ts";
import type {} from "#main/main-impl/wire-home.ts";

const data = mkdtempSync(join(tmpdir(), "ottervale-home-"));
// The app takes this for Windows, whose helpers act on the simulated desktop; a Mac has a process of its own below.
const built = new URL("../../dist/", import.meta.url);
const helpers = fileURLToPath(new URL("native/bin", built));
process.env["OTTERVALE_PLATFORM"] = "win32";
process.env["OTTERVALE_TOOLS"] = join(helpers, "tools");
process.env["QRX_MOCK_PROVIDER"] = "1";
const load = (path: string): Promise<unknown> => import(new URL(path, built).href);
const { openDesktop } = (await load("dev/desktop/port.js")) as typeof Desktops;
const { createShell } = (await load("dev/shell/index.js")) as typeof DevShells;
const { launchApp } = (await load("dev/shell/launch.js")) as typeof Launches;
const { createPerson } = (await load("dev/shell/person.js")) as typeof People;
const { boot } = (await load("src/main-impl/index.js")) as typeof Main;

const PATIENT = { timeout: 30_000 };
let desk: Desktops.OpenDesktop;
let dev: DevShells.DevShell;
let root: Root;
let person: People.Person;

beforeAll(async () => {
  desk = await openDesktop({ scene: "morning", system: "windows", helpers });
  dev = await createShell({ data, desktop: desk.port, platform: "win32", log: () => {} });
  const booted = await boot(dev.shell);
  if (!booted) throw new Error("The app took itself for a second launch.");
  ({ root } = booted);
  await booted.home;
  person = createPerson(dev);
}, 60_000);
afterAll(async () => {
  await dev.stop();
  await desk.close();
  rmSync(data, { recursive: true, force: true });
});

const shown = async () =>
  (await person.windows())
    .filter(({ visible }) => visible)
    .map(({ page }) => page.split("/").at(-1));
const panelShows = (view: string) =>
  person.waitFor("panel.html", `document.documentElement.dataset.view === "${view}"`);
const words = (page: string, selector: string) =>
  person.evaluate(page, `document.querySelector("${selector}")?.innerText ?? ""`);

test("by the clock of Windows, a question about the page in front is one tap and a few words away", async () => {
  expect(await shown()).toEqual([expect.stringContaining("overlay.html")]);
  const bar = desk.desktop.find("harbourmuseum.example")?.at ?? { x: 0, y: 0, width: 0 };
  await person.clickAt({ x: bar.x + bar.width - 20, y: bar.y + 9 });
  for (const _ of "harbourmuseum.example") await person.press("Backspace");
  await person.type("github.com/ottervale");
  await expect
    .poll(async () => (await root.services.frontReads?.read({ force: true }))?.url, PATIENT)
    .toBe("github.com/ottervale");

  await person.clickTray();
  await panelShows("compose");
  await expect.poll(() => words("panel.html", "#pills"), PATIENT).toMatch(/diff\s*Draft a comment/);
  await expect // once the window has grown for them
    .poll(() =>
      person.evaluate("panel.html", "innerHeight - document.querySelector('main').offsetHeight"),
    )
    .toBe(8);
  await person.clickOn("panel.html", "#pills button");
  await person.waitFor("panel.html", "field.value !== ''");
  await person.type("the last one");
  expect(await person.evaluate("panel.html", "field.value")).toBe(
    "Explain this diff: the last one",
  );
  await person.press("Enter");
  await panelShows("status");
  expect(await words("panel.html", "#status")).toBe("Thinking");
  await expect.poll(() => words("overlay.html", ".say-card"), PATIENT).toContain("Send button");
  await panelShows("closed");
});

test("the panel tells what he does, and a click elsewhere closes its box", async () => {
  for (const phase of ["listening", "speaking"] as const) {
    root.services.notchHelper?.setActivity(phase);
    await expect
      .poll(() => words("panel.html", "#status"), PATIENT)
      .toMatch(new RegExp(phase, "i"));
  }
  root.services.notchHelper?.setActivity("idle");
  await panelShows("closed");
  await person.clickTray();
  await panelShows("compose");
  await person.clickAt({ x: 100, y: 400 });
  await panelShows("closed");
});

test("a panel whose page dies is there again at the next tap", async () => {
  const old = dev.shell.BrowserWindow.getAllWindows().find(({ webContents }) =>
    webContents.getURL().includes("panel.html"),
  );
  old?.destroy();
  await expect.poll(() => root.services.notchHelper?.show(), PATIENT).toBe(true);
  await person.waitFor("panel.html", "document.readyState === 'complete'");
  await person.clickTray();
  await panelShows("compose");
});

test("in a Mac’s notch, a question is typed and answered beside him, and the helper leaves with the app", async () => {
  const env = { OTTERVALE_PLATFORM: "darwin", QRX_MOCK_PROVIDER: "1" };
  const mac = await launchApp({ platform: "darwin", scene: "charts", env });
  const notch = () => mac.desktop.call("find", "Ask Moxel");
  await expect
    .poll(async () => (await mac.clickAt({ x: 640, y: 12 }), notch()), PATIENT)
    .toBeTruthy();
  const { at } = (await notch()) ?? expect.fail("The box has closed.");
  await mac.clickAt({ x: at.x + 9, y: at.y + 9 });
  await mac.type("Which month was best?\n");
  const card = "document.querySelector('.say-card')?.innerText.includes('Send button')";
  await mac.waitFor("overlay.html", card);
  await mac.quit();
  expect(await mac.ended).toBe(0);
});
