/**
 * NAME     screen-picture: renders a display as the user sees it
 * PURPOSE  Composites the app's windows over the desktop, with their transparency, in physical pixels.
 * SCOPE    Exports screenPicture, for screen captures and screenshots.
 * NOTES    Pixel work runs off this thread, which is the app's main thread.
 */
import sharp, { type OverlayOptions } from "sharp";
import type { Bounds, Display } from "#main/shell/contract.ts";
import type { Picture } from "./desktop-port.ts";
import type { Host } from "./host.ts";
import { frontFirst, type DevWindow } from "./electron-api/window.ts";

/** With `captured`, leaves out content-protected windows, as the system's screen capture does. */
export async function screenPicture(
  host: Host,
  display: Display,
  captured = false,
): Promise<Picture | null> {
  const windows = frontFirst(host)
    .filter((window) => !(captured && window.hiddenFromCaptures))
    .reverse();
  // Capture everything at once, since the screen may change a moment later.
  const [ground, ...layers] = await Promise.all([
    host.desktop.picture(display.id),
    ...windows.map((window) => layerOf(window, display)),
  ]);
  if (!ground) return null;
  const { width, height } = ground;
  const raw = { width, height, channels: 4 } as const;
  const data = await sharp(ground.data, { raw, limitInputPixels: false })
    .composite(layers.filter((layer) => layer !== null))
    .raw()
    .toBuffer();
  return { width, height, data };
}

/** Returns the part of the window that is on the display, or null if none is. */
async function layerOf(window: DevWindow, display: Display): Promise<OverlayOptions | null> {
  const at = inPixels(window.getBounds(), display);
  const screen = inPixels(display.bounds, display);
  const [left, top] = [Math.max(0, at.x), Math.max(0, at.y)];
  const width = Math.min(screen.width, at.x + at.width) - left;
  const height = Math.min(screen.height, at.y + at.height) - top;
  if (width <= 0 || height <= 0) return null;
  const page = await window.page.picture().catch((error: unknown) => {
    if (window.isDestroyed()) return null; // it closed while the picture was taken
    throw error;
  });
  if (!page) return null;
  const input = await sharp(page)
    .ensureAlpha()
    .resize(at.width, at.height, { fit: "fill" })
    .extract({ left: left - at.x, top: top - at.y, width, height })
    .raw()
    .toBuffer();
  const { opacity } = window;
  if (opacity < 1) for (let i = 3; i < input.length; i += 4) input[i] = (input[i] ?? 0) * opacity;
  return { input, raw: { width, height, channels: 4 }, left, top };
}

/** Converts to physical pixels relative to the display's corner. */
function inPixels({ x, y, width, height }: Bounds, { bounds, scaleFactor: k }: Display): Bounds {
  const px = (points: number) => Math.round(points * k);
  return { x: px(x - bounds.x), y: px(y - bounds.y), width: px(width), height: px(height) };
}
