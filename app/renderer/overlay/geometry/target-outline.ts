/**
 * NAME     target-outline: the mark on an element of the screen
 * PURPOSE  A mark fits its control closely, and a window-sized element is never ringed.
 * SCOPE    Exports targetOutlineBeat, pointRingBeat and scenesDraw. Native pixels.
 */
import {
  type Box,
  boxArea,
  growBox,
  intersectBoxes,
  type Point,
  scaleOf,
  type Size,
} from "#page/lib/common/geometry.ts";
import { type MarkBeat, markFor } from "#page/lib/moxel/ink/mark-kit/index.ts";
import type { ShownBeat } from "#page/lib/moxel/ink/teach-style.ts";
import { workArea } from "../coordinates.ts";
import { hasArea, isFinitePoint } from "./boxes.ts";

/** As fractions of the screen's area. Anything larger is a window, not a control. */
const LARGEST_OUTLINED = 0.35;
const LARGEST_POINTED_AT = 0.18;
const POINT_RING_PT = 34;

export interface Outlined {
  bounds: Box;
  key?: string;
  role?: string;
  label?: string;
}
export interface OutlineOptions {
  label: string;
  viewBox: Size;
  k: number;
  token?: string;
  edge?: string;
  step?: number;
  intent?: string;
  /** The mark asked for by name. */
  kind?: string;
  /** The height of the Mac's menu bar. Measured here when absent. */
  menuBar?: number;
}

/** Returns null for an element that is off the screen or covers too much of it. */
export function targetOutlineBeat(entry: Outlined, options: OutlineOptions): MarkBeat | null {
  const { label, token, edge, menuBar, ...context } = options;
  const { viewBox, k } = context;
  const { key, role } = entry;
  const bounds = readBounds(entry.bounds);
  const isFramed = viewBox.w > 0 && viewBox.h > 0;
  const box = isFramed ? intersectBoxes(bounds, { x: 0, y: 0, ...viewBox }) : bounds;
  if (!box || (isFramed && boxArea(box) > LARGEST_OUTLINED * boxArea(viewBox))) return null;
  return markFor(
    {
      box,
      label: label || entry.label || "",
      ...(role ? { role } : {}),
      ...(key ? { key } : {}),
      ...(token ? { token } : {}),
      ...(edge ? { edge } : {}),
    },
    {
      ...context,
      color: "coral",
      clipped: box.w < bounds.w - 0.5 || box.h < bounds.h - 0.5,
      menuBar: menuBar ?? menuBarStrip(k),
    },
  );
}

function readBounds({ x, y, w, h }: Box): Box {
  const read = (value: number) => (Number.isFinite(value) ? value : 0);
  return { x: read(x), y: read(y), w: Math.max(0, read(w)), h: Math.max(0, read(h)) };
}

/** Only the Mac's bar hides what the overlay draws there. */
function menuBarStrip(k: number): number {
  return new URLSearchParams(location.search).get("dock") === "corner" ? 0 : workArea().top * k;
}

export interface PointedAt extends Point {
  /** The element's size, when the point is grounded on one. */
  bounds?: Size | null | undefined;
  role?: string | undefined;
  label?: string | undefined;
}

/** Returns the ink around a point's target: the element's own mark, or a plain ring for a guess. */
export function pointRingBeat(
  point: PointedAt,
  dpr: number,
  viewBox: Size,
  menuBar?: number,
): MarkBeat {
  const k = scaleOf(dpr);
  const { x, y, bounds, role } = point;
  const strip = menuBar ?? menuBarStrip(k);
  const context = { viewBox, k, color: "teal", menuBar: strip } as const;

  const element = bounds && growBox({ x, y, w: 0, h: 0 }, bounds.w / 2, bounds.h / 2);
  if (hasArea(element) && !isGiant(element, viewBox)) {
    const label = point.label?.trim() ?? "";
    const mark = markFor({ box: element, label, ...(role ? { role } : {}) }, context);
    if (mark) return mark;
  }
  if (isFinitePoint(point) && y >= 0 && y < strip) {
    // A ring would be hidden behind the menu bar, so the kit draws an arrow from below.
    const top = Math.max(0, y - 10 * k);
    const box = { x: x - 10 * k, y: top, w: 20 * k, h: Math.min(strip, y + 10 * k) - top };
    const arrow = markFor({ box, label: "" }, context);
    if (arrow) {
      const { mark: _kind, ...unnamed } = arrow;
      return unnamed;
    }
  }
  const rim = [x + POINT_RING_PT * k, y] as const;
  return { kind: "shape", shape: "circle", coords: [[x, y], rim], label: "", color: "teal" };
}

/** Judged by area, so that a wide, thin element such as an address bar keeps its mark. */
function isGiant(size: Size, screen: Size): boolean {
  if (!(screen.w > 0 && screen.h > 0)) return false;
  return boxArea(size) > LARGEST_POINTED_AT * boxArea(screen);
}

/** True if any of the scenes puts ink on the screen. */
export function scenesDraw(scenes: readonly { beats: readonly ShownBeat[] }[]): boolean {
  const draws = (beat: ShownBeat) =>
    beat.kind === "point" ? !("none" in beat) : ["shape", "text", "target"].includes(beat.kind);
  return scenes.some(({ beats }) => beats.some(draws));
}
