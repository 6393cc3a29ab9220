import { PNG } from "pngjs";
import { expect, test } from "vitest";
import type { Picture } from "./desktop-port.ts";
import { writeJpeg } from "./jpeg.ts";
import { crop, readPicture, scale } from "./pixels.ts";
import { writePng } from "./png.ts";

/** One number per pixel: 0 is transparent, any other a grey level. */
function greys(...rows: number[][]): Picture {
  const pixels = rows.flat().flatMap((grey) => [grey, grey, grey, grey === 0 ? 0 : 255]);
  return { width: rows[0]?.length ?? 0, height: rows.length, data: Uint8Array.from(pixels) };
}
const reds = ({ data }: Picture) => [...data].filter((_, i) => i % 4 === 0);

test("PNG reading and writing agree with another library", () => {
  const noise = Uint8Array.from({ length: 7 * 5 * 4 }, (_, i) => (i * 97) % 256);
  const picture = { width: 7, height: 5, data: noise };
  const file = writePng(picture);
  expect([...PNG.sync.read(file).data]).toEqual([...noise]);
  expect(readPicture(file)).toEqual(picture);
});

test.each([
  { said: "told by their left", filterType: 1, colorType: 6 },
  { said: "told by both neighbours", filterType: 3, colorType: 6 },
  { said: "told by the nearest", filterType: 4, colorType: 6 },
  { said: "without transparency", filterType: 4, colorType: 2 },
  { said: "in greys", filterType: -1, colorType: 0 },
] as const)("a foreign PNG reads, its pixels $said", ({ filterType, colorType }) => {
  const png = new PNG({ width: 6, height: 9 });
  for (let i = 0; i < png.data.length; i++) png.data[i] = i % 4 === 3 ? 255 : (i * 31) % 256;
  const file = PNG.sync.write(png, { filterType, colorType });
  expect([...(readPicture(file)?.data ?? [])]).toEqual([...PNG.sync.read(file).data]);
});

test("invalid or truncated bytes decode to null", () => {
  const file = writePng(greys([1, 2], [3, 4]));
  expect(readPicture(file.subarray(0, 50))).toBeNull();
  expect(readPicture(Buffer.from("<svg/>"))).toBeNull();
});

test("a JPEG keeps its colours when it is written and read", () => {
  const data = Uint8Array.from({ length: 32 * 16 * 4 }, (_, i) => [200, 80, 20, 255][i % 4] ?? 0);
  const read = readPicture(writeJpeg({ width: 32, height: 16, data }, 90));
  expect([read?.width, read?.height]).toEqual([32, 16]);
  expect([...(read?.data ?? [])].every((value, i) => Math.abs(value - (data[i] ?? 0)) < 4)).toBe(
    true,
  );
  expect(() => writeJpeg({ width: 32, height: 17, data }, 90)).toThrow();
});

test("scaling down takes the mean, scaling up keeps the pixels", () => {
  expect(reds(scale(greys([10, 30, 50], [10, 30, 50]), 2, 1))).toEqual([17, 43]);
  expect(reds(scale(greys([10, 30, 50, 71], [20, 40, 60, 81]), 2, 1))).toEqual([25, 66]);
  expect(reds(scale(greys([10, 30]), 4, 1))).toEqual([10, 10, 30, 30]);
});

test("a crop is clipped to the picture", () => {
  const cut = crop(greys([1, 2, 3], [4, 5, 6]), { x: 1, y: 1, width: 9, height: 9 });
  expect([cut.width, cut.height, reds(cut)]).toEqual([2, 1, [5, 6]]);
});
