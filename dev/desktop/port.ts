/**
 * NAME     port: connects the simulated desktop to the development shell
 * PURPOSE  The app's displays, captures, pointer and clipboard are the same ones that its helpers use.
 * SCOPE    openDesktop sets up everything for a run. createDesktopPort is the adapter alone.
 */
import { rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { EDITORS_ENV, runFinalCut } from "#dev/editors/final-cut-desk.ts";
import { runPremiere } from "#dev/editors/premiere-desk.ts";
import { runResolve } from "#dev/editors/resolve-desk.ts";
import type { DesktopInput, DesktopPort, Picture } from "#dev/shell/desktop-port.ts";
import { loadSharp } from "#dev/shell/load-sharp.ts";
import { ensureHelpers } from "#dev/stand-ins/native-helpers/install.ts";
import { answerReadsHere } from "#dev/stand-ins/native-helpers/reads-here.ts";
import type { Desktop } from "./contract.ts";
import { createDesktop } from "./desktop.ts";
import { workAreaOf } from "./drawing/frame.ts";
import { within } from "./drawing/layout-result.ts";
import { isModifier, keyName } from "./keys.ts";
import { DESKTOP_ADDRESS_ENV } from "./protocol.ts";
import { createPainter, type Painter } from "./picture.ts";
import type { System } from "./scene.ts";
import { isSceneName, scenes } from "./scenes.ts";
import { serveDesktop } from "./serve.ts";

export interface OpenDesktop {
  desktop: Desktop;
  port: DesktopPort;
  /** For other processes. Child processes find it in their environment. */
  address: string;
  close(): Promise<void>;
}

export async function openDesktop(
  options: {
    scene?: string | undefined;
    system?: System;
    /** The `native/bin` folder in which to install the stand-ins for the native helpers. */
    helpers?: string;
    /** Where its editors keep their projects. */
    editors?: string;
  } = {},
): Promise<OpenDesktop> {
  // The name is checked before anything is set up, so an unknown scene throws with nothing to
  // undo.
  const name = options.scene ?? "charts";
  if (!isSceneName(name)) throw new Error(`There is no scene "${name}"`);
  const desktop = createDesktop(scenes[name], { system: options.system ?? "mac" });
  // The pid in the default folder's name keeps runs in different processes apart.
  const editors = options.editors ?? join(tmpdir(), `ottervale-editors-${process.pid}`);
  const runEditors = [runFinalCut, runPremiere, runResolve];
  // Uses map and then includes, because some() would stop at the first editor that returns true
  // and never call the rest.
  const hasEditor = runEditors.map((run) => run(desktop, editors)).includes(true);
  // Without an editor the variable is deleted, so child processes don't inherit a folder from an
  // earlier run.
  if (hasEditor) process.env[EDITORS_ENV] = editors;
  else delete process.env[EDITORS_ENV];
  const painter = createPainter(desktop);
  if (options.helpers) await ensureHelpers(options.helpers);
  const server = await serveDesktop(desktop, painter);
  // Set once the server has an address, so child processes started before this don't receive it.
  process.env[DESKTOP_ADDRESS_ENV] = server.address;
  const stopAnswering = options.helpers ? answerReadsHere(options.helpers, server) : () => {};
  return {
    desktop,
    port: createDesktopPort(desktop, painter),
    address: server.address,
    // Closes in reverse order of setup: the helpers' answers rely on the server, and the server on
    // the painter. The editors' folder is deleted only if its path was chosen here; one passed in
    // by the caller stays.
    async close() {
      stopAnswering();
      await server.close();
      await painter.close();
      if (!options.editors) rmSync(editors, { recursive: true, force: true });
    },
  };
}

/**
 * Mostly passes calls on to the desktop, which holds the state. The adapter itself keeps only the
 * decoded pictures and the system, which is read once here.
 */
export function createDesktopPort(desktop: Desktop, painter: Painter): DesktopPort {
  const { system } = desktop.state;
  /** By PNG: the painter returns the same one while a display looks the same. */
  const decoded = new WeakMap<Buffer, Promise<Picture>>();

  return {
    displays: () =>
      desktop.state.scene.displays.map((display) => ({
        id: display.id,
        label: display.label,
        bounds: { ...display.at },
        workArea: workAreaOf(display, system),
        size: { width: display.at.width, height: display.at.height },
        scaleFactor: display.scale,
      })),
    onDisplaysChanged: (listener) => desktop.on((event) => event.is === "displays" && listener()),
    pointer: () => desktop.pointer(),
    movePointer: (to) => desktop.movePointer(to),
    async picture(displayId) {
      const png = await painter.picture(displayId);
      if (!png) return null;
      // The promise is stored, not its result, so callers that ask during decoding share the same
      // work. The weak map lets the pixels go once the PNG is no longer referenced.
      const pixels = decoded.get(png) ?? decode(png);
      decoded.set(png, pixels);
      return pixels;
    },
    otherWindows: () =>
      desktop
        .lay()
        .windows.filter(({ app }) => app !== desktop.state.notch?.app)
        .map(({ data: { title, at } }) => ({ title, at })),
    // Only an open menu and floating windows count. An ordinary window at the point gives false,
    // even if it is the front one.
    covers(at) {
      const { menu, windows } = desktop.lay();
      const above = [
        ...(menu?.elements ?? []).filter(({ kind }) => kind === "menu"),
        ...windows.map(({ data }) => data).filter(({ floats }) => floats),
      ];
      return above.some((one) => within(one.at, at));
    },
    overOwnWindows: () =>
      desktop
        .lay()
        .windows.filter(({ data }) => desktop.state.overOwn.has(data.id))
        .map(({ data }) => data.at),
    // With an own window raised, nothing is left to report in overOwnWindows.
    ownWindowRaised: () => desktop.state.overOwn.clear(),
    useBrowser: (browser) => painter.borrow(browser),
    useOwnWindows: (own) => void (desktop.own = own),
    onDrawn: (listener) => desktop.on((event) => event.is === "drawn" && listener()),
    clipboard: {
      read: () => desktop.readClipboard(),
      write: (content) => desktop.writeClipboard(content),
    },
    input: (event) => take(desktop, event),
    // Only whether there is a title matters: any title puts this process in front, and null says
    // that none of its windows is.
    ownWindowFocused: (title) => desktop.ownWindowInFront(title === null ? null : process.pid),
    onOtherAppInFront: (listener) =>
      desktop.on(({ is }) => {
        const { front } = desktop.state;
        // Skips changes that leave no app in front, or this process itself.
        if (is !== "front" || !front || front.pid === process.pid) return;
        listener({ id: front.ids[system === "mac" ? "mac" : "windows"], pid: front.pid });
      }),
  };
}

function take(desktop: Desktop, event: DesktopInput): void {
  switch (event.kind) {
    case "down":
    case "up": {
      const { at, button, clicks, taken } = event;
      return event.kind === "down"
        ? desktop.press(at, { button, clicks, taken })
        : desktop.release(at, { button, taken });
    }
    case "scroll":
      return desktop.scroll(event.at, { x: event.dx, y: event.dy });
    case "text":
      return desktop.type(event.text);
    case "key": {
      // The key that is Command on a Mac is the Windows key on Windows.
      const isWindows = desktop.state.system === "windows";
      // In the scenes' shortcuts cmd stands for Ctrl on Windows, so the real Windows key needs a
      // name of its own or it would set them off.
      const nameOf = (name: string) =>
        isWindows && keyName(name) === "cmd" ? "win" : keyName(name);
      const key = nameOf(event.key);
      // A modifier may be listed among its own event's modifiers; dropping it there keeps it from
      // being pressed or released twice.
      const held = event.modifiers.map(nameOf).filter((one) => isModifier(one) && one !== key);
      // Modifiers go down before the key, so that it arrives as a shortcut, and come up after it
      // in reverse. For "a" with Control and Shift: Control, Shift, a, then a, Shift, Control.
      if (event.phase === "down") for (const one of [...held, key]) desktop.keyDown(one);
      else for (const one of [key, ...held.toReversed()]) desktop.keyUp(one);
    }
  }
}

/**
 * Yields raw pixels of four bytes each, as ensureAlpha adds the fourth channel where it is absent.
 * A display of 1280 by 800 at scale 2 becomes 2560 by 1600 pixels, or 16,384,000 bytes.
 */
async function decode(png: Buffer): Promise<Picture> {
  const sharp = await loadSharp();
  const pixels = sharp(png).ensureAlpha().raw(); // off the main thread
  const { data, info } = await pixels.toBuffer({ resolveWithObject: true });
  return { width: info.width, height: info.height, data };
}
