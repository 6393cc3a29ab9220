/**
 * NAME     sample-entry: reads how the samples of a track are coded
 * SCOPE    sampleEntry takes the body of an "stsd" box and reads its first entry. Never throws.
 */
import { errorMessage } from "#main/shared/errors.ts";
import { boxesIn } from "./box-list.ts";
import { bufferReader } from "./capped-reader.ts";

export interface ColourBox {
  /** "nclx", "nclc", or the type of a colour profile. */
  kind: string;
  /** Code points of ITU-T H.273, as are `transfer` and `matrix`. */
  primaries?: number;
  transfer?: number;
  matrix?: number;
  full_range?: boolean;
}

export interface SampleEntry {
  /** Four characters, such as "avc1". */
  format: string;
  protected?: true;
  /** Only for a timecode track. A frame lasts `frame / timescale` seconds. */
  tmcd?: { flags: number; timescale: number; frame: number };
  /** Only for a sound track, as is `rate`, in Hz. */
  channels?: number;
  rate?: number;
  /** Only for a picture track, as are all fields below. */
  width?: number;
  height?: number;
  colr?: ColourBox;
  bits?: number | null;
  dolby_vision?: true;
  /** Why the entry's boxes could not be listed. */
  problem?: string;
}

/** Where the boxes of a picture's entry begin. */
const VISUAL_ENTRY = 86;

/** H.264 profiles that have no samples of more than 8 bits. */
const AVC_8BIT = new Set([66, 77, 83, 86, 88, 100, 118, 128]);
/** H.264 profiles whose configuration states its bit depth after the parameter sets. */
const AVC_HIGH_EXT = new Set([100, 110, 122, 144, 244]);
const PROTECTED_FORMATS = new Set(["drmi", "drms", "drmt", "enca", "encm", "encs", "enct", "encv"]);
/** Formats that have no configuration to read the bit depth from. */
const FORMAT_BITS: ReadonlyMap<string, number> = new Map([
  ["apco", 10],
  ["apcs", 10],
  ["apcn", 10],
  ["apch", 10],
  ["ap4h", 12],
  ["ap4x", 12],
  ["jpeg", 8],
  ["mp4v", 8],
  ["2vuy", 8],
  ["v210", 10],
]);

export function sampleEntry(stsd: Buffer, handler: string | null): SampleEntry | null {
  if (stsd.length < 16 || stsd.readUInt32BE(4) < 1) return null;
  const size = stsd.readUInt32BE(8);
  const format = stsd.toString("latin1", 12, 16);
  if (size < 16 || 8 + size > stsd.length) return { format };

  const entry = stsd.subarray(8, 8 + size);
  const common: SampleEntry = {
    format,
    ...(PROTECTED_FORMATS.has(format) && { protected: true }),
  };
  if (format === "tmcd" && size >= 34) {
    const [flags, timescale, frame] = [20, 24, 28].map((at) => entry.readUInt32BE(at));
    return { ...common, tmcd: { flags: flags ?? 0, timescale: timescale ?? 0, frame: frame ?? 0 } };
  }
  if (handler === "soun" && size >= 36) return { ...common, ...soundFormat(entry) };
  return handler === "vide" && size >= VISUAL_ENTRY ? pictureEntry(common, entry) : common;
}

/** QuickTime's second version holds fixed values where the others have the channels and the rate. */
function soundFormat(entry: Buffer): Pick<SampleEntry, "channels" | "rate"> {
  const isSecond = entry.readUInt16BE(16) === 2 && entry.length >= 52;
  return isSecond
    ? { channels: entry.readUInt32BE(48), rate: Math.round(entry.readDoubleBE(40)) }
    : { channels: entry.readUInt16BE(24), rate: entry.readUInt32BE(32) >>> 16 };
}

function pictureEntry(common: SampleEntry, entry: Buffer): SampleEntry {
  const { format } = common;
  const found: SampleEntry = {
    ...common,
    width: entry.readUInt16BE(32),
    height: entry.readUInt16BE(34),
  };
  try {
    for (const { type, body, end } of boxesIn(bufferReader(entry), VISUAL_ENTRY, entry.length))
      readChild(found, type, entry.subarray(body, end));
  } catch (error) {
    found.problem = `the '${format}' entry: ${errorMessage(error)}`;
  }
  const formatBits = FORMAT_BITS.get(format);
  if (formatBits !== undefined) found.bits ??= formatBits;
  return found;
}

function readChild(found: SampleEntry, type: string, body: Buffer): void {
  switch (type) {
    case "colr": {
      const colour = colourBox(body);
      if (colour) found.colr = colour;
      break;
    }
    case "hvcC":
      if (body.length >= 19) found.bits = (body.readUInt8(17) & 7) + 8;
      break;
    case "avcC":
      if (found.bits === undefined) found.bits = avcBits(body);
      break;
    case "sinf":
      found.protected = true;
      break;
    case "dvcC":
    case "dvvC":
      found.dolby_vision = true;
      break;
  }
}

/** The bit depth of an H.264 configuration, or null when it does not say. */
export function avcBits(avcC: Buffer): number | null {
  if (avcC.length < 7) return null;
  const profile = avcC.readUInt8(1);
  const profileBits = AVC_8BIT.has(profile) ? 8 : null;

  const pictureSets = skipSets(avcC, 6, avcC.readUInt8(5) & 0x1f);
  if (pictureSets === null) return null;
  if (pictureSets >= avcC.length) return profileBits;
  const rest = skipSets(avcC, pictureSets + 1, avcC.readUInt8(pictureSets));
  if (rest === null) return null;
  const isStated = AVC_HIGH_EXT.has(profile) && avcC.length - rest >= 3;
  return isStated ? (avcC.readUInt8(rest + 1) & 7) + 8 : profileBits;
}

/** Returns where the parameter sets end, or null when the length of one is cut off. */
function skipSets(avcC: Buffer, start: number, count: number): number | null {
  let at = start;
  for (let set = 0; set < count; set++) {
    if (at + 2 > avcC.length) return null;
    at += 2 + avcC.readUInt16BE(at);
  }
  return at;
}

function colourBox(body: Buffer): ColourBox | null {
  if (body.length < 10) return null;
  const kind = body.toString("latin1", 0, 4);
  if (kind !== "nclx" && kind !== "nclc") return { kind };
  return {
    kind,
    primaries: body.readUInt16BE(4),
    transfer: body.readUInt16BE(6),
    matrix: body.readUInt16BE(8),
    ...(kind === "nclx" && body.length >= 11 && { full_range: body.readUInt8(10) >= 0x80 }),
  };
}
