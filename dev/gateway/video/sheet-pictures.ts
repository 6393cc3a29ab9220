/**
 * NAME     sheet-pictures: reads the contact sheets that the app draws of a recording
 * PURPOSE  The engine sees a recording only on these. Faces and jumps are found in their pixels.
 * SCOPE    readSheet, faceIn a tile, and differenceOf two tiles
 */
import { decode } from "jpeg-js";
import type { Box } from "#main/editing/frames/sheet-layout.ts";
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { Refused } from "../refusals.ts";

export interface Picture {
  width: number;
  height: number;
  /** Red, green and blue, row by row. */
  rgb: Uint8Array;
}
/** Shares of the picture. */
export interface FaceBox {
  x: number;
  y: number;
  w: number;
  h: number;
}
export interface SheetPicture {
  id: string;
  frame: number;
  /** Null for a picture that the app could not read. */
  picture: Picture | null;
}

const JPEG_START = Buffer.from([0xff, 0xd8, 0xff]);

export function readSheet({ b64, width, height, tiles }: UnknownRecord): SheetPicture[] {
  const jpeg = Buffer.from(typeof b64 === "string" ? b64 : "", "base64");
  const isSheet = jpeg.subarray(0, 3).equals(JPEG_START) && isNumber(width) && isNumber(height);
  if (!isSheet || !Array.isArray(tiles)) throw new Refused("invalid_request");
  const rgb = pixelsOf(jpeg);
  if (rgb.length !== width * height * 3) throw new Refused("invalid_request");
  return tiles.filter(isRecord).map(({ id, frame, box, error }) => ({
    id: String(id),
    frame: Number(frame),
    picture: error ? null : cropped({ width, height, rgb }, boxOf(box)),
  }));
}

function pixelsOf(jpeg: Buffer): Uint8Array {
  try {
    return decode(jpeg, { formatAsRGBA: false, useTArray: true }).data;
  } catch {
    throw new Refused("invalid_request");
  }
}

function boxOf(value: unknown): Box {
  const [x, y, width, height] = Array.isArray(value) ? value : [];
  if (isNumber(x) && isNumber(y) && isNumber(width) && isNumber(height))
    return [x, y, width, height];
  throw new Refused("invalid_request");
}

function cropped(sheet: Picture, [x, y, width, height]: Box): Picture {
  const rows = Array.from({ length: height }, (_, row) => {
    const start = ((y + row) * sheet.width + x) * 3;
    return sheet.rgb.subarray(start, start + width * 3);
  });
  return { width, height, rgb: Buffer.concat(rows) };
}

/** Less of a picture than this is no face. */
const SMALLEST_FACE = 0.01;
/** Stray pixels at each end are not part of a face. */
const STRAY = 0.02;

/** The part that has the colours of skin, or null. */
export function faceIn({ width, height, rgb }: Picture): FaceBox | null {
  const columns: number[] = [];
  const rows: number[] = [];
  for (let at = 0; at < width * height; at += 1) {
    const [red = 0, green = 0, blue = 0] = rgb.subarray(at * 3, at * 3 + 3);
    if (!isSkin(red, green, blue)) continue;
    columns.push(at % width);
    rows.push(Math.floor(at / width));
  }
  if (columns.length < width * height * SMALLEST_FACE) return null;
  const [left, right] = reachOf(columns);
  const [top, bottom] = reachOf(rows);
  return {
    x: left / width,
    y: top / height,
    w: (right + 1 - left) / width,
    h: (bottom + 1 - top) / height,
  };
}

/** In any light, skin has more red than green, and more green than blue. */
const isSkin = (red: number, green: number, blue: number): boolean =>
  red > 80 && red - green > 15 && red - green < 110 && green - blue > 5 && blue > 25;

function reachOf(places: readonly number[]): [number, number] {
  const sorted = places.toSorted((a, b) => a - b);
  const stray = Math.floor(sorted.length * STRAY);
  return [sorted[stray] ?? 0, sorted[sorted.length - 1 - stray] ?? 0];
}

/** From 0 for the same picture to 1. */
export function differenceOf(one: Picture, other: Picture): number {
  const length = Math.min(one.rgb.length, other.rgb.length);
  let sum = 0;
  for (let at = 0; at < length; at += 1) {
    sum += Math.abs((one.rgb[at] ?? 0) - (other.rgb[at] ?? 0));
  }
  return length === 0 ? 0 : sum / length / 255;
}
