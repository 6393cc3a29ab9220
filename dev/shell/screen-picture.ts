/**
 * NAME     screen-picture: a display as a person sees it
 * PURPOSE  lays the app's windows over the desktop, each with its transparency, in the display's own pixels
 * SCOPE    screenPicture, for captures of the screen and for looking at a run
 * NOTES    millions of pixels are handled outside this thread, on which the app's own main process runs
 */
import sharp, { type OverlayOptions } from "sharp";
import type { Bounds, Display } from "#main/shell/contract.ts";
import type { Picture } from "./desktop-port.ts";
import type { Host } from "./host.ts";
import { frontFirst, type ShellWindowOver } from "./electron-api/window.ts";

/** `captured`: as the system's own screen capture gives it, without the windows that are kept out of it. */
export async function screenPicture(
  host: Host,
  display: Display,
  captured = false,
): Promise<Picture | null> {
  const windows = frontFirst(host)
    .filter((window) => !(captured && window.hiddenFromCaptures))
    .reverse();
  // all at once: what stands on the screen now may be gone a moment later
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

/** What of the window lies on the display; null for nothing. */
async function layerOf(window: ShellWindowOver, display: Display): Promise<OverlayOptions | null> {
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

/** From the display's own corner. */
function inPixels({ x, y, width, height }: Bounds, { bounds, scaleFactor: k }: Display): Bounds {
  const px = (points: number) => Math.round(points * k);
  return { x: px(x - bounds.x), y: px(y - bounds.y), width: px(width), height: px(height) };
}
