/**
 * NAME     painted: tells the main process which pixels are his
 * PURPOSE  an agent never clicks him or his cards, and sees neither in its pictures
 * SCOPE    reportPainted, snapOut
 */
import type { Box } from "#page/lib/common/geometry.ts";
import { tell } from "../bridge.ts";
import { sayPaintedRects } from "../say/index.ts";
import { residentBox, residentElement } from "./index.ts";

const GRID = 8;
let lastSent: string | null = null;

/** Sent only when it changed, on a grid that swallows small sways. */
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
  tell((ov) => ov.reportPainted(rects));
}

export function snapOut({ x, y, w, h }: Box): Box {
  const [x0, y0] = [Math.floor(x / GRID) * GRID, Math.floor(y / GRID) * GRID];
  return {
    x: x0,
    y: y0,
    w: Math.ceil((x + w) / GRID) * GRID - x0,
    h: Math.ceil((y + h) / GRID) * GRID - y0,
  };
}
