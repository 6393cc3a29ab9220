/**
 * NAME     pixels: pictures as bytes
 * PURPOSE  reads and writes PNG and JPEG, scales, crops and lays one picture over another
 * SCOPE    used by the shell's images, its captures and the driver
 */
import { decode as readJpeg, encode as writeJpeg } from "jpeg-js";
import { PNG } from "pngjs";
import type { Bounds } from "#main/shell/contract.ts";
import type { Picture } from "./desktop-port.ts";

/** Null for bytes that are no picture. */
export function readPicture(bytes: Uint8Array): Picture | null {
  try {
    const isPng = bytes[0] === 0x89;
    const { width, height, data } = isPng
      ? PNG.sync.read(Buffer.from(bytes))
      : readJpeg(bytes, { useTArray: true, maxMemoryUsageInMB: 1024 });
    return { width, height, data };
  } catch {
    return null;
  }
}

export function toPng({ width, height, data }: Picture): Buffer {
  const png = new PNG({ width, height });
  png.data = Buffer.from(data.buffer, data.byteOffset, data.byteLength);
  return PNG.sync.write(png, { deflateLevel: 3 });
}

export function toJpeg(picture: Picture, quality: number): Buffer {
  const { width, height, data } = picture;
  return writeJpeg({ width, height, data }, quality).data;
}

export function crop(picture: Picture, rect: Bounds): Picture {
  const left = Math.max(0, Math.round(rect.x));
  const top = Math.max(0, Math.round(rect.y));
  const width = Math.max(0, Math.min(picture.width, Math.round(rect.x + rect.width)) - left);
  const height = Math.max(0, Math.min(picture.height, Math.round(rect.y + rect.height)) - top);
  const data = new Uint8Array(width * height * 4);
  for (let row = 0; row < height; row++) {
    const from = ((top + row) * picture.width + left) * 4;
    data.set(picture.data.subarray(from, from + width * 4), row * width * 4);
  }
  return { width, height, data };
}

/** Each new pixel is the mean of what it covers, so that small text stays readable. */
export function scale(picture: Picture, width: number, height: number): Picture {
  if (width === picture.width && height === picture.height) return picture;
  const across = spans(picture.width, width);
  const down = spans(picture.height, height);
  // rows first, into floats: one pass a direction
  const rows = new Float32Array(width * picture.height * 4);
  for (let y = 0; y < picture.height; y++)
    for (let x = 0; x < width; x++)
      mean(across, x, picture.data, y * picture.width * 4, 4, rows, (y * width + x) * 4);
  const data = new Uint8ClampedArray(width * height * 4);
  for (let x = 0; x < width; x++)
    for (let y = 0; y < height; y++)
      mean(down, y, rows, x * 4, width * 4, data, (y * width + x) * 4);
  return { width, height, data: new Uint8Array(data.buffer) };
}

interface Spans {
  first: Int32Array;
  last: Int32Array;
  from: Float64Array;
  to: Float64Array;
}

function spans(old: number, now: number): Spans {
  const made: Spans = {
    first: new Int32Array(now),
    last: new Int32Array(now),
    from: new Float64Array(now),
    to: new Float64Array(now),
  };
  const step = old / now;
  for (let i = 0; i < now; i++) {
    const from = i * step;
    const to = Math.min(old, Math.max(from + step, from + 1e-3));
    made.from[i] = from;
    made.to[i] = to;
    made.first[i] = Math.min(old - 1, Math.floor(from));
    made.last[i] = Math.min(old - 1, Math.ceil(to) - 1);
  }
  return made;
}

function mean(
  { first, last, from, to }: Spans,
  at: number,
  source: ArrayLike<number>,
  start: number,
  stride: number,
  target: { [index: number]: number },
  place: number,
): void {
  const [left = 0, right = 0, begin = 0, end = 0] = [from[at], to[at], first[at], last[at]];
  let [r, g, b, a, whole] = [0, 0, 0, 0, 0];
  for (let i = begin; i <= end; i++) {
    const share = Math.min(right, i + 1) - Math.max(left, i);
    const pixel = start + i * stride;
    r += (source[pixel] ?? 0) * share;
    g += (source[pixel + 1] ?? 0) * share;
    b += (source[pixel + 2] ?? 0) * share;
    a += (source[pixel + 3] ?? 0) * share;
    whole += share;
  }
  target[place] = r / whole;
  target[place + 1] = g / whole;
  target[place + 2] = b / whole;
  target[place + 3] = a / whole;
}

/** Lays `top` over `ground` with its corner at x, y; what falls outside is lost. */
export function layOver(ground: Picture, top: Picture, x: number, y: number, opacity = 1): void {
  const [left, upper] = [Math.max(0, -x), Math.max(0, -y)];
  const right = Math.min(top.width, ground.width - x);
  const lower = Math.min(top.height, ground.height - y);
  for (let row = upper; row < lower; row++)
    for (let column = left; column < right; column++) {
      const from = (row * top.width + column) * 4;
      const to = ((row + y) * ground.width + column + x) * 4;
      const alpha = ((top.data[from + 3] ?? 0) / 255) * opacity;
      if (alpha === 0) continue;
      for (let i = 0; i < 3; i++)
        ground.data[to + i] =
          (top.data[from + i] ?? 0) * alpha + (ground.data[to + i] ?? 0) * (1 - alpha);
      ground.data[to + 3] = Math.max(ground.data[to + 3] ?? 0, (top.data[from + 3] ?? 0) * opacity);
    }
}
