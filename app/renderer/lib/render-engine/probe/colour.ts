/**
 * NAME     colour: names the colour standards of a movie, as the media framework of macOS does
 * SCOPE    colourOf; avcColour reads an H.264 stream's own description
 */
import type { Track } from "../mp4-read/index.ts";

export interface ColourNames {
  primaries: string | null;
  transfer: string | null;
  matrix: string | null;
  log: null;
  bits: null;
  alt: null;
  full: boolean | null;
}

type Codes = NonNullable<Track["colour"]>;

export const PRIMARIES: ReadonlyMap<number, string> = new Map([
  [1, "ITU_R_709_2"],
  [5, "EBU_3213"],
  [6, "SMPTE_C"],
  [9, "ITU_R_2020"],
  [11, "DCI_P3"],
  [12, "P3_D65"],
  [22, "P22"],
]);
export const TRANSFER: ReadonlyMap<number, string> = new Map([
  ...[1, 6, 14, 15].map((code) => [code, "ITU_R_709_2"] as const),
  [7, "SMPTE_240M_1995"],
  [8, "Linear"],
  [13, "IEC_sRGB"],
  [16, "SMPTE_ST_2084_PQ"],
  [17, "SMPTE_ST_428_1"],
  [18, "ITU_R_2100_HLG"],
]);
export const MATRIX: ReadonlyMap<number, string> = new Map([
  [1, "ITU_R_709_2"],
  [6, "ITU_R_601_4"],
  [7, "SMPTE_240M_1995"],
  [9, "ITU_R_2020"],
  [14, "ITU_R_2100_ICtCp"],
  [15, "IPT_C2"],
]);

const HDR_TRANSFERS = new Set([16, 18]);
const DOLBY_VISION = new Set(["dvh1", "dvhe", "dva1", "dvav"]);

export function colourOf({ fourcc, colour, config }: Track): {
  hdr: boolean;
  color: ColourNames | null;
} {
  const isAvc = fourcc === "avc1" || fourcc === "avc3";
  const codes = merged(colour, isAvc && config ? avcColour(config) : null);
  return {
    hdr: DOLBY_VISION.has(fourcc) || HDR_TRANSFERS.has(codes?.transfer ?? 0),
    color: codes && {
      primaries: nameOf(PRIMARIES, codes.primaries, "ColorPrimaries"),
      transfer: nameOf(TRANSFER, codes.transfer, "TransferFunction"),
      matrix: nameOf(MATRIX, codes.matrix, "YCbCrMatrix"),
      log: null,
      bits: null,
      alt: null,
      full: codes.full,
    },
  };
}

const isUnsaid = (code: number): boolean => code === 0 || code === 2;

/** The file's own description wins where it says something. */
function merged(box: Codes | null, stream: Codes | null): Codes | null {
  if (!box || !stream) return box ?? stream;
  const full = box.full ?? stream.full;
  if ([box.primaries, box.transfer, box.matrix].every(isUnsaid)) return { ...stream, full };
  return { ...box, full, primaries: isUnsaid(box.primaries) ? stream.primaries : box.primaries };
}

function nameOf(names: ReadonlyMap<number, string>, code: number, kind: string): string | null {
  return isUnsaid(code) ? null : (names.get(code) ?? `${kind}#${code}`);
}

/** These profiles describe their chroma first. */
const HIGH_PROFILES = new Set([100, 110, 122, 244, 44, 83, 86, 118, 128, 138, 139, 134, 135]);
const EXTENDED_SHAPE = 255;
const MAX_ZEROS = 31;

/** Takes an AVC decoder configuration record. Returns null when its stream describes no colours. */
export function avcColour(config: Uint8Array): Codes | null {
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
function readColour(set: BitReader): Codes | null {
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
