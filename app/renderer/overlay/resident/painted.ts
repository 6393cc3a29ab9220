/**
 * NAME     painted: reports to the main process which pixels Moxel and its cards cover
 * PURPOSE  The agent never clicks Moxel or its cards, and sees neither in its screenshots.
 * SCOPE    reportPainted
 */
import type { Box } from "#page/lib/common/geometry.ts";
import { sendToMain } from "../bridge.ts";
import { layoutBox, sayItems, stackElement } from "../say/stack.ts";
import { residentBox, residentElement } from "./state.ts";

const GRID = 8;
const TAIL_PT = 12;
let lastSent: string | null = null;

/** Sent only on change, snapped to a grid that absorbs small movements. */
export function reportPainted(): void {
  const rects: Box[] = [];
  const at = residentBox();
  const element = residentElement();
  if (at && element) {
    const drawn = [...element.children]
      .map((child) => child.getBoundingClientRect())
      .filter(({ width, height }) => width > 0 && height > 0);
    const x = Math.min(at.x, ...drawn.map(({ left }) => left));
    const y = Math.min(at.y, ...drawn.map(({ top }) => top));
    const right = Math.max(at.x + at.w, ...drawn.map((one) => one.right));
    const bottom = Math.max(at.y + at.h, ...drawn.map((one) => one.bottom));
    rects.push(snapOut({ x, y, w: right - x, h: bottom - y }));
  }
  rects.push(...sayPaintedRects());
  const text = JSON.stringify(rects);
  if (text === lastSent) return;
  lastSent = text;
  sendToMain((ov) => ov.reportPainted(rects));
}

/** For the main process's mask: the stack with its tails, and every open detail. */
function sayPaintedRects(): Box[] {
  const stack = stackElement();
  if (!stack || stack.hidden || sayItems().length === 0) return [];
  const { x, y, w, h } = layoutBox(stack);
  if (!(w > 0 && h > 0)) return [];
  const details = [...stack.querySelectorAll<HTMLElement>(".say-detail:not([hidden])")];
  return [{ x: x - TAIL_PT, y, w: w + 2 * TAIL_PT, h }, ...details.map(layoutBox)].map(snapOut);
}

function snapOut({ x, y, w, h }: Box): Box {
  const [x0, y0] = [Math.floor(x / GRID) * GRID, Math.floor(y / GRID) * GRID];
  return {
    x: x0,
    y: y0,
    w: Math.ceil((x + w) / GRID) * GRID - x0,
    h: Math.ceil((y + h) / GRID) * GRID - y0,
  };
}
