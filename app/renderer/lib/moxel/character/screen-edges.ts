/**
 * NAME     screen-edges: where the system's bars send Moxel and the screen-control pill
 * PURPOSE  Moxel flies home to the notch or to the taskbar's corner, and the pill clears the taskbar.
 * SCOPE    Exports MoxelScreenEdges and its members, for the overlay page. Pure.
 */
import type { Size } from "#page/lib/common/geometry.ts";

export type Dock = "notch" | "corner";
/** The thickness of the system's bar along each edge, in points. */
export type BarInset = Partial<Record<"bottom" | "left" | "right", number>>;

/** How far from the right edge the corner home lies. */
export const DOCK_MARGIN = 24;
/** Equal to the pill's place in the page's style sheet. */
export const PILL_MARGIN = 24;
/** Moxel flies this share of its height past the edge, so that it seems to go in. */
const OVERSHOOT = 0.3;

export function dockFromQuery(search?: string | null): Dock {
  return new URLSearchParams(search ?? "").get("dock") === "corner" ? "corner" : "notch";
}

/** Returns the way home from the centre (cx, cy), in a window of w by h. */
export function dockOffset(
  dock: Dock,
  cx: number,
  cy: number,
  box: Partial<Size> | null,
  w: number,
  h: number,
): { tx: number; ty: number } {
  const past = OVERSHOOT * (box?.h || 0);
  const [x, y] = dock === "corner" ? [w - DOCK_MARGIN, h + past] : [w / 2, -past];
  return { tx: Math.round(x - cx), ty: Math.round(y - cy) };
}

/** Returns CSS lengths. An empty one keeps the style sheet's place. */
export function pillOffsets(inset: BarInset | null | undefined, corner?: string) {
  const length = (bar = 0) => (Number.isFinite(bar) && bar > 0 ? `${PILL_MARGIN + bar}px` : "");
  return {
    bottom: length(inset?.bottom),
    right: corner === "bl" ? "" : length(inset?.right),
    left: corner === "bl" ? length(inset?.left) : "",
  };
}

export const MoxelScreenEdges = Object.freeze({
  DOCK_MARGIN,
  PILL_MARGIN,
  dockFromQuery,
  dockOffset,
  pillOffsets,
});
