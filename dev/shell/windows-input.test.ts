import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import type { Point } from "#main/shell/contract.ts";
import { createPlainDesktop, type DesktopInput } from "./desktop-port.ts";
import { createShell, type DevShell } from "./index.ts";
import { createInputRouter } from "./input-router.ts";

const data = mkdtempSync(join(tmpdir(), "shell-windows-"));
const INSIDE = { x: 200, y: 200 };
let dev: DevShell;
let isMenuOpen = false;
const others: DesktopInput[] = [];

beforeAll(async () => {
  const desktop = {
    ...createPlainDesktop(),
    covers: (_at: Point) => isMenuOpen,
    input: (event: DesktopInput) => void others.push(event),
  };
  dev = await createShell({ data, desktop, platform: "win32", log: () => undefined });
  dev.shell.app.on("window-all-closed", () => undefined); // otherwise the app quits between tests
});
afterEach(() => {
  for (const window of dev.host.windows) window.destroy();
  others.length = 0;
});
afterAll(async () => {
  await dev.stop();
  rmSync(data, { recursive: true, force: true });
});

async function openWindow() {
  const page = join(data, "page.html");
  writeFileSync(page, "<!doctype html><style>html { height: 100% }</style>");
  const window = new dev.shell.BrowserWindow({ x: 100, y: 100, width: 400, height: 300 });
  await window.loadFile(page);
  const told: string[] = [];
  window.webContents.on("before-mouse-event", (_event, { type }) => told.push(type));
  window.webContents.on("input-event", (_event, { type }) => told.push(`input:${type}`));
  return { window, told };
}

test("a finger's tap is an input event, but no mouse event", async () => {
  const { window, told } = await openWindow();
  const run = (code: string) => window.webContents.executeJavaScript(code);
  await run("void addEventListener('click', ({ pointerType }) => (document.title = pointerType))");
  await createInputRouter(dev.host).tap(INSIDE);
  await expect.poll(() => run("document.title")).toBe("touch");
  expect(told).toEqual(["input:touchStart", "input:gestureTap", "input:touchEnd"]);
  expect(dev.host.desktop.pointer()).toEqual(INSIDE);
});

test("a window that is hidden during a drag gets no more of it", async () => {
  const below = await openWindow();
  const { window, told } = await openWindow();
  const input = createInputRouter(dev.host);
  await input.down(INSIDE);
  window.hide();
  await input.move({ x: 220, y: 220 });
  await input.up({ x: 220, y: 220 });
  expect(told).toEqual(["mouseDown", "input:mouseDown"]);
  expect(below.told).toContain("mouseUp");
});

test("a press on a menu that lies over a window doesn't reach the window", async () => {
  const { told } = await openWindow();
  isMenuOpen = true;
  const input = createInputRouter(dev.host);
  await input.down(INSIDE);
  await input.up(INSIDE);
  isMenuOpen = false;
  expect(told).toEqual([]);
  expect(others).toMatchObject([{ kind: "down", taken: false }, { kind: "up" }]);
});

test("the second press on a tray icon is a double-click, and each takes the focus to the taskbar", async () => {
  const { window } = await openWindow();
  const heard: string[] = [];
  const tray = new dev.shell.Tray("icon.png");
  for (const event of ["click", "double-click"] as const)
    tray.on(event, () => {
      heard.push(`${event}, ${window.isFocused() ? "focused" : "not focused"}`);
      window.focus();
    });
  const [icon] = dev.controls.trays;
  icon?.press();
  icon?.press(2);
  expect(heard).toEqual(["click, not focused", "double-click, not focused"]);
});

test("a log-off ends the process right after its windows were told", async () => {
  const { window } = await openWindow();
  const done: string[] = [];
  window.on("query-session-end", () => done.push("asked"));
  window.on("session-end", () => {
    done.push("told");
    void Promise.resolve().then(() => done.push("too late"));
  });
  let atEnd: string[] = [];
  await dev.logOff(() => (atEnd = [...done]), 0);
  expect(atEnd).toEqual(["asked", "told"]);
});
