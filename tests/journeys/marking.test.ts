import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type * as Connections from "#dev/desktop/connect.ts";
import type * as Desktops from "#dev/desktop/port.ts";
import type * as AtDesks from "#dev/people/at-desk.ts";
import type * as DevShells from "#dev/shell/index.ts";
import type * as People from "#dev/shell/person.ts";
import type * as Main from "#main/main-impl/index.ts";
import type { Root } from "#main/main-impl/root.ts";
import type {} from "#main/main-impl/wire-marking.ts";
import type * as MarkWindows from "#main/overlay/mark-window.ts";
import type { RegionBox } from "#main/moxel/region-select.ts";

// All of it is the built app, in this process, so that the test hears what its neighbours would.
const built = new URL("../../dist/", import.meta.url);
const helpers = fileURLToPath(new URL("native/bin", built));
process.env["OTTERVALE_PLATFORM"] = "darwin";
process.env["OTTERVALE_TOOLS"] = join(helpers, "tools");
const load = (path: string): Promise<unknown> => import(new URL(path, built).href);
const { openDesktop } = (await load("dev/desktop/port.js")) as typeof Desktops;
const { connectDesktop } = (await load("dev/desktop/connect.js")) as typeof Connections;
const { sitDown } = (await load("dev/people/at-desk.js")) as typeof AtDesks;
const { createShell } = (await load("dev/shell/index.js")) as typeof DevShells;
const { createPerson } = (await load("dev/shell/person.js")) as typeof People;
const { boot } = (await load("src/main-impl/index.js")) as typeof Main;
const { createMarkSurface } = (await load("src/overlay/mark-window.js")) as typeof MarkWindows;

const PATIENT = { timeout: 15_000 };
const data = mkdtempSync(join(tmpdir(), "ottervale-marking-"));
let desk: Desktops.OpenDesktop;
let remote: Connections.RemoteDesktop;
let dev: DevShells.DevShell;
let root: Root;
let person: People.Person;
let hands: AtDesks.AtDesk;
let marked: unknown[] = [];
let asked: RegionBox[] = [];

beforeAll(async () => {
  desk = await openDesktop({ scene: "charts", system: "mac", helpers });
  dev = await createShell({ data, desktop: desk.port, platform: "darwin", log: () => {} });
  const booted = await boot(dev.shell);
  if (!booted) throw new Error("The app took itself for a second launch.");
  ({ root } = booted);
  const { services } = root;
  services.onMarkRegion = (area) => marked.push(area);
  services.regionAsk = {
    pin: (_picture, box) => void asked.push(box),
    unpin: () => {},
    ask: async () => {},
  };
  await booted.home;
  root.state.win?.hide();
  person = createPerson(dev);
  remote = await connectDesktop(desk.address);
  hands = await sitDown(remote, { app: person });
  await vi.waitUntil(() => services.inputTap?.open()?.canWatch(), PATIENT); // it hears the keys
}, 30_000);
beforeEach(() => {
  marked = [];
  asked = [];
});
afterAll(async () => {
  remote.close();
  await dev.stop();
  await desk.close();
  rmSync(data, { recursive: true, force: true });
});

const seen = async (page: string) =>
  (await person.windows()).some((window) => window.page.includes(page) && window.visible);
/** The overlay's page has heard of the selection, and takes the mouse for it. */
const drawing = () =>
  expect.poll(
    () => person.evaluate("overlay.html", "!!document.querySelector('.moxel-draw-layer')"),
    PATIENT,
  );

test("with the marking keys held, a drag tells exactly the area, and letting go clears the screen", async () => {
  await person.moveTo({ x: 300, y: 200 });
  await hands.hold("mark", async () => {
    await expect.poll(() => seen("mark.html"), PATIENT).toBe(true);
    await person.waitFor("mark.html", "document.querySelector('svg') !== null");
    await person.drag([
      { x: 620, y: 430 },
      { x: 500, y: 300 },
      { x: 300, y: 220 },
    ]);
    const area = { kind: "rect", x: 300, y: 220, w: 320, h: 210 };
    await expect.poll(() => marked, PATIENT).toEqual([area]);
  });
  await expect.poll(() => seen("mark.html"), PATIENT).toBe(false);
});

test("the marking window hears its page a moment longer, and leaves by itself when its keys are lost", async () => {
  const clock = createTestClock();
  const surface = createMarkSurface({
    BrowserWindow: dev.shell.BrowserWindow,
    screen: dev.shell.screen,
    clock,
    area: () => ({ screenFrame: () => null, markNotFullscreen: async () => ({ ok: true }) }),
    topBand: () => ({ onTop: true, level: "floating", relativeLevel: 1 }),
    packaged: false,
    log: () => {},
  });
  const first = surface.show();
  expect(surface.show()).toBe(first);
  const fromFirst = { senderFrame: first?.webContents.mainFrame ?? null };
  await clock.advance(50);
  expect(surface.hide()).toBe(50);
  expect(first?.isVisible()).toBe(false);
  await clock.advance(100);
  expect(surface.isFrom(fromFirst)).toBe(true);
  const second = surface.show();
  await clock.advance(150);
  expect([first?.isDestroyed(), second?.isDestroyed()]).toEqual([true, false]);
  expect(surface.isFrom(fromFirst)).toBe(false);
  await clock.advance(14_849);
  expect(surface.isUp()).toBe(true);
  await clock.advance(1);
  expect([surface.isUp(), second?.isVisible()]).toEqual([false, false]);
  await clock.advance(250);
});

test("after the shortcut, a drag on his overlay is asked about in the display's own pixels", async () => {
  await hands.press("cmd+alt+a");
  await drawing().toBe(true);
  await person.drag([
    { x: 400, y: 250 },
    { x: 700, y: 500 },
  ]);
  await expect.poll(() => asked, PATIENT).toMatchObject([{ x: 800, y: 500, w: 600, h: 500 }]);
  expect(root.services.escape?.held()).toBe(false);
  await drawing().toBe(false);
});

test("Escape ends a selection, and is the other apps' again", async () => {
  await hands.press("cmd+alt+a");
  await drawing().toBe(true);
  await person.press("Escape");
  await drawing().toBe(false);
  expect(root.services.escape?.held()).toBe(false);
});

test("a helper that keeps dying is replaced by global shortcuts, and the user is told", async () => {
  await remote.call("setFault", "ottervale-input", "die");
  await expect
    .poll(() => dev.shell.globalShortcut.isRegistered("CommandOrControl+Alt+A"), PATIENT)
    .toBe(true);
  expect(root.services.inputTapAlive?.()).toBe(false);
  await person.waitFor("index.html", "document.body.textContent.includes('can’t hear your keys')");
  await person.press("Meta+Alt+A");
  await drawing().toBe(true);
  await person.press("Escape");
  await drawing().toBe(false);

  await remote.call("setFault", "ottervale-input", null);
  root.services.inputTap?.registerShortcuts(); // as when the user saves his shortcuts
  await expect.poll(() => root.services.inputTapAlive?.(), PATIENT).toBe(true);
});
