/**
 * NAME     box-list: lists the boxes of a movie file by their headers
 * SCOPE    boxesIn, childOf, metaChildren and readBoxBody. Malformed boxes throw a BoxError.
 */
import { BoxError, type ByteReader, CAPS } from "./capped-reader.ts";

/** Offsets count from the start of the file, or of the bytes that the reader holds. */
export interface Box {
  /** Four characters, spaces included: "xml ". */
  type: string;
  at: number;
  /** Where the contents begin. */
  body: number;
  end: number;
}

const HEADER_BYTES = 8;
const LARGE_HEADER_BYTES = 16;
/** QuickTime's own user data types begin with a copyright sign. */
const TYPE = /^[\x20-\x7E\xA9]{4}$/;

/** `top` allows for the last box of a file, which may leave its size out. */
export function boxesIn(reader: ByteReader, start: number, end: number, top = false): Box[] {
  const found: Box[] = [];
  let at = start;
  while (at + HEADER_BYTES <= end && found.length < CAPS.boxes) {
    const box = readHeader(reader, at, end, top);
    if (!box) break;
    found.push(box);
    at = box.end;
  }
  return found;
}

/** Returns null where a size of 0 ends the list. */
function readHeader(reader: ByteReader, at: number, end: number, top: boolean): Box | null {
  const header = reader.read(at, LARGE_HEADER_BYTES);
  if (header.length < HEADER_BYTES)
    throw new BoxError("EBOX", `a box header at ${at} is cut short`);

  let size = header.readUInt32BE(0);
  const isLarge = size === 1;
  if (isLarge) size = largeSize(header, at);
  else if (size === 0) {
    if (!top || header.readUInt32BE(4) === 0) return null;
    size = end - at;
  }

  if (!printable(header)) throw new BoxError("EBOX", `the box at ${at} has no readable type`);
  const type = header.toString("latin1", 4, 8);
  const body = at + (isLarge ? LARGE_HEADER_BYTES : HEADER_BYTES);
  if (at + size < body || at + size > end)
    throw new BoxError("EBOX", `the box '${type}' at ${at} has a size (${size}) that does not fit`);
  return { type, at, body, end: at + size };
}

function largeSize(header: Buffer, at: number): number {
  if (header.length < LARGE_HEADER_BYTES)
    throw new BoxError("EBOX", `a large box at ${at} is cut short`);
  const size = Number(header.readBigUInt64BE(8));
  if (!Number.isSafeInteger(size))
    throw new BoxError("EBOX", `a box at ${at} claims an impossible size`);
  return size;
}

/** True when the type in a box header is text. */
function printable(header: Buffer): boolean {
  return TYPE.test(header.toString("latin1", 4, 8));
}

export function childrenOf(reader: ByteReader, parent: Box | null): Box[] {
  return parent ? boxesIn(reader, parent.body, parent.end) : [];
}

export function childOf(reader: ByteReader, parent: Box | null, type: string): Box | null {
  return firstOf(childrenOf(reader, parent), type);
}

export function firstOf(boxes: readonly Box[], type: string): Box | null {
  return boxes.find((box) => box.type === type) ?? null;
}

/** MP4 puts a version before the children of a "meta" box, QuickTime does not. */
export function metaChildren(reader: ByteReader, meta: Box): Box[] {
  const start = reader.read(meta.body, HEADER_BYTES);
  const hasVersion = start.length === HEADER_BYTES && !printable(start);
  return boxesIn(reader, meta.body + (hasVersion ? 4 : 0), meta.end);
}

/** Reads a body whole, or throws when it is over the cap. With `cut`, reads its first `cap` bytes. */
export function readBoxBody(reader: ByteReader, box: Box, cap: number, cut = false): Buffer {
  const length = box.end - box.body;
  if (length > cap && !cut)
    throw new BoxError("EREADCAP", `the box '${box.type}' holds more than ${cap} bytes`);
  return reader.read(box.body, Math.min(length, cap));
}
