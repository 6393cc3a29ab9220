/**
 * NAME     outline: draws boxes into a picture
 * PURPOSE  For checking that what was read lines up with what is shown.
 * SCOPE    outline, fill
 */
import type { Picture } from "#dev/shell/desktop-port.ts";

export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}
export type Colour = readonly [red: number, green: number, blue: number];

/** Draws a one-pixel line just outside the box, so that its contents stay visible. */
export function outline(picture: Picture, { x, y, w, h }: Box, colour: Colour): void {
  const [left, top] = [Math.round(x) - 1, Math.round(y) - 1];
  const [right, bottom] = [Math.round(x + w), Math.round(y + h)];
  for (let column = left; column <= right; column++) {
    dot(picture, column, top, colour, 1);
    dot(picture, column, bottom, colour, 1);
  }
  for (let row = top; row <= bottom; row++) {
    dot(picture, left, row, colour, 1);
    dot(picture, right, row, colour, 1);
  }
}

export function fill(picture: Picture, box: Box, colour: Colour, opacity = 0.25): void {
  for (let row = Math.round(box.y); row < Math.round(box.y + box.h); row++)
    for (let column = Math.round(box.x); column < Math.round(box.x + box.w); column++)
      dot(picture, column, row, colour, opacity);
}

function dot(
  { width, height, data }: Picture,
  x: number,
  y: number,
  colour: Colour,
  opacity: number,
) {
  if (x < 0 || y < 0 || x >= width || y >= height) return;
  const at = (y * width + x) * 4;
  for (const [i, value] of colour.entries())
    data[at + i] = (data[at + i] ?? 0) * (1 - opacity) + value * opacity;
}
