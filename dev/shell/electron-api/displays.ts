/**
 * NAME     displays: Electron's `screen` in the development shell
 * PURPOSE  Reports the simulated desktop's displays and pointer.
 * SCOPE    Exports createDisplays and displayMatching.
 */
import { EventEmitter } from "node:events";
import { isDeepStrictEqual } from "node:util";
import type { Bounds, Display, Displays, Point } from "#main/shell/contract.ts";
import type { DesktopPort } from "../desktop-port.ts";

export function createDisplays(desktop: DesktopPort): Displays {
  const events = new EventEmitter();
  let known = desktop.displays();
  desktop.onDisplaysChanged(() => {
    const before = known;
    known = desktop.displays();
    tellChanges(events, before, known);
  });
  const nearest = (point: Point) => displayNearest(desktop.displays(), point);
  return {
    getAllDisplays: () => desktop.displays(),
    getPrimaryDisplay: () => first(desktop.displays()),
    getDisplayNearestPoint: nearest,
    getDisplayMatching: (rect) => {
      if (!Object.values(rect).every(Number.isInteger))
        throw new TypeError("Error processing argument at index 0, conversion failure");
      return displayMatching(desktop.displays(), rect);
    },
    getCursorScreenPoint: () => {
      const { x, y } = desktop.pointer();
      return { x: Math.round(x), y: Math.round(y) };
    },
    dipToScreenRect: (window, rect) => {
      const displays = desktop.displays();
      const display = displayMatching(displays, window?.getBounds() ?? rect);
      return {
        ...moved(rect, display.bounds, inPixels(displays, display), display.scaleFactor),
        width: Math.round(rect.width * display.scaleFactor),
        height: Math.round(rect.height * display.scaleFactor),
      };
    },
    dipToScreenPoint: (point) => {
      const display = nearest(point);
      const pixels = inPixels(desktop.displays(), display);
      return moved(point, display.bounds, pixels, display.scaleFactor);
    },
    screenToDipPoint: (point) => {
      const displays = desktop.displays();
      const places = displays.map((one) => ({ ...one, bounds: inPixels(displays, one) }));
      const { id, bounds, scaleFactor } = displayNearest(places, point);
      const display = displays.find((one) => one.id === id) ?? first(displays);
      return moved(point, bounds, display.bounds, 1 / scaleFactor);
    },
    on: events.on.bind(events),
    removeListener: events.removeListener.bind(events),
  };
}

/** Converts a position on a display between points and pixels. */
function moved({ x, y }: Point, from: Point, to: Point, by: number): Point {
  return { x: Math.round(to.x + (x - from.x) * by), y: Math.round(to.y + (y - from.y) * by) };
}

/** Returns a display's bounds in pixels. Displays are laid out from the primary one, and adjacent ones stay adjacent. */
function inPixels(displays: Display[], wanted: Display): Bounds {
  const laid = new Map<number, Bounds>();
  const sized = ({ size, scaleFactor }: Display) => ({
    width: size.width * scaleFactor,
    height: size.height * scaleFactor,
  });
  const { x, y } = first(displays).bounds;
  laid.set(first(displays).id, { x, y, ...sized(first(displays)) });
  for (let round = 1; round < displays.length; round++)
    for (const display of displays) {
      if (laid.has(display.id)) continue;
      const beside = displays.find((one) => laid.has(one.id) && touch(one.bounds, display.bounds));
      const base = beside && laid.get(beside.id);
      if (beside && base)
        laid.set(display.id, besides(beside, base, display.bounds, sized(display)));
    }
  return laid.get(wanted.id) ?? { ...wanted.bounds, ...sized(wanted) };
}

function besides(
  { bounds, scaleFactor }: Display,
  base: Bounds,
  { x, y, width, height }: Bounds,
  size: { width: number; height: number },
): Bounds {
  const along = {
    x: base.x + (x - bounds.x) * scaleFactor,
    y: base.y + (y - bounds.y) * scaleFactor,
  };
  if (x === bounds.x + bounds.width) along.x = base.x + base.width;
  else if (x + width === bounds.x) along.x = base.x - size.width;
  else if (y + height === bounds.y) along.y = base.y - size.height;
  return { ...along, ...size };
}

function touch(a: Bounds, b: Bounds): boolean {
  return (
    a.x <= b.x + b.width && b.x <= a.x + a.width && a.y <= b.y + b.height && b.y <= a.y + a.height
  );
}

function tellChanges(events: EventEmitter, before: Display[], now: Display[]): void {
  for (const display of now) {
    const old = before.find(({ id }) => id === display.id);
    if (!old) events.emit("display-added", {}, display);
    else if (!isDeepStrictEqual(old, display))
      events.emit("display-metrics-changed", {}, display, changes(old, display));
  }
  for (const display of before)
    if (!now.some(({ id }) => id === display.id)) events.emit("display-removed", {}, display);
}

function changes(old: Display, display: Display): string[] {
  const names = ["bounds", "workArea", "scaleFactor"] as const;
  return names.filter((name) => !isDeepStrictEqual(old[name], display[name]));
}

/** Returns the display that holds most of the rectangle, otherwise the nearest. */
export function displayMatching(displays: Display[], rect: Bounds): Display {
  const shared = ({ bounds }: Display) => overlap(bounds, rect);
  const best = [...displays].sort((a, b) => shared(b) - shared(a))[0];
  if (best && shared(best) > 0) return best;
  const middle = { x: rect.x + rect.width / 2, y: rect.y + rect.height / 2 };
  return displayNearest(displays, middle);
}

function displayNearest(displays: Display[], point: Point): Display {
  return first([...displays].sort((a, b) => away(a.bounds, point) - away(b.bounds, point)));
}

function first(displays: Display[]): Display {
  const [display] = displays;
  if (!display) throw new Error("The desktop has no display.");
  return display;
}

function overlap(a: Bounds, b: Bounds): number {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x);
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y);
  return Math.max(0, width) * Math.max(0, height);
}

function away(rect: Bounds, { x, y }: Point): number {
  const dx = Math.max(rect.x - x, 0, x - (rect.x + rect.width - 1));
  const dy = Math.max(rect.y - y, 0, y - (rect.y + rect.height - 1));
  return Math.hypot(dx, dy);
}
