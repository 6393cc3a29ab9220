/**
 * NAME     person: acts as the user of the development shell
 * PURPOSE  Journeys look, click, type and answer dialogs as a user does. A click goes to whatever is in front.
 * SCOPE    Exports createPerson, for the app's own process. launch.ts offers the same calls from another process.
 * NOTES    Positions are desktop points. A page is named by part of its URL, such as "overlay.html".
 */
import { writeFile } from "node:fs/promises";
import type { Bounds, Point } from "#main/shell/contract.ts";
import { BROWSER_GONE } from "#dev/shell/browser.ts";
import type { PointerButton } from "#dev/shell/desktop-port.ts";
import { createInputRouter } from "#dev/shell/input-router.ts";
import type { DevShell } from "#dev/shell/index.ts";
import { readKeys, type Keys } from "#dev/shell/keys.ts";
import { loadSharp } from "#dev/shell/load-sharp.ts";
import { screenPicture } from "#dev/shell/screen-picture.ts";
import { frontFirst, type DevWindow, windowAt } from "#dev/shell/electron-api/window.ts";

export interface WindowSeen {
  page: string;
  title: string;
  visible: boolean;
  focused: boolean;
  bounds: Bounds;
}
export interface PanelSeen {
  kind: "message" | "files";
  title: string;
  message: string;
  detail: string;
  buttons: string[];
}
export interface ClickOptions {
  button?: PointerButton;
  clicks?: number;
}

/** Every result is plain data, so that the same calls work from another process. */
export interface Person {
  windows(): Promise<WindowSeen[]>;
  /** Waits until the expression is truthy in the page, and returns its value. */
  waitFor(page: string, expression: string, ms?: number): Promise<unknown>;
  evaluate(page: string, code: string): Promise<unknown>;
  /** Evaluates in a blank page of the default session, where no content policy masks the app's own request filter. */
  evaluateInBlank(code: string): Promise<unknown>;
  /** Clicks the centre of an element once it is visible, still and uncovered, and its window takes clicks there. */
  clickOn(page: string, selector: string, options?: ClickOptions): Promise<void>;
  dropFiles(page: string, selector: string, files: string[]): Promise<void>;

  moveTo(to: Point): Promise<void>;
  clickAt(at: Point, options?: ClickOptions): Promise<void>;
  /** Taps with a finger. */
  tapAt(at: Point): Promise<void>;
  /** Drags with the button held from the first point to the last. */
  drag(along: Point[]): Promise<void>;
  scroll(at: Point, dx: number, dy: number): Promise<void>;
  /** Types into whatever has the focus: one of the app's windows, or the desktop. */
  type(text: string): Promise<void>;
  /** Presses keys such as "Enter" or "Control+Shift+K". Global shortcuts take precedence. */
  press(keys: string): Promise<void>;

  /** Saves a PNG of the display with all windows. For null, takes none. */
  look(file: string | null, displayId?: number): Promise<void>;
  /** Saves a PNG of one page, with transparency. For null, takes none. */
  photograph(page: string, file: string | null): Promise<void>;

  /** `clicks` is 2 for a double-click. */
  clickTray(clicks?: number): Promise<void>;
  chooseFromTray(...labels: string[]): Promise<void>;
  chooseFromMenuBar(...labels: string[]): Promise<void>;
  panels(): Promise<PanelSeen[]>;
  /** Closes the oldest open dialog with a button's label, a list of files, or null to dismiss it. */
  answerPanel(choice: string | string[] | null): Promise<void>;
  /** Returns the URLs and files that the app opened in other apps. */
  opened(): Promise<string[]>;
}

/** Only a failure waits this long. A launch alone can take half a minute on a busy machine. */
const WAIT_MS = 180_000;
const LOOK_AGAIN_MS = 50;
/** Each look costs the page some work, so what takes long is looked at less often. */
const LOOK_SELDOM_MS = 200;
/** The pause between reaching a control and clicking it. */
const REACH_MS = 150;

export function createPerson({ host, controls, shell }: DevShell): Person {
  const input = createInputRouter(host);

  return {
    windows: async () => frontFirst(host, true).map((window) => seen(window, host.focused)),
    evaluate: async (page, code) => (await find(page)).webContents.evaluate(code, true),
    async evaluateInBlank(code) {
      await shell.app.whenReady();
      const window = new shell.BrowserWindow({ show: false });
      try {
        return await window.webContents.executeJavaScript(code, true);
      } finally {
        window.destroy();
      }
    },
    waitFor: (page, expression, ms) =>
      until(async () => (await find(page)).webContents.evaluate(expression), expression, ms),
    async clickOn(page, selector, options) {
      // An overlay takes clicks, or lets them through again, a moment after the pointer has come. No hand is as fast as this one.
      const reached = await until(async () => {
        const { window, point } = await place(page, selector);
        const { x, y } = window.getBounds();
        const at = { x: x + point.x, y: y + point.y };
        await input.move({ x: at.x + 1, y: at.y });
        await input.move(at);
        return windowAt(host, at) === window ? at : null;
      }, `${selector} in ${page} to take a click`);
      await this.clickAt(reached, options);
    },
    async dropFiles(page, selector, files) {
      const { window, point } = await place(page, selector);
      const wire = await window.webContents.wire();
      const data = { items: [], files, dragOperationsMask: 1 };
      for (const type of ["dragEnter", "dragOver", "drop"] as const)
        await wire.send("Input.dispatchDragEvent", { type, ...point, data });
    },

    moveTo: (to) => input.move(to),
    async clickAt(at, { button = "left", clicks = 1 } = {}) {
      await input.move(at);
      for (let count = 1; count <= clicks; count++) {
        await input.down(at, button, count);
        await input.up(at, button, count);
      }
    },
    tapAt: (at) => input.tap(at),
    async drag(along) {
      const [start, ...rest] = along;
      const end = rest.at(-1);
      if (!start || !end) throw new Error("A drag needs two places.");
      await input.move(start);
      await input.down(start);
      for (const to of rest) await input.move(to);
      await input.up(end);
    },
    scroll: (at, dx, dy) => input.scroll(at, dx, dy),
    async type(text) {
      for (const key of text) await strike({ key: key === "\n" ? "Enter" : key, modifiers: [] });
    },
    async press(keys) {
      if (!controls.press(keys)) await strike(readKeys(keys, host.platform));
    },

    async look(file, displayId) {
      if (file === null) return;
      const displays = host.desktop.displays();
      const display = displays.find(({ id }) => id === displayId) ?? displays[0];
      const picture = display && (await screenPicture(host, display));
      if (!picture) throw new Error("There is no such display.");
      const { width, height, data } = picture;
      const raw = { width, height, channels: 4 } as const;
      const sharp = await loadSharp();
      await sharp(data, { raw }).png({ compressionLevel: 3 }).toFile(file);
    },
    async photograph(page, file) {
      if (file === null) return;
      await writeFile(file, await (await find(page)).webContents.picture());
    },

    async clickTray(clicks = 1) {
      const tray = await until(async () => controls.trays[0], "a tray icon");
      tray.emit("mouse-enter");
      await new Promise((done) => setTimeout(done, REACH_MS));
      for (let count = 1; count <= clicks; count++) tray.press(count);
    },
    async chooseFromTray(...labels) {
      const tray = await until(async () => controls.trays[0], "a tray icon");
      tray.emit("right-click");
      const menu = tray.menu ?? controls.popup;
      if (!menu) throw new Error("The tray icon has no menu.");
      menu.click(...labels);
    },
    async chooseFromMenuBar(...labels) {
      (await until(async () => controls.menuBar, "a menu bar")).click(...labels);
    },
    panels: async () =>
      controls.panels.map(({ kind, title, message, detail, buttons }) => ({
        kind,
        title,
        message,
        detail,
        buttons,
      })),
    async answerPanel(choice) {
      const panel = await until(async () => controls.panels[0], "a question");
      if (typeof choice !== "string") return panel.answer(choice);
      const button = panel.buttons.indexOf(choice);
      if (button < 0) throw new Error(`"${panel.message}" has no button "${choice}".`);
      panel.answer(button);
    },
    opened: async () => [...controls.opened],
  };

  function find(page: string): Promise<DevWindow> {
    const named = (window: DevWindow) => window.webContents.getURL().includes(page);
    return until(async () => {
      // Every display has an overlay. The person means the one that can be seen.
      const window = frontFirst(host).find(named) ?? frontFirst(host, true).find(named);
      return window?.webContents.isLoading() ? null : window; // wait for the new document
    }, `a window with ${page}`);
  }

  async function place(
    page: string,
    selector: string,
  ): Promise<{ window: DevWindow; point: Point }> {
    const window = await find(page);
    const look = `(${middleOf.toString()})(${JSON.stringify(selector)})`;
    let before = "";
    const point = await until(async () => {
      const at = readPoint(await window.webContents.evaluate(look));
      const { x, y } = window.getBounds();
      const now = at ? `${Math.round(x + at.x)},${Math.round(y + at.y)}` : "";
      const isStill = now === before;
      before = now;
      return isStill ? at : null; // wait until it stops moving
    }, `${selector} in ${page}, visible and uncovered`);
    return { window, point };
  }

  async function strike(keys: Keys): Promise<void> {
    await input.key("down", keys);
    await input.key("up", keys);
  }
}

function seen(window: DevWindow, focused: DevWindow | null): WindowSeen {
  return {
    page: window.webContents.getURL(),
    title: window.getTitle(),
    visible: window.isVisible(),
    focused: window === focused,
    bounds: window.getBounds(),
  };
}

/** Runs in the page. Returns where to click the element, or null if a click would hit something else. */
function middleOf(selector: string): { x: number; y: number } | null {
  const element = document.querySelector(selector);
  if (!element) return null;
  element.scrollIntoView({ block: "nearest", inline: "nearest" });
  const { left, top, width, height } = element.getBoundingClientRect();
  const [x, y] = [left + width / 2, top + height / 2];
  const hit = width > 0 && height > 0 ? document.elementFromPoint(x, y) : null;
  return hit && (element.contains(hit) || hit.contains(element)) ? { x, y } : null;
}

function readPoint(value: unknown): Point | null {
  if (typeof value !== "object" || value === null) return null;
  const [x, y] = [Reflect.get(value, "x"), Reflect.get(value, "y")];
  return typeof x === "number" && typeof y === "number" ? { x, y } : null;
}

async function until<T>(
  look: () => Promise<T>,
  what: string,
  ms = WAIT_MS,
): Promise<NonNullable<T>> {
  const end = performance.now() + ms;
  let pauseMs = LOOK_AGAIN_MS;
  let fault = "";
  do {
    try {
      const found = await look();
      if (found) return found;
    } catch (error) {
      fault = ` ${String(error)}`; // a loading page throws; report the last error
      if (fault.includes(BROWSER_GONE)) break;
    }
    await new Promise((done) => setTimeout(done, pauseMs));
    pauseMs = Math.min(pauseMs * 1.1, LOOK_SELDOM_MS);
  } while (performance.now() < end);
  const waitedMs = Math.round(performance.now() - end + ms);
  throw new Error(`Waited ${waitedMs} ms for ${what}.${fault}`);
}
