/**
 * NAME     port: the simulated desktop beneath the development shell's windows
 * PURPOSE  the app's displays, captures, pointer and clipboard are the ones its helpers read and act on
 * SCOPE    openDesktop (all of it, ready for a run), createDesktopPort
 */
import sharp from "sharp";
import type { DesktopInput, DesktopPort, Picture } from "#dev/shell/desktop-port.ts";
import { installHelpers } from "#dev/stand-ins/native-helpers/install.ts";
import type { Desktop } from "./contract.ts";
import { createDesktop } from "./desktop.ts";
import { workAreaOf } from "./frame.ts";
import { isModifier, keyName } from "./keys.ts";
import { DESKTOP_ADDRESS_ENV } from "./protocol.ts";
import { createPainter, type Painter } from "./picture.ts";
import type { System } from "./scene.ts";
import { isSceneName, scenes } from "./scenes.ts";
import { serveDesktop } from "./serve.ts";

export interface OpenDesktop {
  desktop: Desktop;
  port: DesktopPort;
  /** For another process; this one's own children find it in their environment. */
  address: string;
  close(): Promise<void>;
}

export async function openDesktop(
  options: {
    scene?: string | undefined;
    system?: System;
    /** An app root's `native/bin`, to be filled with the stand-ins for the native helpers. */
    helpers?: string;
  } = {},
): Promise<OpenDesktop> {
  const name = options.scene ?? "charts";
  if (!isSceneName(name)) throw new Error(`There is no scene "${name}"`);
  const desktop = createDesktop(scenes[name], { system: options.system ?? "mac" });
  const painter = createPainter(desktop);
  if (options.helpers) await installHelpers(options.helpers);
  const server = await serveDesktop(desktop, painter);
  process.env[DESKTOP_ADDRESS_ENV] = server.address;
  return {
    desktop,
    port: createDesktopPort(desktop, painter),
    address: server.address,
    async close() {
      await server.close();
      await painter.close();
    },
  };
}

export function createDesktopPort(desktop: Desktop, painter: Painter): DesktopPort {
  const { system } = desktop.state;
  /** As the displays look now. */
  const pictures = new Map<number, Promise<Picture | null>>();
  desktop.on(({ is }) => (is === "drawn" || is === "displays") && pictures.clear());

  async function draw(displayId: number): Promise<Picture | null> {
    const png = await painter.picture(displayId);
    if (!png) return null;
    const pixels = sharp(png).ensureAlpha().raw(); // outside this thread
    const { data, info } = await pixels.toBuffer({ resolveWithObject: true });
    return { width: info.width, height: info.height, data };
  }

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
    picture(displayId) {
      const known = pictures.get(displayId);
      if (known) return known;
      const drawn = draw(displayId);
      pictures.set(displayId, drawn);
      drawn.catch(() => pictures.delete(displayId));
      return drawn;
    },
    onDrawn: (listener) => desktop.on((event) => event.is === "drawn" && listener()),
    clipboard: {
      read: () => desktop.readClipboard(),
      write: (content) => desktop.writeClipboard(content),
    },
    input: (event) => take(desktop, event),
    ownWindowFocused: (title) => desktop.ownWindowInFront(title === null ? null : process.pid),
    onOtherAppInFront: (listener) =>
      desktop.on((event) => event.is === "front" && event.pid !== process.pid && listener()),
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
      const nameOf = (name: string) =>
        isWindows && keyName(name) === "cmd" ? "win" : keyName(name);
      const key = nameOf(event.key);
      const held = event.modifiers.map(nameOf).filter((one) => isModifier(one) && one !== key);
      if (event.phase === "down") for (const one of [...held, key]) desktop.keyDown(one);
      else for (const one of [key, ...held.toReversed()]) desktop.keyUp(one);
    }
  }
}
