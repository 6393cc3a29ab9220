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
import { frontFirst, type ShellWindowOver } from "./window.ts";

/** `captured`: as the system's own screen capture gives it, without the windows that are kept out of it. */
export async function screenPicture(
  host: Host,
  display: Display,
  captured = false,
): Promise<Picture | null> {
  const ground = await host.desktop.picture(display.id);
  if (!ground) return null;
  const { width, height } = ground;
  const by = width / display.size.width;
  const windows = frontFirst(host)
    .filter((window) => !(captured && window.hiddenFromCaptures))
    .reverse();
  const layers = await Promise.all(
    windows.map((window) => layerOf(window, inPixels(window.getBounds(), display, by), ground)),
  );
  const raw = { width, height, channels: 4 } as const;
  const data = await sharp(ground.data, { raw, limitInputPixels: false })
    .composite(layers.filter((layer) => layer !== null))
    .raw()
    .toBuffer();
  return { width, height, data };
}

function inPixels({ x, y, width, height }: Bounds, { bounds }: Display, by: number): Bounds {
  const [left, top] = [Math.round((x - bounds.x) * by), Math.round((y - bounds.y) * by)];
  return { x: left, y: top, width: Math.round(width * by), height: Math.round(height * by) };
}

/** What of the window lies on the display; null for nothing, and for a page that has gone. */
async function layerOf(
  { webContents, opacity }: ShellWindowOver,
  at: Bounds,
  ground: Pick<Picture, "width" | "height">,
): Promise<OverlayOptions | null> {
  const [left, top] = [Math.max(0, at.x), Math.max(0, at.y)];
  const width = Math.min(ground.width, at.x + at.width) - left;
  const height = Math.min(ground.height, at.y + at.height) - top;
  if (width <= 0 || height <= 0) return null;
  const page = await webContents.picture();
  if (page.length === 0) return null;
  const fitted = sharp(page)
    .ensureAlpha()
    .resize(at.width, at.height, { fit: "fill" })
    .extract({ left: left - at.x, top: top - at.y, width, height });
  const input = await fitted.raw().toBuffer();
  if (opacity < 1) for (let i = 3; i < input.length; i += 4) input[i] = (input[i] ?? 0) * opacity;
  return { input, raw: { width, height, channels: 4 }, left, top };
}
