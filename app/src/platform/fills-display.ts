/**
 * NAME     fills-display: whether a window covers its whole display
 * PURPOSE  A playing film or a slide show does; a maximised window stops at the system's own bars.
 * SCOPE    fillsDisplay, for both adapters' overlay areas
 */
import type { LooseRect } from "./types.ts";

export function fillsDisplay(window: LooseRect | null, display: LooseRect | null): boolean {
  const [ours, its] = [edgesOf(window), edgesOf(display)];
  if (!ours || !its) return false;
  return ours.every((edge, i) => Math.abs(edge - (its[i] ?? Number.NaN)) <= 1);
}

/** Left, top, right, bottom. */
function edgesOf(rect: LooseRect | null): number[] | null {
  const { x = Number.NaN, y = Number.NaN, width, height, w = width, h = height } = rect ?? {};
  if (!(Number(w) > 0 && Number(h) > 0)) return null;
  const edges = [x, y, x + Number(w), y + Number(h)];
  return edges.every(Number.isFinite) ? edges : null;
}
