/**
 * NAME     aiff: reads what an Apple Loop in an AIFF file says about itself
 */
import { codeAt, LEFTOVER, MAX_CHUNKS, viewOf } from "./caf.ts";
import type { LoopParts, ReadAt } from "./types.ts";

/**
 * Walks the chunks in file order, keeps the three kinds it knows and steps over the rest. Only the
 * header and small pieces are read, never the sound itself. A chunk that overruns, or a missing
 * common chunk, throws.
 */
export async function readAiff(read: ReadAt, size: number): Promise<LoopParts> {
  const header = await read(0, 12);
  const format = codeAt(header, 8) === "AIFC" ? "aifc" : "aiff";
  // The size in the header leaves out the first 8 bytes, hence the 8. The smaller value wins, so a
  // header that claims too much can't lead past the file.
  const end = Math.min(size, 8 + viewOf(header).getUint32(4));
  let common: { channels: number; frames: number; sampleRate: number } | null = null;
  let basc: LoopParts["basc"];
  let title = "";

  let at = 12;
  for (let count = 0; count < MAX_CHUNKS && at + 8 <= end; count += 1) {
    const head = await read(at, 8);
    const id = codeAt(head, 0);
    const length = viewOf(head).getUint32(4);
    const from = at + 8;
    if (from + length > end) throw new Error(`chunk ${id.trimEnd()} runs past the end of the file`);
    if (id === "COMM") {
      // The fields take 2 + 4 + 2 + 10 = 18 bytes, and the sample rate is the last ten.
      if (length < 18) throw new Error("the common chunk is short");
      const body = viewOf(await read(from, 18));
      common = {
        channels: body.getInt16(0),
        frames: body.getUint32(2),
        sampleRate: extended(body, 8),
      };
    } else if (id === "basc" && length >= 18) {
      const body = viewOf(await read(from, 18));
      basc = {
        beats: body.getUint32(4),
        root: body.getUint16(8),
        scale: body.getUint16(10),
        num: body.getUint16(12),
        den: body.getUint16(14),
        type: body.getUint16(16),
      };
    } else if (id === "NAME" && length >= 1) {
      // At most 1024 bytes are read, however long the chunk says it is.
      const bytes = Buffer.from(await read(from, Math.min(length, 1024)));
      title = bytes.toString("utf8").replace(/\0+$/, "").trim();
    }
    // Chunks start at even offsets, so an odd length has one byte of padding: 5 bytes of data move
    // on by 6.
    at = from + length + (length % 2);
  }
  // Reached with bytes left when fewer than 8 remain, too few for a chunk header, or when
  // MAX_CHUNKS ran out.
  if (at < end) throw new Error(LEFTOVER);
  if (!common || !(common.sampleRate > 0) || common.channels < 1)
    throw new Error("no common chunk");
  return {
    format,
    ...common,
    lengthSeen: "COMM",
    info: new Map(),
    tags: new Map(),
    ...(title && { title }),
    ...(basc && { basc }),
  };
}

/** An 80-bit float. */
function extended(view: DataView, at: number): number {
  // The first 16 bits hold the sign and the exponent, the next 64 the mantissa with its whole bit
  // written out. That is why 63 is taken off besides the bias of 16,383. For 44100 the exponent
  // field is 16,398, so the mantissa is scaled by 2 to the power of 15 - 63 = -48.
  const [head, high, low] = [view.getUint16(at), view.getUint32(at + 2), view.getUint32(at + 6)];
  if (head === 0 && high === 0 && low === 0) return 0;
  const value = (high * 2 ** 32 + low) * 2 ** ((head & 0x7fff) - 16_383 - 63);
  return head & 0x8000 ? -value : value;
}
