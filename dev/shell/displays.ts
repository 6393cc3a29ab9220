/**
 * NAME     displays: `screen` of the development shell
 * PURPOSE  the displays and the pointer of the desktop beneath
 * SCOPE    createDisplays; displayMatching and displayNearest, also for windows
 */
import { EventEmitter } from "node:events";
import { isDeepStrictEqual } from "node:util";
import type { Bounds, Display, Displays, Point } from "#main/shell/contract.ts";
import type { DesktopPort } from "./desktop-port.ts";

export function createDisplays(desktop: DesktopPort): Displays {
  const events = new EventEmitter();
  // Kept only to compare with the next list; the getters ask the desktop afresh. A change shows
  // only if the desktop returns new Display objects, since one altered in place would equal
  // itself.
  let known = desktop.displays();
  desktop.onDisplaysChanged(() => {
    const before = known;
    // Replaced before the events go out, so a further change made by a listener is compared with
    // the current list.
    known = desktop.displays();
    tellChanges(events, before, known);
  });
  const nearest = (point: Point) => displayNearest(desktop.displays(), point);
  return {
    getAllDisplays: () => desktop.displays(),
    getPrimaryDisplay: () => first(desktop.displays()),
    getDisplayNearestPoint: nearest,
    getDisplayMatching: (rect) => displayMatching(desktop.displays(), rect),
    // The desktop's pointer may lie between points, but callers get whole numbers.
    getCursorScreenPoint: () => {
      const { x, y } = desktop.pointer();
      return { x: Math.round(x), y: Math.round(y) };
    },
    // With a window, its display sets the scale even if the rectangle lies on another one. Without
    // a window the rectangle's own display does.
    dipToScreenRect: (window, rect) => {
      const { bounds, scaleFactor } = displayMatching(
        desktop.displays(),
        window?.getBounds() ?? rect,
      );
      // Only the corner is measured from the display's corner. Width and height have no origin, so
      // they are just multiplied.
      const corner = scaled(rect, bounds, scaleFactor);
      return {
        ...corner,
        width: Math.round(rect.width * scaleFactor),
        height: Math.round(rect.height * scaleFactor),
      };
    },
    dipToScreenPoint: (point) => {
      const { bounds, scaleFactor } = nearest(point);
      return scaled(point, bounds, scaleFactor);
    },
    screenToDipPoint: (point) => {
      const { bounds, scaleFactor } = nearest(point);
      return scaled(point, bounds, 1 / scaleFactor);
    },
    on: events.on.bind(events),
    removeListener: events.removeListener.bind(events),
  };
}

/** A display keeps its corner where it is, in points and in pixels alike; what lies inside scales from there. */
function scaled({ x, y }: Point, { x: left, y: top }: Bounds, by: number): Point {
  // On a display whose left edge is 1440, at scale 2, x = 1500 lies 60 points in and becomes 1440
  // + 120 = 1560.
  return { x: Math.round(left + (x - left) * by), y: Math.round(top + (y - top) * by) };
}

/**
 * Displays are matched by id, so one that returns under a new id counts as added and removed.
 * Additions and changes are emitted first, in list order, then removals. The empty object takes
 * the place of Electron's event argument.
 */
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

/**
 * A change outside these three, such as a new label, still emits the event, but with an empty
 * list.
 */
function changes(old: Display, display: Display): string[] {
  const names = ["bounds", "workArea", "scaleFactor"] as const;
  return names.filter((name) => !isDeepStrictEqual(old[name], display[name]));
}

/** The one that holds most of the rectangle, else the nearest. */
export function displayMatching(displays: Display[], rect: Bounds): Display {
  const shared = ({ bounds }: Display) => overlap(bounds, rect);
  // Sorts a copy, because sort works in place and would reorder the desktop's own array. The sort
  // is stable, so on equal overlap the earlier display wins.
  const best = [...displays].sort((a, b) => shared(b) - shared(a))[0];
  // An empty rectangle overlaps nothing, even inside a display, and is placed by its middle
  // instead.
  if (best && shared(best) > 0) return best;
  const middle = { x: rect.x + rect.width / 2, y: rect.y + rect.height / 2 };
  return displayNearest(displays, middle);
}

export function displayNearest(displays: Display[], point: Point): Display {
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
  // A negative extent means a gap. Without the clamps, two gaps would multiply to a positive area
  // for displays that only lie diagonally apart.
  return Math.max(0, width) * Math.max(0, height);
}

function away(rect: Bounds, { x, y }: Point): number {
  // Zero inside the display. The last column is x + width - 1, so with two displays 1440 wide side
  // by side, x = 1440 is 1 away from the left one and 0 from the right one.
  const dx = Math.max(rect.x - x, 0, x - (rect.x + rect.width - 1));
  const dy = Math.max(rect.y - y, 0, y - (rect.y + rect.height - 1));
  return Math.hypot(dx, dy);
}
