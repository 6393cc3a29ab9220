/**
 * NAME     coordinates: between the display's own pixels and the window's points
 * PURPOSE  Ink lands where the main process saw the element, and has the same apparent size on
 *          every screen.
 * SCOPE    inkScale, toPoints, toNativeBox, placeSurfaceBox, workArea, startInsets
 */
import type { WorkAreaInsets } from "#bridge/types/overlay.ts";
import { type Box, clamp, type Point, type Size } from "#page/lib/common/geometry.ts";
import { api } from "./bridge.ts";

/** Between a label or caption and the window's edge, in points. */
const SURFACE_MARGIN = 8;

/** Native pixels per point. */
export function inkScale(viewBox: Size | undefined): number {
  const width = window.innerWidth;
  return viewBox && viewBox.w > 0 && width > 0 ? viewBox.w / width : 1;
}

export function toPoints({ x, y, w, h }: Box, k: number): Box {
  return { x: x / k, y: y / k, w: w / k, h: h / k };
}

export function toNativeBox(box: Box, k: number): Box {
  return toPoints(box, 1 / k);
}

/** Returns the nearest position at which the box lies inside the window. In points. */
export function placeSurfaceBox({ x, y, w, h }: Box): Point {
  const into = (at: number, size: number, room: number) => {
    const margin = clamp((room - size) / 2, 0, SURFACE_MARGIN);
    return Math.max(margin, Math.min(at, room - size - margin));
  };
  return { x: into(x, w, window.innerWidth), y: into(y, h, window.innerHeight) };
}

/** From the main process. The window's own reading is off by the menu bar's height on macOS. */
let insets: WorkAreaInsets | null = null;

/** A change of the insets is announced as a `resize`, since the same things must be placed again. */
export function startInsets(): void {
  const query = new URLSearchParams(location.search);
  const [top, bottom] = [query.get("insetTop"), query.get("insetBottom")];
  if (top && bottom) insets = { top: Number(top) || 0, bottom: Number(bottom) || 0 };
  api()?.on("overlay:insets", (told) => {
    insets = told;
    window.dispatchEvent(new Event("resize"));
  });
}

/** Adds the work area's origin, which the DOM types lack. */
interface ScreenArea extends Pick<Screen, "availWidth" | "availHeight"> {
  availLeft?: number;
  availTop?: number;
}

/** The area not covered by the menu bar, the Dock or a taskbar. */
export function workArea(): { top: number; right: number; bottom: number } {
  const area: ScreenArea = screen;
  const top = (area.availTop ?? 0) - window.screenY;
  const left = (area.availLeft ?? 0) - window.screenX;
  return {
    top: insets?.top ?? (top > 0 && top < 200 ? top : 0),
    right: farEdge(left, area.availWidth, window.innerWidth),
    bottom: insets
      ? window.innerHeight - insets.bottom
      : farEdge(top, area.availHeight, window.innerHeight),
  };
}

/**
 * Falls back to the window's edge when the window is smaller than the screen or the screen's values
 * are invalid.
 */
function farEdge(start: number, length: number, end: number): number {
  const edge = start + length;
  return length > 0 && edge > end / 2 && edge < end ? edge : end;
}
