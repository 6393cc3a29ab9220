/**
 * NAME     zip: reads the entries of a zip archive in memory
 * PURPOSE  Workbooks, Word and Pages documents are zip archives, and may be damaged or hostile.
 * SCOPE    Exports readDirectory, readEntry and MAX_ENTRY_BYTES, for the document readers.
 * NOTES    Never throws on a malformed archive. Encrypted entries and zip64 are not supported.
 */
import { inflateRawSync } from "node:zlib";

const EOCD_SIG = 0x06054b50;
const CDIR_SIG = 0x02014b50;
const LOCAL_SIG = 0x04034b50;
const EOCD_BYTES = 22;
const CDIR_BYTES = 46;
const LOCAL_BYTES = 30;
const MAX_COMMENT_BYTES = 0xffff;
/** The most that an entry may declare, or inflate to. */
export const MAX_ENTRY_BYTES = 64 * 1024 * 1024;

export interface ZipEntry {
  readonly method: number;
  readonly packedSize: number;
  readonly size: number;
  /** Where the entry's local header starts. */
  readonly offset: number;
}

export type ZipDirectory = ReadonlyMap<string, ZipEntry>;

/** Returns null if the bytes are no zip archive. */
export function readDirectory(bytes: Buffer): ZipDirectory | null {
  const end = findEnd(bytes);
  if (end < 0) return null;
  const entries = new Map<string, ZipEntry>();
  let at = bytes.readUInt32LE(end + 16);
  for (let left = bytes.readUInt16LE(end + 10); left > 0; left -= 1) {
    if (at + CDIR_BYTES > bytes.length || bytes.readUInt32LE(at) !== CDIR_SIG) break;
    const nameEnd = at + CDIR_BYTES + bytes.readUInt16LE(at + 28);
    const offset = bytes.readUInt32LE(at + 42);
    if (offset < bytes.length) {
      entries.set(bytes.toString("utf8", at + CDIR_BYTES, nameEnd), {
        method: bytes.readUInt16LE(at + 10),
        packedSize: bytes.readUInt32LE(at + 20),
        size: bytes.readUInt32LE(at + 24),
        offset,
      });
    }
    at = nameEnd + bytes.readUInt16LE(at + 30) + bytes.readUInt16LE(at + 32);
  }
  return entries;
}

function findEnd(bytes: Buffer): number {
  const lowest = Math.max(0, bytes.length - EOCD_BYTES - MAX_COMMENT_BYTES);
  for (let at = bytes.length - EOCD_BYTES; at >= lowest; at -= 1) {
    if (bytes.readUInt32LE(at) === EOCD_SIG) return at;
  }
  return -1;
}

/** Returns null for a missing, damaged, oversized or encrypted entry. */
export function readEntry(bytes: Buffer, entry: ZipEntry | undefined): Buffer | null {
  if (!entry || entry.size > MAX_ENTRY_BYTES) return null;
  const { offset, packedSize, method } = entry;
  if (offset + LOCAL_BYTES > bytes.length || bytes.readUInt32LE(offset) !== LOCAL_SIG) return null;
  // The local header has its own lengths, which can differ from the directory's.
  const names = bytes.readUInt16LE(offset + 26) + bytes.readUInt16LE(offset + 28);
  const start = offset + LOCAL_BYTES + names;
  if (start >= bytes.length || start + packedSize > bytes.length) return null;
  const packed = bytes.subarray(start, start + packedSize);
  if (method === 0) return packed;
  return method === 8 ? inflate(packed) : null;
}

function inflate(packed: Buffer): Buffer | null {
  try {
    return inflateRawSync(packed, { maxOutputLength: MAX_ENTRY_BYTES });
  } catch {
    return null;
  }
}
