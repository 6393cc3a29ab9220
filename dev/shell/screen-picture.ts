/**
 * NAME     screen-picture: a display as a person sees it
 * PURPOSE  lays the app's windows over the desktop, each with its transparency, in the display's own pixels
 * SCOPE    screenPicture, for captures of the screen and for looking at a run
 */
import type { Display } from "#main/shell/contract.ts";
import type { Picture } from "./desktop-port.ts";
import type { Host } from "./host.ts";
import { layOver, readPicture, scale } from "./pixels.ts";
import { frontFirst, type ShellWindowOver } from "./window.ts";

/** `captured`: as the system's own screen capture gives it, without the windows that are kept out of it. */
export async function screenPicture(
  host: Host,
  display: Display,
  captured = false,
): Promise<Picture | null> {
  const ground = await host.desktop.picture(display.id);
  if (!ground) return null;
  const picture = { ...ground, data: Uint8Array.from(ground.data) };
  const windows = frontFirst(host)
    .filter((window) => !(captured && window.hiddenFromCaptures))
    .filter((window) => reaches(window, display))
    .reverse();
  const pages = await Promise.all(
    windows.map(async (window) => {
      const page = readPicture(await window.webContents.picture());
      return page ? { window, page, bounds: window.getBounds() } : null;
    }),
  );
  for (const shown of pages) {
    if (!shown) continue;
    const { window, page, bounds } = shown;
    const [x, y] = [bounds.x - display.bounds.x, bounds.y - display.bounds.y];
    const by = picture.width / display.size.width;
    const fitted = scale(page, Math.round(bounds.width * by), Math.round(bounds.height * by));
    layOver(picture, fitted, Math.round(x * by), Math.round(y * by), window.opacity);
  }
  return picture;
}

function reaches(window: ShellWindowOver, { bounds }: Display): boolean {
  const { x, y, width, height } = window.getBounds();
  return (
    x < bounds.x + bounds.width &&
    y < bounds.y + bounds.height &&
    x + width > bounds.x &&
    y + height > bounds.y
  );
}
