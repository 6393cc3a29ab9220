import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import type { Shell } from "#main/shell/contract.ts";
import { createShell, type DevShell } from "./index.ts";
import { createSystem } from "./electron-api/system.ts";
import { createOwnWindows } from "./input-router.ts";

const data = mkdtempSync(join(tmpdir(), "shell-strict-"));
let dev: DevShell;

beforeAll(async () => {
  const options = { platform: "darwin", deferReady: true, permissions: "denied" } as const;
  dev = await createShell({ data, ...options, log: () => undefined });
  dev.shell.app.on("window-all-closed", () => undefined); // otherwise the app quits between tests
});
afterAll(async () => {
  await dev.stop();
  rmSync(data, { recursive: true, force: true });
});

test.each<[string, (shell: Shell) => unknown]>([
  ["screen", ({ screen }) => screen.getAllDisplays()],
  ["session", ({ session }) => session.defaultSession],
  ["safeStorage", ({ safeStorage }) => safeStorage.encryptString("secret")],
  ["globalShortcut", ({ globalShortcut }) => globalShortcut.register("Alt+K", () => {})],
  ["Tray", ({ Tray }) => new Tray("icon.png")],
  ["BrowserWindow", ({ BrowserWindow }) => new BrowserWindow()],
])("%s throws before the app is ready", (_name, use) => {
  expect(() => use(dev.shell)).toThrow(/before (the )?app is ready/);
});

describe("once the app is ready", () => {
  beforeAll(() => dev.becomeReady());

  async function openWindow() {
    const page = join(data, "page.html");
    writeFileSync(page, "<!doctype html><p>page</p>");
    const window = new dev.shell.BrowserWindow();
    await window.loadFile(page);
    return window;
  }

  test("a destroyed window throws, and its page is forgotten", async () => {
    const window = await openWindow();
    const { webContents } = window;
    expect(dev.host.pages.size).toBe(1);
    window.destroy();
    const uses = [() => window.webContents, () => window.isFocused(), () => webContents.getURL()];
    for (const use of uses) expect(use).toThrow("Object has been destroyed");
    await expect.poll(() => dev.host.pages.size).toBe(0);
  });

  test("close runs the page's beforeunload listeners, and destroy does not", async () => {
    const { webContents } = await openWindow();
    for (const end of ["destroy", "close"] as const) {
      const window = await openWindow();
      await window.webContents.executeJavaScript(
        `void addEventListener("beforeunload", () => (localStorage.ended = [localStorage.ended, "${end}"]))`,
      );
      window[end]();
    }
    const ended = () => webContents.executeJavaScript("localStorage.ended");
    await expect.poll(ended).toBe(",close");
  });

  test("a native helper's click reaches the app's own window, unless that is click-through", async () => {
    const window = await openWindow();
    for (const other of dev.host.windows) if (other !== window) other.destroy();
    const page = (code: string) => window.webContents.executeJavaScript(code);
    await page("void addEventListener('mouseup', () => (document.title = 'clicked'))");
    const own = createOwnWindows(dev.host);
    const [listed] = own.list();
    const at = { x: (listed?.at.x ?? 0) + 20, y: (listed?.at.y ?? 0) + 60 };
    expect([own.press("down", at), own.press("up", at)]).toEqual([true, true]);
    await expect.poll(() => page("document.title")).toBe("clicked");
    window.setIgnoreMouseEvents(true);
    expect(own.press("down", at)).toBe(false);
  });

  test("a native helper reads and edits the focused field of the app's own window", async () => {
    const { webContents } = await openWindow();
    const own = createOwnWindows(dev.host);
    await webContents.executeJavaScript(
      "document.body.innerHTML = '<input type=checkbox><input value=\"Late \">'; document.body.firstChild.focus()",
    );
    expect(await own.type("lost")).toBe(false);
    expect(await own.field()).toBe(null);
    await webContents.executeJavaScript(
      "const field = document.body.lastChild; field.focus(); field.setSelectionRange(5, 5)",
    );
    expect(await own.type("parcels")).toBe(true);
    expect(await own.field()).toEqual({ value: "Late parcels", start: 12, end: 12 });
    await own.pressKeys(["backspace"]);
    expect(await own.type("letter", "parcel".length)).toBe(true);
    expect(await webContents.executeJavaScript("document.activeElement.value")).toBe("Late letter");
  });

  test("the screen and the microphone can be captured only with the system's permission", async () => {
    const { webContents } = await openWindow();
    const screens = () => dev.shell.desktopCapturer.getSources({ types: ["screen"] });
    const microphone = () =>
      webContents.executeJavaScript(
        "navigator.mediaDevices.getUserMedia({ audio: true }).then(() => 'open', (error) => error.name)",
      );
    await expect(screens()).rejects.toThrow("Failed to get sources");
    expect(await microphone()).toBe("NotAllowedError");

    dev.controls.setAccess("screen", "granted");
    dev.controls.setAccess("microphone", "not-determined");
    expect(await microphone()).toBe("open");
    // macOS tells the app only once it has been opened again.
    await expect(screens()).rejects.toThrow("Failed to get sources");
    const again = createSystem(data, "darwin", "denied");
    expect(again.mayCapture("screen")).toBe(true);
  });

  test("a message box without a parent window holds up the whole main process", async () => {
    const window = await openWindow();
    const { dialog, ipcMain } = dev.shell;
    const box = { message: "Sure?" };
    let isAnswered = false;
    ipcMain.handle("test:ask", () => (isAnswered = true));
    const ask = () => dev.host.channels.ask({} as never, "test:ask", []);
    for (const parent of [window, null]) {
      isAnswered = false;
      const choice = parent ? dialog.showMessageBox(parent, box) : dialog.showMessageBox(box);
      const answer = ask();
      await new Promise(setImmediate);
      expect(isAnswered).toBe(parent !== null);
      dev.controls.panels[0]?.answer(0);
      await choice;
      expect(await answer).toBe(true);
    }
  });

  test("showing the Dock tile takes the focus from the window", async () => {
    const window = await openWindow();
    expect(window.isFocused()).toBe(true);
    await dev.shell.app.dock?.show();
    expect(window.isFocused()).toBe(false);
  });

  test("a workspace notification describes the app in a string", () => {
    const listener = vi.fn();
    dev.shell.systemPreferences.subscribeWorkspaceNotification(null, listener);
    const app = { bundleIdentifier: "com.apple.Safari", processIdentifier: 412 };
    dev.controls.notifyWorkspace("activated", { NSWorkspaceApplicationKey: app });
    expect(listener.mock.lastCall?.[1]).toEqual({
      NSWorkspaceApplicationKey: expect.stringContaining("(com.apple.Safari - 412)"),
    });
  });
});
