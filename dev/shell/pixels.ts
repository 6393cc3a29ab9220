/**
 * NAME     pixels: operations on raw pictures
 * PURPOSE  Decodes PNG and JPEG, scales and crops.
 * SCOPE    Used by nativeImage, screen captures and the driver.
 */
import type { Bounds } from "#main/shell/contract.ts";
import type { Picture } from "./desktop-port.ts";
import { readJpeg } from "./jpeg.ts";
import { isPng, readPng } from "./png.ts";

/** Returns null if the bytes are not a picture. */
export function readPicture(file: Uint8Array): Picture | null {
  try {
    const bytes = largestOfIcon(file) ?? file;
    const { width, height, data } = isPng(bytes) ? readPng(bytes) : readJpeg(bytes);
    return { width, height, data };
  } catch {
    return null;
  }
}

/** Returns the largest image of an .ico file that holds PNGs in ascending size, or null for any other file. */
function largestOfIcon(file: Uint8Array): Uint8Array | null {
  const read = new DataView(file.buffer, file.byteOffset, file.byteLength);
  if (read.getUint32(0, true) !== 0x10000) return null;
  const entry = 6 + 16 * (read.getUint16(4, true) - 1);
  const from = read.getUint32(entry + 12, true);
  return file.subarray(from, from + read.getUint32(entry + 8, true));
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

/** Scales by area averaging, so that small text stays readable. */
export function scale(picture: Picture, width: number, height: number): Picture {
  if (width === picture.width && height === picture.height) return picture;
  const by = picture.width / width;
  if (Number.isInteger(by) && by === picture.height / height) return shrink(picture, by);
  const data = new Uint8Array(width * height * 4);
  const stride = picture.width * 4;
  const row = new Float32Array(stride);
  const down = sharesOf(picture.height, height);
  const across = Array.from({ length: width }, (_, x) => sharesOf(picture.width, width)(x));
  for (let y = 0; y < height; y++) {
    row.fill(0.5); // rounds to nearest when truncated
    const { first, weights } = down(y);
    weights.forEach((weight, k) => {
      const from = (first + k) * stride;
      for (let i = 0; i < stride; i++)
        row[i] = (row[i] ?? 0) + (picture.data[from + i] ?? 0) * weight;
    });
    squeeze(row, across, data, y * width * 4);
  }
  return { width, height, data };
}

/** Averages each square of `by` pixels. Captures of a display with that scale need this most, and it takes a third of the time. */
function shrink({ width: stride, height: rows, data: from }: Picture, by: number): Picture {
  const [width, height] = [stride / by, rows / by];
  const data = new Uint8Array(width * height * 4);
  const count = by * by;
  const half = count / 2; // rounds to nearest when truncated
  for (let to = 0; to < data.length; to += 4) {
    const [x, y] = [(to / 4) % width, Math.floor(to / 4 / width)];
    let [r, g, b, a] = [half, half, half, half];
    for (let row = 0; row < by; row++) {
      let at = ((y * by + row) * stride + x * by) * 4;
      for (let column = 0; column < by; column++) {
        r += from[at++] ?? 0;
        g += from[at++] ?? 0;
        b += from[at++] ?? 0;
        a += from[at++] ?? 0;
      }
    }
    data[to] = r / count;
    data[to + 1] = g / count;
    data[to + 2] = b / count;
    data[to + 3] = a / count;
  }
  return { width, height, data };
}

function squeeze(row: Float32Array, across: Shares[], data: Uint8Array, start: number): void {
  let to = start;
  for (const { first, weights } of across) {
    let [r, g, b, a] = [0, 0, 0, 0];
    let from = first * 4;
    for (let k = 0; k < weights.length; k++) {
      const weight = weights[k] ?? 0;
      r += (row[from++] ?? 0) * weight;
      g += (row[from++] ?? 0) * weight;
      b += (row[from++] ?? 0) * weight;
      a += (row[from++] ?? 0) * weight;
    }
    data[to++] = r;
    data[to++] = g;
    data[to++] = b;
    data[to++] = a;
  }
}

interface Shares {
  first: number;
  weights: Float32Array;
}

/** For each of the `now` pixels along an axis, returns the `old` pixels that it covers and their weights. */
function sharesOf(old: number, now: number) {
  const step = old / now;
  return (at: number): Shares => {
    const [from, to] = [at * step, Math.min(old, (at + 1) * step)];
    const first = Math.min(old - 1, Math.floor(from + 1e-9));
    const last = Math.max(first, Math.min(old - 1, Math.ceil(to - 1e-9) - 1));
    const weights = new Float32Array(last - first + 1);
    for (let k = 0; k < weights.length; k++)
      weights[k] = (Math.min(to, first + k + 1) - Math.max(from, first + k)) / (to - from);
    return { first, weights };
  };
}
