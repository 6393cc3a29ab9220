/**
 * NAME     zip-member: reads one file out of a ZIP package
 * PURPOSE  A package can hold gigabytes of footage, and only its small definition is wanted.
 * SCOPE    readZipMember. Throws with a message for the catalog's list of problems.
 * NOTES    Every size that the package declares is checked before anything of that size is read.
 */
import { type FileHandle, open } from "node:fs/promises";
import { promisify } from "node:util";
import { crc32, inflateRaw } from "node:zlib";
import { isPositiveCount } from "#main/shared/values.ts";

/**
 * Limits the packed and the unpacked size alike when the caller gives no limit of its own.
 */
const MAX_DEFINITION_BYTES = 8 * 1024 * 1024;
const MAX_CENTRAL_DIR = 8 * 1024 * 1024;

const END_SIZE = 22;
/**
 * The comment's length is a 16-bit field, so the end record starts within the last 22 + 65,535 =
 * 65,557 bytes of the file.
 */
const MAX_COMMENT = 0xffff;
/**
 * The fixed part of a central header, and below it that of a local one. Name and extra field
 * follow in both, with lengths that vary.
 */
const HEADER_SIZE = 46;
const LOCAL_SIZE = 30;
const END_MARK = 0x06054b50;
const HEADER_MARK = 0x02014b50;
const LOCAL_MARK = 0x04034b50;
/** Stands in for a number that only the zip64 records hold. */
const ZIP64 = 0xffffffff;
const ENCRYPTED = 1;
const UTF8_NAME = 0x800;

interface Member {
  method: number;
  crc: number;
  packed: number;
  size: number;
  /** Offset of its local header. */
  offset: number;
}

/** Returns null when the package has no member of exactly that name. */
export async function readZipMember(
  file: string,
  name: string,
  { maxBytes }: { maxBytes?: number } = {},
): Promise<Buffer | null> {
  // Anything but a positive count falls back to the default, so 0 doesn't mean "no limit".
  const max = isPositiveCount(maxBytes) ? maxBytes : MAX_DEFINITION_BYTES;
  const handle = await open(file, "r");
  try {
    const { size } = await handle.stat();
    const member = findMember(await readDirectory(handle, size), name, max);
    // The await matters: without it `finally` would close the handle while the member is still
    // being read.
    return member && (await readMember(handle, size, member, max));
  } finally {
    await handle.close();
  }
}

interface Directory {
  bytes: Buffer;
  entries: number;
}

async function readDirectory(handle: FileHandle, fileSize: number): Promise<Directory> {
  if (fileSize < END_SIZE) fail("not a package");
  const tail = await readAt(
    handle,
    Math.max(0, fileSize - END_SIZE - MAX_COMMENT),
    Math.min(fileSize, END_SIZE + MAX_COMMENT),
  );
  const end = findEnd(tail);
  if (end.readUInt16LE(4) !== 0 || end.readUInt16LE(6) !== 0) fail("a package split over disks");
  const entries = end.readUInt16LE(10);
  const size = end.readUInt32LE(12);
  const offset = end.readUInt32LE(16);
  // Has to come before the bounds check, which would report these placeholder values as a bad
  // directory.
  if (entries === 0xffff || size === ZIP64 || offset === ZIP64) fail("a zip64 package");
  // Runs before readAt allocates a buffer of the declared size.
  if (size > MAX_CENTRAL_DIR || offset + size > fileSize) fail("a bad central directory");
  return { bytes: await readAt(handle, offset, size), entries };
}

/** The record's comment ends the file, and may itself hold the record's mark. */
function findEnd(tail: Buffer): Buffer {
  // Goes backwards from the last place where a record fits. A mark counts only if its comment
  // reaches exactly to the end of the file.
  for (let at = tail.length - END_SIZE; at >= 0; at -= 1) {
    const isEnd =
      tail.readUInt32LE(at) === END_MARK &&
      at + END_SIZE + tail.readUInt16LE(at + 20) === tail.length;
    if (isEnd) return tail.subarray(at);
  }
  return fail("not a package");
}

/**
 * Walks the headers in order and returns the first match, so a later duplicate is ignored and
 * headers after the match aren't checked. Encryption, zip64 and size matter only for the wanted
 * member: a huge video beside it does no harm.
 */
function findMember({ bytes, entries }: Directory, name: string, max: number): Member | null {
  let at = 0;
  for (let entry = 0; entry < entries; entry += 1) {
    // The length is tested first, as reading a number past the buffer's end would throw a
    // RangeError instead of the message below.
    const isHeader = at + HEADER_SIZE <= bytes.length && bytes.readUInt32LE(at) === HEADER_MARK;
    if (!isHeader) fail("a bad central directory");
    const header = bytes.subarray(at);
    const flags = header.readUInt16LE(8);
    const nameEnd = HEADER_SIZE + header.readUInt16LE(28);
    // Name, extra field and comment follow the fixed part. "definition.json" has 15 bytes, so
    // without the other two the next header starts 46 + 15 = 61 bytes on.
    const next = nameEnd + header.readUInt16LE(30) + header.readUInt16LE(32);
    if (next > header.length) fail("a bad central directory");
    const encoding = flags & UTF8_NAME ? "utf8" : "latin1";
    if (header.toString(encoding, HEADER_SIZE, nameEnd) === name) {
      if (flags & ENCRYPTED) fail("an encrypted member");
      const member = {
        method: header.readUInt16LE(10),
        crc: header.readUInt32LE(16),
        packed: header.readUInt32LE(20),
        size: header.readUInt32LE(24),
        offset: header.readUInt32LE(42),
      };
      const { packed, size, offset } = member;
      if ([packed, size, offset].includes(ZIP64)) fail("a zip64 member");
      if (packed > max || size > max) fail("the member is too large");
      return member;
    }
    at += next;
  }
  return null;
}

async function readMember(
  handle: FileHandle,
  fileSize: number,
  { method, crc, packed, size, offset }: Member,
  max: number,
): Promise<Buffer> {
  const local = await readAt(handle, offset, LOCAL_SIZE);
  if (local.readUInt32LE(0) !== LOCAL_MARK) fail("a bad local header");
  // Uses the local header's own name and extra lengths, which may differ from those in the central
  // directory.
  const from = offset + LOCAL_SIZE + local.readUInt16LE(26) + local.readUInt16LE(28);
  if (from + packed > fileSize) fail("the member runs past the package");
  if (method !== 0 && method !== 8) fail(`compression method ${method} is not read`);
  const stored = await readAt(handle, from, packed);
  // The cap holds whatever size was declared: inflation rejects once the output would exceed it.
  // Stored bytes were already limited through `packed`.
  const bytes = method === 0 ? stored : await inflate(stored, { maxOutputLength: max });
  if (bytes.length !== size) fail("the member's length does not match");
  if (crc32(bytes) !== crc) fail("the member's checksum does not match");
  return bytes;
}

const inflate = promisify<Buffer, { maxOutputLength: number }, Buffer>(inflateRaw);

/**
 * Fills the whole buffer or throws. One read may return fewer bytes than asked for, so it
 * continues from where the last one stopped. Zero bytes means the end of the file, and without
 * that check the loop would never finish.
 */
async function readAt(handle: FileHandle, position: number, length: number): Promise<Buffer> {
  const bytes = Buffer.alloc(length);
  for (let done = 0; done < length;) {
    const { bytesRead } = await handle.read(bytes, done, length - done, position + done);
    if (bytesRead === 0) fail("the package ends early");
    done += bytesRead;
  }
  return bytes;
}

/**
 * The return type `never` lets it stand as a returned value, as in findEnd.
 */
function fail(message: string): never {
  throw new Error(message);
}
