/**
 * NAME     note-layout: a note laid out at one place
 * PURPOSE  Handwritten, typed and font notes share these fields, so one set of rules places them all.
 * SCOPE    Exports NoteLayout and the functions that move one. Native pixels.
 */
import { type Box, type Pair, translateBox } from "#page/lib/common/geometry.ts";

export interface NoteLayout {
  /** Pixels per em. */
  size: number;
  /** The inked area. */
  box: Box;
  lineBoxes: readonly { x: number; base: number; w: number }[];
  /** Baseline of the first line. */
  baseline: number;
  strokes?: readonly { pts: readonly Pair[] }[];
}

/** Lays a note out at its requested place, wrapped to a width. Returns null if it cannot. */
export type LayOut<Layout extends NoteLayout> = (maxWidth: number) => Layout | null;

export interface Shift {
  dx: number;
  dy: number;
}

export function boxShifted(box: Box, { dx, dy }: Shift): Box {
  return translateBox(box, { x: dx, y: dy });
}

export function shiftLayout<Layout extends NoteLayout>(layout: Layout, shift: Shift): Layout {
  const { dx, dy } = shift;
  if (dx === 0 && dy === 0) return layout;
  const strokes = layout.strokes?.map((stroke) => ({
    ...stroke,
    pts: stroke.pts.map(([x, y]): Pair => [x + dx, y + dy]),
  }));
  return {
    ...layout,
    ...(strokes && { strokes }),
    box: boxShifted(layout.box, shift),
    lineBoxes: layout.lineBoxes.map(({ x, base, w }) => ({ x: x + dx, base: base + dy, w })),
    baseline: layout.baseline + dy,
  };
}

/** Moves a layout so that its box's top-left corner is at a point. */
export function layoutAt<Layout extends NoteLayout>(layout: Layout, x: number, y: number): Layout {
  return shiftLayout(layout, { dx: x - layout.box.x, dy: y - layout.box.y });
}

/** Where the layout is larger than the bounds, their left and top edges win. */
export function layoutInside<Layout extends NoteLayout>(layout: Layout, bounds: Box): Layout {
  const { x, y, w, h } = layout.box;
  return layoutAt(
    layout,
    Math.max(bounds.x, Math.min(x, bounds.x + bounds.w - w)),
    Math.max(bounds.y, Math.min(y, bounds.y + bounds.h - h)),
  );
}
