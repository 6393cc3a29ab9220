/**
 * NAME     colour-codes: which colours a picture's numbers stand for
 * PURPOSE  The file and the stream in it each describe a part. The decoder and the app get both as one.
 * SCOPE    colourCodes. avcColour reads an H.264 stream's own description.
 */

/** By the numbers of ITU-T H.273. */
export interface ColourCodes {
  primaries: number;
  transfer: number;
  matrix: number;
  /** Whether the numbers use their full range. Null if that isn't stated. */
  full: boolean | null;
}

export const isUnnamed = (code: number): boolean => code === 0 || code === 2;

/** The file's own description wins where it says something. */
export function colourCodes(
  box: ColourCodes | null,
  stream: ColourCodes | null,
): ColourCodes | null {
  if (!box || !stream) return box ?? stream;
  const full = box.full ?? stream.full;
  if ([box.primaries, box.transfer, box.matrix].every(isUnnamed)) return { ...stream, full };
  return { ...box, full, primaries: isUnnamed(box.primaries) ? stream.primaries : box.primaries };
}

/** These profiles describe their chroma first. */
const HIGH_PROFILES = new Set([100, 110, 122, 244, 44, 83, 86, 118, 128, 138, 139, 134, 135]);
const EXTENDED_SHAPE = 255;
const MAX_ZEROS = 31;

/** Takes an AVC decoder configuration record. Returns null when its stream describes no colours. */
export function avcColour(config: Uint8Array): ColourCodes | null {
  if (config.length < 8 || (config[5]! & 31) === 0) return null;
  const length = (config[6]! << 8) | config[7]!;
  try {
    return readColour(new BitReader(unescaped(config.subarray(9, 8 + length))));
  } catch {
    return null; // cut short
  }
}

/** A zero, a zero and a 3 stand for two zeros. */
function unescaped(bytes: Uint8Array): Uint8Array {
  let zeros = 0;
  return bytes.filter((byte) => {
    const isEscape = zeros >= 2 && byte === 3;
    zeros = byte === 0 ? zeros + 1 : 0;
    return !isEscape;
  });
}

/** Reads a sequence parameter set up to its colours, in the order that H.264 lays down. */
function readColour(set: BitReader): ColourCodes | null {
  const profile = set.bits(8);
  set.bits(16);
  set.golomb(); // id
  if (HIGH_PROFILES.has(profile)) skipChroma(set);
  set.golomb(); // frame numbers
  const order = set.golomb();
  if (order === 0) set.golomb();
  if (order === 1) {
    set.bits(1);
    set.golomb();
    set.golomb();
    for (let left = set.golomb(); left > 0; left--) set.golomb();
  }
  set.golomb(); // reference frames
  set.bits(1);
  set.golomb(); // width
  set.golomb(); // height
  if (set.bits(1) === 0) set.bits(1);
  set.bits(1);
  if (set.bits(1) === 1) for (let side = 0; side < 4; side++) set.golomb(); // cropping

  const hasUsability = set.bits(1) === 1;
  if (!hasUsability) return null;
  if (set.bits(1) === 1 && set.bits(8) === EXTENDED_SHAPE) set.bits(32);
  if (set.bits(1) === 1) set.bits(1); // overscan
  const hasSignalType = set.bits(1) === 1;
  if (!hasSignalType) return null;
  set.bits(3);
  const full = set.bits(1) === 1;
  if (set.bits(1) === 0) return { primaries: 2, transfer: 2, matrix: 2, full };
  return { primaries: set.bits(8), transfer: set.bits(8), matrix: set.bits(8), full };
}

function skipChroma(set: BitReader): void {
  const format = set.golomb();
  if (format === 3) set.bits(1);
  set.golomb();
  set.golomb();
  set.bits(1);
  if (set.bits(1) === 0) return;
  for (let list = 0; list < (format === 3 ? 12 : 8); list++) {
    if (set.bits(1) === 0) continue;
    let last = 8;
    let next = 8;
    for (let entry = 0; entry < (list < 6 ? 16 : 64); entry++) {
      if (next !== 0) next = (last + set.signedGolomb() + 256) % 256;
      if (next !== 0) last = next;
    }
  }
}

/** Throws past the last bit. */
class BitReader {
  private readonly bytes: Uint8Array;
  private at = 0;

  constructor(bytes: Uint8Array) {
    this.bytes = bytes;
  }

  bits(count: number): number {
    let value = 0;
    for (let left = count; left > 0; left--) {
      const byte = this.bytes[this.at >> 3];
      if (byte === undefined) throw new RangeError("past the end");
      value = value * 2 + ((byte >> (7 - (this.at & 7))) & 1);
      this.at++;
    }
    return value;
  }

  /** A number after as many zeros as it has further bits. */
  golomb(): number {
    let zeros = 0;
    while (this.bits(1) === 0) if (++zeros > MAX_ZEROS) throw new RangeError("not a number");
    return 2 ** zeros - 1 + this.bits(zeros);
  }

  signedGolomb(): number {
    const code = this.golomb();
    return code % 2 === 1 ? (code + 1) / 2 : -code / 2;
  }
}
