/**
 * NAME     png: a fast reader and writer for true-colour PNG files
 * PURPOSE  A full-display picture blocks the main process for a tenth of a second instead of a whole one.
 * SCOPE    Exports readPng and writePng. Rare formats (palettes, interlacing, 16 bits) fall back to pngjs.
 */
import { crc32, deflateSync, inflateSync } from "node:zlib";
import { PNG } from "pngjs";
import type { Picture } from "./desktop-port.ts";

const SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
/** PNG row filter types. */
const [SUB, UP, AVERAGE, PAETH] = [1, 2, 3, 4];

export function isPng(bytes: Uint8Array): boolean {
  return SIGNATURE.equals(bytes.subarray(0, SIGNATURE.length));
}

export function readPng(bytes: Uint8Array): Picture {
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const [width, height] = [file.readUInt32BE(16), file.readUInt32BE(20)];
  const [depth, colour, , , interlaced] = file.subarray(24, 29);
  const channels = colour === 6 ? 4 : colour === 2 ? 3 : 0;
  if (depth !== 8 || channels === 0 || interlaced) return PNG.sync.read(file);

  const parts: Buffer[] = [];
  for (let at = SIGNATURE.length; at + 8 <= file.length;) {
    const length = file.readUInt32BE(at);
    if (file.toString("latin1", at + 4, at + 8) === "IDAT")
      parts.push(file.subarray(at + 8, at + 8 + length));
    at += length + 12;
  }
  const stride = width * channels;
  const size = (stride + 1) * height;
  const rows = inflateSync(Buffer.concat(parts), { chunkSize: Math.max(1024, size) });
  if (rows.length < size) throw new Error("The picture ends too early.");
  for (let row = 0; row < height; row++) restore(rows, row, stride, channels);
  return { width, height, data: withAlpha(rows, width, height, channels) };
}

/** Reverses one row's filter in place. */
function restore(rows: Buffer, row: number, stride: number, channels: number): void {
  const start = row * (stride + 1) + 1;
  const end = start + stride;
  const up = row === 0 ? null : stride + 1;
  const above = (i: number) => (up === null ? 0 : (rows[i - up] ?? 0));
  const left = (i: number) => (i < start + channels ? 0 : (rows[i - channels] ?? 0));
  switch (rows[start - 1] ?? 0) {
    case SUB:
      for (let i = start + channels; i < end; i++)
        rows[i] = (rows[i] ?? 0) + (rows[i - channels] ?? 0);
      return;
    case UP:
      if (up) for (let i = start; i < end; i++) rows[i] = (rows[i] ?? 0) + (rows[i - up] ?? 0);
      return;
    case AVERAGE:
      for (let i = start; i < end; i++) rows[i] = (rows[i] ?? 0) + ((left(i) + above(i)) >> 1);
      return;
    case PAETH:
      for (let i = start; i < end; i++) {
        const corner = up === null || i < start + channels ? 0 : (rows[i - up - channels] ?? 0);
        rows[i] = (rows[i] ?? 0) + nearest(left(i), above(i), corner);
      }
      return;
    default: // no filter
  }
}

function nearest(left: number, above: number, corner: number): number {
  const guess = left + above - corner;
  const [toLeft, toAbove] = [Math.abs(guess - left), Math.abs(guess - above)];
  const toCorner = Math.abs(guess - corner);
  if (toLeft <= toAbove && toLeft <= toCorner) return left;
  return toAbove <= toCorner ? above : corner;
}

function withAlpha(rows: Buffer, width: number, height: number, channels: number): Uint8Array {
  const data = new Uint8Array(width * height * 4);
  const stride = width * channels;
  for (let row = 0; row < height; row++) {
    const start = row * (stride + 1) + 1;
    const to = row * width * 4;
    if (channels === 4) {
      data.set(rows.subarray(start, start + stride), to);
      continue;
    }
    for (let i = 0; i < width; i++) {
      data[to + i * 4] = rows[start + i * 3] ?? 0;
      data[to + i * 4 + 1] = rows[start + i * 3 + 1] ?? 0;
      data[to + i * 4 + 2] = rows[start + i * 3 + 2] ?? 0;
      data[to + i * 4 + 3] = 255;
    }
  }
  return data;
}

export function writePng({ width, height, data }: Picture): Buffer {
  const stride = width * 4;
  const rows = Buffer.alloc((stride + 1) * height);
  for (let row = 0; row < height; row++) {
    const start = row * (stride + 1);
    const from = row * stride;
    rows[start] = row === 0 ? 0 : UP;
    rows.set(data.subarray(from, from + stride), start + 1);
    if (row === 0) continue;
    for (let i = 0; i < stride; i++)
      rows[start + 1 + i] = (data[from + i] ?? 0) - (data[from + i - stride] ?? 0);
  }
  const head = Buffer.alloc(13);
  head.writeUInt32BE(width, 0);
  head.writeUInt32BE(height, 4);
  head.set([8, 6, 0, 0, 0], 8);
  return Buffer.concat([
    SIGNATURE,
    chunk("IHDR", head),
    chunk("IDAT", deflateSync(rows, { level: 2, chunkSize: 1 << 20 })),
    chunk("IEND", Buffer.alloc(0)),
  ]);
}

function chunk(kind: string, body: Buffer): Buffer {
  const named = Buffer.concat([Buffer.from(kind, "latin1"), body]);
  const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(body.length);
  sum.writeUInt32BE(crc32(named));
  return Buffer.concat([length, named, sum]);
}
