/**
 * NAME     canvas: a small page drawn pixel by pixel
 * PURPOSE  Tests of page analysis know the exact position of everything.
 * SCOPE    Exports createCanvas.
 */
type Level = number | readonly [blue: number, green: number, red: number];

export function createCanvas(width: number, height: number, paper: Level = 255) {
  const bmp = new Uint8Array(width * height * 4).fill(255);
  const dot = (x: number, y: number, level: Level) => {
    if (x < 0 || y < 0 || x >= width || y >= height) return;
    bmp.set(typeof level === "number" ? [level, level, level] : level, (y * width + x) * 4);
  };
  const fill = (x: number, y: number, w: number, h: number, level: Level) => {
    for (let row = y; row < y + h; row++)
      for (let column = x; column < x + w; column++) dot(column, row, level);
  };
  fill(0, 0, width, height, paper);
  return {
    bmp,
    width,
    height,
    fill,
    /** Draws a fake word of that size: strokes 2 pixels wide and 2 apart, joined at the bottom. */
    write(x: number, y: number, w: number, h: number, ink: Level = 20) {
      for (let column = x; column < x + w; column += 4) fill(column, y, 2, h, ink);
      fill(x, y + h - 2, w, 2, ink);
    },
    line(
      [x1, y1]: readonly [number, number],
      [x2, y2]: readonly [number, number],
      ink: Level = 30,
    ) {
      const steps = Math.ceil(Math.hypot(x2 - x1, y2 - y1) * 2);
      for (let i = 0; i <= steps; i++) {
        const [x, y] = [x1 + ((x2 - x1) * i) / steps, y1 + ((y2 - y1) * i) / steps];
        fill(Math.round(x - 0.5), Math.round(y - 0.5), 2, 2, ink);
      }
    },
  };
}
