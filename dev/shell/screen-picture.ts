/**
 * NAME     screen-picture: renders a display as the user sees it
 * PURPOSE  Composites the app's windows over the desktop, with their transparency, in physical pixels.
 * SCOPE    Exports screenPicture, for screen captures and screenshots.
 * NOTES    Pixel work runs off this thread, which is the app's main thread.
 */
import type { OverlayOptions } from "sharp";
import type { Bounds, Display } from "#main/shell/contract.ts";
import { clamp } from "#page/lib/common/geometry.ts";
import type { Picture } from "./desktop-port.ts";
import { loadSharp } from "./load-sharp.ts";
import { type DevWindow, frontFirst, type Host } from "./electron-api/window.ts";

/** The drawn part of a page begins at a multiple of this many points, which is a whole pixel at every usual scale. */
const CELL = 8;
/** In points. */
const MARGIN = 64;

/** With `captured`, leaves out content-protected windows, as the system's screen capture does. */
export async function screenPicture(
  host: Host,
  display: Display,
  captured = false,
): Promise<Picture | null> {
  const sharp = await loadSharp();
  const windows = frontFirst(host)
    .filter((window) => !(captured && window.hiddenFromCaptures))
    .reverse();
  // Capture everything at once, since the screen may change a moment later.
  const [ground, ...layers] = await Promise.all([
    host.desktop.picture(display.id),
    ...windows.map((window) => layerOf(window, display)),
  ]);
  const drawn = layers.filter((layer) => layer !== null);
  if (!ground || drawn.length === 0) return ground;
  const { width, height } = ground;
  const raw = { width, height, channels: 4 } as const;
  const data = await sharp(ground.data, { raw, limitInputPixels: false })
    .composite(drawn)
    .raw()
    .toBuffer();
  return { width, height, data };
}

/** Returns the part of the window that is on the display, or null if none is. */
async function layerOf(window: DevWindow, display: Display): Promise<OverlayOptions | null> {
  if (!visiblePart(window.getBounds(), display)) return null;
  const drawn = await drawnPart(window).catch((error: unknown) => {
    if (window.isDestroyed()) return null; // it closed while the picture was taken
    throw error;
  });
  const part = drawn && visiblePart(drawn.bounds, display);
  if (!part) return null;
  const { at, left, top, width, height } = part;
  const sharp = await loadSharp();
  const input = await sharp(drawn.png)
    .ensureAlpha()
    .resize(at.width, at.height, { fit: "fill" })
    .extract({ left: left - at.x, top: top - at.y, width, height })
    .raw()
    .toBuffer();
  const { opacity } = window;
  if (opacity < 1) for (let i = 3; i < input.length; i += 4) input[i] = (input[i] ?? 0) * opacity;
  for (const bounds of window.covered) {
    const over = visiblePart(bounds, display);
    if (!over) continue;
    const from = clamp(over.left - left, 0, width);
    const to = clamp(over.left + over.width - left, 0, width);
    const end = Math.min(height, over.top + over.height - top);
    for (let row = Math.max(0, over.top - top); row < end; row++)
      input.fill(0, (row * width + from) * 4, (row * width + to) * 4);
  }
  return { input, raw: { width, height, channels: 4 }, left, top };
}

/** In physical pixels of the display: the whole rectangle (`at`), and what of it is on the display. */
function visiblePart(bounds: Bounds, display: Display) {
  const at = inPixels(bounds, display);
  const screen = inPixels(display.bounds, display);
  const [left, top] = [Math.max(0, at.x), Math.max(0, at.y)];
  const width = Math.min(screen.width, at.x + at.width) - left;
  const height = Math.min(screen.height, at.y + at.height) - top;
  return width > 0 && height > 0 ? { at, left, top, width, height } : null;
}

/**
 * Leaves out the empty space around what a transparent page shows. A picture of a whole overlay takes Chromium half a
 * second of processor time, and a small sketch that finds the part takes a twentieth of that.
 */
async function drawnPart(window: DevWindow): Promise<{ png: Buffer; bounds: Bounds } | null> {
  const { page } = window;
  const bounds = window.getBounds();
  if (!page.transparent) return { png: await page.picture(), bounds };
  const { x, y, width, height } = bounds;
  const sketch = await page.picture({ x: 0, y: 0, width, height, scale: 1 / CELL });
  const part = await drawnCells(sketch, bounds);
  if (!part) return null;
  const png = await page.picture({ ...part, scale: 1 });
  return { png, bounds: { ...part, x: x + part.x, y: y + part.y } };
}

/** Returns the part of the window that is not transparent, with a margin for what moves meanwhile. */
async function drawnCells(sketch: Buffer, window: Bounds): Promise<Bounds | null> {
  const sharp = await loadSharp();
  const pixels = sharp(sketch).ensureAlpha().raw();
  const { data, info } = await pixels.toBuffer({ resolveWithObject: true });
  let [left, top, right, bottom] = [info.width, info.height, -1, -1];
  for (let pixel = 0; pixel < info.width * info.height; pixel++) {
    if (data[pixel * 4 + 3] === 0) continue;
    const [x, y] = [pixel % info.width, Math.floor(pixel / info.width)];
    [left, top] = [Math.min(left, x), Math.min(top, y)];
    [right, bottom] = [Math.max(right, x), Math.max(bottom, y)];
  }
  if (right < 0) return null;
  const across = toPoints(left, right + 1, window.width / info.width, window.width);
  const down = toPoints(top, bottom + 1, window.height / info.height, window.height);
  return { x: across.from, width: across.length, y: down.from, height: down.length };
}

function toPoints(first: number, end: number, pointsPerPixel: number, longest: number) {
  const from = Math.max(0, Math.floor((first * pointsPerPixel - MARGIN) / CELL) * CELL);
  const to = Math.min(longest, Math.ceil((end * pointsPerPixel + MARGIN) / CELL) * CELL);
  return { from, length: to - from };
}

/** Converts to physical pixels relative to the display's corner. */
function inPixels({ x, y, width, height }: Bounds, { bounds, scaleFactor: k }: Display): Bounds {
  const px = (points: number) => Math.round(points * k);
  return { x: px(x - bounds.x), y: px(y - bounds.y), width: px(width), height: px(height) };
}
