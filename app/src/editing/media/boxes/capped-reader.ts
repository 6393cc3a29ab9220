/**
 * NAME     capped-reader: reads pieces of one file, within fixed limits
 * PURPOSE  A damaged or hostile recording must cost a bounded amount of reading.
 * SCOPE    fileReader, bufferReader and cappedReader. Everything is synchronous and read-only.
 */
import * as nodeFs from "node:fs";

/** May return fewer bytes than asked for at the end of the file, and none past it. */
export interface ByteReader {
  readonly size: number;
  read(at: number, length: number): Buffer;
}

export interface FileReader extends ByteReader {
  close(): void;
}

export interface CappedReader extends ByteReader {
  readonly stats: { reads: number; bytes: number; largest: number };
}

/** The part of a file system that a FileReader needs. */
export type ReadableFs = Pick<typeof nodeFs, "openSync" | "fstatSync" | "readSync" | "closeSync">;

/**
 * Sizes are in bytes. `read` must hold the largest of the other sizes and of the sample tables. `total` stays small,
 * because the reads block their thread while a slow memory card answers.
 */
export const CAPS = {
  read: 512 * 1024,
  /** All reads of one file together. */
  total: 4 * 1024 * 1024,
  /** Boxes in one list. */
  boxes: 1024,
  stsd: 64 * 1024,
  /** A phone's variable frame rate takes an entry for every few frames. */
  stts: 512 * 1024,
  /** The frame durations of tracks without a picture. */
  sttsOther: 16 * 1024,
  /** Entries of each sample table. */
  table: 4096,
  /** One sample. A second of an action camera's telemetry takes about 50 KiB. */
  sample: 128 * 1024,
  /** Samples read from the start of a track. */
  samples: 8,
  udta: 64 * 1024,
  /** Camera metadata in XML. */
  xml: 256 * 1024,
} as const;

export interface ReadCaps {
  read: number;
  total: number;
}

export type BoxErrorCode =
  /** The file has no usable size. */
  | "ESIZE"
  /** A negative or fractional offset or length. */
  | "ERANGE"
  | "EREADCAP"
  /** The file's total would be exceeded. */
  | "EBUDGET"
  /** A malformed box. */
  | "EBOX";

export class BoxError extends Error {
  override readonly name = "BoxError";
  readonly code: BoxErrorCode;

  constructor(code: BoxErrorCode, message: string) {
    super(message);
    this.code = code;
  }
}

/** Throws the file system's error. */
export function fileReader(file: string, fs: ReadableFs = nodeFs): FileReader {
  const fd = fs.openSync(file, "r");
  const close = () => {
    try {
      fs.closeSync(fd);
    } catch {
      // Nothing was written, so nothing is lost.
    }
  };
  try {
    const { size } = fs.fstatSync(fd);
    return {
      size,
      close,
      read(at, length) {
        const bytes = Buffer.alloc(length);
        return bytes.subarray(0, fs.readSync(fd, bytes, 0, length, at));
      },
    };
  } catch (error) {
    close();
    throw error;
  }
}

export function bufferReader(bytes: Buffer): ByteReader {
  return { size: bytes.length, read: (at, length) => bytes.subarray(at, at + length) };
}

/** A refused read changes no count, so that a later, smaller one may still succeed. */
export function cappedReader(
  raw: ByteReader,
  { read: readCap, total }: ReadCaps = CAPS,
): CappedReader {
  const { size } = raw;
  if (!isOffset(size)) throw new BoxError("ESIZE", "the file has no readable size");
  const stats = { reads: 0, bytes: 0, largest: 0 };
  return {
    size,
    stats,
    read(at, length) {
      if (!isOffset(at) || !isOffset(length))
        throw new BoxError("ERANGE", "a read outside the file");
      const wanted = Math.max(0, Math.min(length, size - at));
      if (wanted > readCap)
        throw new BoxError("EREADCAP", `a read of ${wanted} bytes is over the ${readCap}-byte cap`);
      if (stats.bytes + wanted > total)
        throw new BoxError("EBUDGET", `reading past the ${total}-byte budget for one file`);

      stats.reads += 1;
      stats.bytes += wanted;
      stats.largest = Math.max(stats.largest, wanted);
      return wanted === 0 ? Buffer.alloc(0) : raw.read(at, wanted).subarray(0, wanted);
    },
  };
}

function isOffset(value: number): boolean {
  return Number.isSafeInteger(value) && value >= 0;
}
