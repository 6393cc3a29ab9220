/**
 * NAME     opened: what the app opens in other apps, as the viewer's browser can show it
 * PURPOSE  A finished movie can be watched, although the simulated desktop has no player.
 * SCOPE    pageOf, and shownTypeOf for the server
 */
import { extname } from "node:path";

/** The viewer's address of the file that was opened last. */
export const OPENED_FILE = "opened";

const TYPES = new Map([
  [".mov", "video/mp4"], // Chromium plays a QuickTime file only under this name
  [".mp4", "video/mp4"],
  [".md", "text/plain; charset=utf-8"],
  [".txt", "text/plain; charset=utf-8"],
]);

export const shownTypeOf = (path: string): string | undefined => TYPES.get(extname(path));

/** Returns null for what a browser can't show, such as a folder or a page of the system's settings. */
export function pageOf(opened: string): string | null {
  if (/^https?:/.test(opened)) return opened;
  return shownTypeOf(opened) ? OPENED_FILE : null;
}
