/**
 * NAME     snappy: decompresses the archives inside a Pages document
 * PURPOSE  Checks every length before it allocates or copies, since the file may be damaged or hostile.
 * SCOPE    Exports unframe and snappy, for the .pages reader.
 */
import { FormatError, readVarint } from "./wire-format.ts";

const CHUNK_HEADER_BYTES = 4;
const MAX_PREAMBLE_BYTES = 5;

/** Joins the blocks of an archive file. Each has a header: a zero byte and the block's length. */
export function unframe(iwa: Buffer, maxOut: number): Buffer {
  const blocks: Buffer[] = [];
  let left = maxOut;
  for (let at = 0; at < iwa.length;) {
    const start = at + CHUNK_HEADER_BYTES;
    if (start > iwa.length || iwa[at] !== 0) throw new FormatError("no chunk header");
    at = start + iwa.readUIntLE(at + 1, 3);
    if (at > iwa.length) throw new FormatError("a chunk is cut off");
    const block = snappy(iwa.subarray(start, at), left);
    left -= block.length;
    blocks.push(block);
  }
  return Buffer.concat(blocks);
}

/** Decompresses one raw Snappy block. */
export function snappy(block: Buffer, maxOut: number): Buffer {
  const preamble = readVarint(block, 0, MAX_PREAMBLE_BYTES);
  if (preamble.value > maxOut) throw new FormatError("a block is too large");
  const out = Buffer.alloc(preamble.value);
  let written = 0;
  let at = preamble.end;
  while (at < block.length) {
    const tag = readNumber(1);
    const upper = tag >> 2;
    const kind = tag & 3;
    if (kind === 0) literal(upper < 60 ? upper + 1 : readNumber(upper - 59) + 1);
    else if (kind === 1) copy(4 + (upper & 7), (tag >> 5) * 256 + readNumber(1));
    else copy(1 + upper, readNumber(kind === 2 ? 2 : 4));
  }
  if (written !== out.length) throw new FormatError("a block is incomplete");
  return out;

  function readNumber(size: number): number {
    if (at + size > block.length) throw new FormatError("a block is cut off");
    at += size;
    return block.readUIntLE(at - size, size);
  }

  function literal(length: number): void {
    if (at + length > block.length || written + length > out.length) {
      throw new FormatError("a literal does not fit");
    }
    block.copy(out, written, at, at + length);
    at += length;
    written += length;
  }

  function copy(length: number, offset: number): void {
    if (offset === 0 || offset > written || written + length > out.length) {
      throw new FormatError("a copy does not fit");
    }
    // Byte by byte: a copy may repeat what it has just written.
    for (const end = written + length; written < end; written += 1) {
      out[written] = out[written - offset] ?? 0;
    }
  }
}
