/**
 * NAME     draw-fix: which refinements of the drawing are on
 * PURPOSE  a refinement that disturbs somewhere is switched off in one line
 * SCOPE    drawFix, DRAW_FIX
 */
export const DRAW_FIX = Object.freeze({
  /** A square of a figure stands outside it. */
  squareOut: true,
  /** Without a figure, a square stands on the page's clear side. */
  squareClear: true,
});

export function drawFix(name: keyof typeof DRAW_FIX): boolean {
  return DRAW_FIX[name];
}
