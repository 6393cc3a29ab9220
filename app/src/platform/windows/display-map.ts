/**
 * NAME     display-map: each display in points and in pixels, for the helpers
 * PURPOSE  Helpers convert points with the shell's own numbers. A display with doubtful values is
 *          omitted.
 * SCOPE    readDisplays; keepInEnvironment, which passes the map to helpers started later
 */
import type { Displays } from "#main/shell/contract.ts";
import type { Rect } from "#page/lib/common/geometry.ts";
import type { DisplayMapEntry } from "../types.ts";

export const DISPLAY_MAP_ENV = "OTTERVALE_DISPLAY_MAP";
const MAX_DISPLAYS = 16;
const MAX_COORD = 1_000_000;
const [SCALE_MIN, SCALE_MAX] = [0.5, 8];

export function readDisplays(screen: Displays): DisplayMapEntry[] {
  return screen
    .getAllDisplays()
    .flatMap(({ id, bounds, scaleFactor: scale }) => {
      const dip = wholeRect(bounds);
      const isSane = Number.isSafeInteger(id) && scale >= SCALE_MIN && scale <= SCALE_MAX;
      // Not simply points times scale: that is wrong when displays have different scales.
      const px = dip && isSane ? toPixels(screen, dip) : null;
      return dip && px ? [{ id, dip, px, scale }] : [];
    })
    .slice(0, MAX_DISPLAYS);
}

export function keepInEnvironment(env: NodeJS.ProcessEnv, displays: DisplayMapEntry[]): void {
  if (displays.length > 0) env[DISPLAY_MAP_ENV] = JSON.stringify({ v: 1, displays });
  else delete env[DISPLAY_MAP_ENV];
}

function toPixels(screen: Displays, dip: Rect): Rect | null {
  try {
    return wholeRect(screen.dipToScreenRect(null, dip));
  } catch {
    return null;
  }
}

function wholeRect({ x, y, width, height }: Rect): Rect | null {
  const isSane =
    [x, y, width, height].every((side) => Number.isInteger(side) && Math.abs(side) <= MAX_COORD) &&
    Math.min(width, height) > 0;
  return isSane ? { x, y, width, height } : null;
}
