/**
 * NAME     draw-fix: switches for drawing refinements
 * PURPOSE  A refinement that causes trouble can be turned off in one line.
 * SCOPE    drawFix, DRAW_FIX
 */
export const DRAW_FIX = Object.freeze({
  /** Places a square outside the figure that it is built on. */
  squareOut: true,
  /** Without a figure, places a square on the emptier side of the page. */
  squareClear: true,
  /** Draws a lesson as the model placed it, never as clean marks. */
  lessonLook: true,
  /** Tells a drawing's lines from the page's words. */
  pageLines: true,
  /** Keeps a note near the ink that it is about. */
  nearInk: true,
  /** Writes an area's label inside the area. */
  areaInside: true,
  /** Wraps a note that does not fit on one line. */
  noteWrap: true,
});

export function drawFix(name: keyof typeof DRAW_FIX): boolean {
  return DRAW_FIX[name];
}
