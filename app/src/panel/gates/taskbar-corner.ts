/**
 * NAME     taskbar-corner: positions the panel in the corner by the clock
 * PURPOSE  The panel sits beside the taskbar without covering it, on any edge and when it auto-hides.
 * SCOPE    Exports taskbarEdge, panelRect, frameFor, behind and onOtherDisplay. Pure; in points.
 */
import { AUTOHIDE_RESERVE } from "#main/shared/taskbar.ts";
import { boxesOverlap, rectToBox, type Rect } from "#page/lib/common/geometry.ts";

export type Size = Pick<Rect, "width" | "height">;
export interface DisplayArea {
  id?: number;
  bounds: Rect;
  workArea: Rect;
}

export const EDGES = ["bottom", "top", "left", "right"] as const;
export type Edge = (typeof EDGES)[number];

/** The distance from the taskbar and the screen's edge, as in the system's own flyouts. */
const PANEL_MARGIN = 12;
/** The gap between the card and the taskbar. */
const GAP = 8;

/** "none": the taskbar hides itself, or this display has none. */
export function taskbarEdge(bounds: Rect, work: Rect): Edge | "none" {
  if (!isArea(bounds) || !isArea(work)) return "none";
  const insets: [Edge, number][] = [
    ["bottom", bounds.y + bounds.height - (work.y + work.height)],
    ["top", work.y - bounds.y],
    ["right", bounds.x + bounds.width - (work.x + work.width)],
    ["left", work.x - bounds.x],
  ];
  const [edge, inset] = insets.reduce((widest, one) => (one[1] > widest[1] ? one : widest));
  return inset > 0 ? edge : "none";
}

/** A rectangle of that size in the corner by the clock. */
export function panelRect(
  { bounds, workArea }: DisplayArea,
  size: Size,
  /** `edge` is assumed when the taskbar auto-hides. With `flush` there is no gap to the taskbar. */
  { edge: assumed, flush = false }: { edge?: Edge; flush?: boolean } = {},
): (Rect & { edge: Edge | "none" }) | null {
  if (!isArea(bounds)) return null;
  const seen = taskbarEdge(bounds, workArea);
  const edge = seen === "none" ? (assumed ?? seen) : seen;
  const side = edge === "none" ? "bottom" : edge;
  const area =
    seen === "none" ? inside(bounds, side, AUTOHIDE_RESERVE) : isArea(workArea) ? workArea : bounds;
  const width = fitted(size.width, area.width);
  const height = fitted(size.height, area.height);
  const margin = (of: Edge) => (flush && of === side ? 0 : PANEL_MARGIN);
  const x =
    side === "left" ? area.x + margin("left") : area.x + area.width - margin("right") - width;
  const y =
    side === "top" ? area.y + margin("top") : area.y + area.height - margin("bottom") - height;
  return { x: Math.round(x), y: Math.round(y), width, height, edge };
}

/**
 * Returns the window for a card of that size. With a solid backdrop the window includes the gap to the taskbar.
 * The system's glass fills the whole window, so there the window is exactly the card.
 */
export function frameFor(
  display: DisplayArea,
  card: Size,
  backdrop: "acrylic" | "solid",
): { window: Rect; card: Rect; edge: Edge } | null {
  const seen = taskbarEdge(display.bounds, display.workArea);
  const edge = seen === "none" ? "bottom" : seen;
  const isUpright = edge === "left" || edge === "right";
  const [width, height] = [Math.round(card.width), Math.round(card.height)];
  if (!(width > 0 && height > 0)) return null;
  const size = { width: width + (isUpright ? GAP : 0), height: height + (isUpright ? 0 : GAP) };
  const outer = panelRect(display, size, { edge, flush: true });
  if (!outer) return null;
  const { edge: _, ...window } = outer;
  const shown = inside(window, edge, GAP);
  return { window: backdrop === "acrylic" ? shown : window, card: shown, edge };
}

/** Returns the card's position just behind the taskbar, where the rise starts. */
export function behind(rect: Rect, edge: Edge): Rect {
  const [across, down] = [rect.width + GAP, rect.height + GAP];
  switch (edge) {
    case "top":
      return { ...rect, y: rect.y - down };
    case "left":
      return { ...rect, x: rect.x - across };
    case "right":
      return { ...rect, x: rect.x + across };
    case "bottom":
      return { ...rect, y: rect.y + down };
  }
}

/** True if part of the rectangle would be visible on another display. */
export function onOtherDisplay(
  rect: Rect,
  displays: readonly DisplayArea[],
  home: DisplayArea,
): boolean {
  return displays.some(
    (one) =>
      one !== home &&
      (one.id === undefined || one.id !== home.id) &&
      !isSame(one.bounds, home.bounds) && // a mirrored display
      boxesOverlap(rectToBox(one.bounds), rectToBox(rect)),
  );
}

/** Returns the rectangle minus a strip along one edge. */
function inside({ x, y, width, height }: Rect, edge: Edge, strip: number): Rect {
  const isUpright = edge === "left" || edge === "right";
  return {
    x: edge === "left" ? x + strip : x,
    y: edge === "top" ? y + strip : y,
    width: isUpright ? width - strip : width,
    height: isUpright ? height : height - strip,
  };
}

function fitted(wanted: number, area: number): number {
  return Math.max(1, Math.min(Math.round(wanted) || 1, area - 2 * PANEL_MARGIN));
}
function isArea({ x, y, width, height }: Rect): boolean {
  return [x, y, width, height].every(Number.isFinite) && width > 0 && height > 0;
}
function isSame(a: Rect, b: Rect): boolean {
  return a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;
}
