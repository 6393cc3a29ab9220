/**
 * NAME     signs: paints the lettering of the office's signs
 * PURPOSE  The GPU has no fonts, so each sign is written on a 2D canvas first.
 * SCOPE    drawSign
 */
import type { SignSpec } from "./layout.ts";

const FACES = "Urbanist, -apple-system, system-ui, sans-serif";
const LEAST_SIZE = 12;

/** Sizes the canvas to the sign. Text that does not fit at the least size overflows. */
export function drawSign(pen: CanvasRenderingContext2D, spec: SignSpec): void {
  const { w, h, radius = 0, bg, fg, lines, weight, track = 0 } = spec;
  pen.canvas.width = w;
  pen.canvas.height = h;
  pen.fillStyle = bg;
  pen.beginPath();
  pen.roundRect(0, 0, w, h, radius);
  pen.fill();
  pen.fillStyle = fg;
  pen.textBaseline = "middle";

  const widest = (size: number) => {
    pen.font = `${weight} ${size}px ${FACES}`;
    return Math.max(
      ...lines.map((line) => pen.measureText(line).width + size * track * line.length),
    );
  };
  let { size } = spec;
  const room = (radius > 0 ? 0.8 : 0.92) * w;
  while (widest(size) > room && size > LEAST_SIZE) size -= 2;
  const left = (w - widest(size)) / 2;
  lines.forEach((line, i) => {
    const y = h / 2 + (i - (lines.length - 1) / 2) * 1.08 * size;
    if (radius > 0) return pen.fillText(line, 0.1 * w, y);
    if (track === 0) return pen.fillText(line, (w - pen.measureText(line).width) / 2, y);
    let x = left;
    for (const letter of line) {
      pen.fillText(letter, x, y);
      x += pen.measureText(letter).width + size * track;
    }
  });
}
