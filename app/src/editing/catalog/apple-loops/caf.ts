/**
 * NAME     caf: reads what an Apple Loop in Core Audio's format says about itself
 * NOTES    Numbers are big-endian. Sizes are checked before anything is read.
 */
import type { LoopParts, ReadAt } from "./types.ts";

/**
 * A "uuid" chunk with this id holds pairs of texts after its 16 id bytes, and readCaf puts them in
 * `tags`.
 */
const UUID_DICT = "29819273b5bf4aefb78d62d1ef90bb2c";
/** Its layout isn't published. */
const UUID_LOOP_INFO = "0352811b9d5d42e1882d6af61a6b330c";
export const MAX_CHUNKS = 4096;
/**
 * A longer text chunk is cut here, and addPairs then stops at the first text whose closing zero
 * was cut off.
 */
const MAX_TEXT_CHUNK = 64 * 1024;
const MAX_PAIRS = 512;
const MAX_RAW = 64;

/**
 * The offset and length must be passed, because the bytes may be a slice of a larger buffer.
 * Without them the view would start at that buffer's first byte.
 */
export const viewOf = (bytes: Uint8Array): DataView =>
  new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
export const codeAt = (bytes: Uint8Array, at: number): string =>
  Buffer.from(bytes.subarray(at, at + 4)).toString("latin1");
export const LEFTOVER = "the file ends inside a chunk";

/**
 * Goes from chunk to chunk by their 12-byte heads and reads the bodies of those it uses. The
 * caller has already checked the "caff" mark, so this begins with the version.
 */
export async function readCaf(read: ReadAt, size: number): Promise<LoopParts> {
  const header = viewOf(await read(0, 8));
  if (header.getUint16(4) !== 1) throw new Error("an unknown CAF version");
  const info = new Map<string, string>();
  const tags = new Map<string, string>();
  let description: { rate: number; bytes: number; frames: number; channels: number } | null = null;
  let valid: number | null = null;
  let sound = 0;
  let loopInfo = "";

  let at = 8;
  for (let count = 0; count < MAX_CHUNKS && at + 12 <= size; count += 1) {
    const head = await read(at, 12);
    const type = codeAt(head, 0);
    const given = viewOf(head).getBigInt64(4);
    // A size of -1 is accepted for "data" alone, and means that the sound runs to the end of the
    // file.
    const isOpen = type === "data" && given === -1n;
    // The size is compared as a BigInt, since turning it into a Number first could round it and
    // hide a bad value.
    if (!isOpen && (given < 0n || given > BigInt(Number.MAX_SAFE_INTEGER)))
      throw new Error(`chunk ${type} has a bad size`);
    const from = at + 12;
    const length = isOpen ? size - from : Number(given);
    if (from + length > size) throw new Error(`chunk ${type} runs past the end of the file`);
    const text = () => read(from, Math.min(length, MAX_TEXT_CHUNK));
    if (type === "desc") {
      if (length < 32) throw new Error("the audio description is short");
      const body = viewOf(await read(from, 32));
      description = {
        rate: body.getFloat64(0),
        bytes: body.getUint32(16),
        frames: body.getUint32(20),
        channels: body.getUint32(24),
      };
    } else if (type === "pakt" && length >= 24) {
      valid = Number(viewOf(await read(from, 24)).getBigInt64(8));
    } else if (type === "data") sound = Math.max(0, length - 4);
    else if (type === "info" && length >= 4) addPairs(info, await text(), 0);
    else if (type === "uuid" && length >= 16) {
      const body = await text();
      const id = Buffer.from(body.subarray(0, 16)).toString("hex");
      if (id === UUID_DICT && length >= 20) addPairs(tags, body, 16);
      if (id === UUID_LOOP_INFO)
        loopInfo = Buffer.from(body.subarray(16, 16 + MAX_RAW)).toString("hex");
    }
    // The step uses the chunk's full length, not what was read of it, so a cut text doesn't move
    // the next head.
    at = from + length;
  }
  // Here 1 to 11 bytes are left over, too few for another head.
  if (at < size && at + 12 > size) throw new Error(LEFTOVER);
  // Writing `!(rate > 0)` also refuses NaN, which `rate <= 0` would let through.
  if (!description || !(description.rate > 0) || description.channels < 1)
    throw new Error("no audio description");

  const { rate, bytes, frames: perPacket, channels } = description;
  // With 4 bytes and 1 frame to a packet, 176400 bytes of sound make 44100 frames. Where either
  // number is 0, the length can't be worked out and must come from "pakt".
  const packed = bytes > 0 && perPacket > 0 ? Math.floor(sound / bytes) * perPacket : null;
  const isValid = valid !== null && valid >= 0;
  const frames = isValid ? valid : packed;
  if (frames === null) throw new Error("the file does not say how long it is");
  return {
    format: "caf",
    sampleRate: rate,
    channels,
    frames,
    lengthSeen: isValid ? "pakt" : "data",
    info,
    tags,
    ...(loopInfo && { loopInfo }),
  };
}

/** A count, then texts that each end with a zero. */
function addPairs(into: Map<string, string>, bytes: Uint8Array, from: number): void {
  const count = Math.min(viewOf(bytes).getUint32(from), MAX_PAIRS);
  // Within one chunk the first value of a key stays, but a later chunk replaces what an earlier
  // one gave.
  const own = new Map<string, string>();
  let at = from + 4;
  const next = (): string | null => {
    const end = bytes.indexOf(0, at);
    if (end < 0) return null;
    const text = Buffer.from(bytes.subarray(at, end)).toString("utf8").trim();
    at = end + 1;
    return text;
  };
  for (let pair = 0; pair < count; pair += 1) {
    // Both texts are taken before the key is looked at, so a pair with an empty key is skipped
    // whole and the next pair still starts in its place.
    const [key, value] = [next()?.toLowerCase(), next()];
    if (key === undefined || value === null) break;
    if (key && !own.has(key)) own.set(key, value);
  }
  for (const [key, value] of own) into.set(key, value);
}
