/**
 * NAME     sample-entries: reads how a track's samples are coded
 * SCOPE    videoEntry, audioEntry, esdsConfig
 */
import type { Body } from "./boxes.ts";

export interface ColourCodes {
  primaries: number;
  transfer: number;
  matrix: number;
  /** Null when the box doesn't say. */
  full: boolean | null;
}

export interface VideoEntry {
  fourcc: string;
  width: number;
  height: number;
  /** The avcC or hvcC record. */
  config: Uint8Array | null;
  colour: ColourCodes | null;
}

export interface AudioEntry {
  fourcc: string;
  channels: number;
  sampleRate: number;
  bits: number;
  pcm: boolean;
  float: boolean;
  bigEndian: boolean;
  bytesPerFrame: number;
  objectType: number | null;
  config: Uint8Array | null;
}

const PCM = new Set(["lpcm", "sowt", "twos", "in24", "in32", "fl32", "fl64", "raw "]);
const BIG_ENDIAN = new Set(["twos", "in24", "in32", "fl32", "fl64"]);
const BITS: ReadonlyMap<string, number> = new Map([
  ["in24", 24],
  ["in32", 32],
  ["fl32", 32],
  ["fl64", 64],
]);

export function videoEntry(fourcc: string, body: Body): VideoEntry {
  const children = body.children(78);
  const config = children.find(({ type }) => type === "avcC" || type === "hvcC");
  return {
    fourcc,
    width: body.u16(24),
    height: body.u16(26),
    config: config ? body.inner(config).slice() : null,
    colour: colourOf(body),
  };
}

function colourOf(body: Body): ColourCodes | null {
  for (const child of body.children(78)) {
    if (child.type !== "colr") continue;
    const colr = body.inner(child);
    const kind = String.fromCharCode(...colr.slice(0, 4));
    if (colr.length < 10 || (kind !== "nclx" && kind !== "nclc")) continue;
    const full = kind === "nclx" && colr.length >= 11 ? (colr.u8(10) & 0x80) !== 0 : null;
    return { primaries: colr.u16(4), transfer: colr.u16(6), matrix: colr.u16(8), full };
  }
  return null;
}

export function audioEntry(fourcc: string, body: Body): AudioEntry {
  const version = body.u16(8);
  const isQuickTime2 = version === 2;
  const flags = body.u32(52);
  const channels = isQuickTime2 ? body.u32(40) : body.u16(16);
  const bits = BITS.get(fourcc) ?? (isQuickTime2 ? body.u32(48) : body.u16(18));
  const isFloat = fourcc === "fl32" || fourcc === "fl64" || (isQuickTime2 && (flags & 1) !== 0);
  const pcm = PCM.has(fourcc);
  const stated = isQuickTime2 ? body.u32(56) : 0;
  const childrenAt = isQuickTime2 ? 64 : version === 1 ? 44 : 28;
  const esds = body.child("esds", childrenAt) ?? body.child("wave", childrenAt)?.child("esds");
  return {
    fourcc,
    channels,
    sampleRate: isQuickTime2 ? body.f64(32) : body.u32(24) / 0x1_0000,
    bits,
    pcm,
    float: isFloat,
    bigEndian: isQuickTime2 ? (flags & 2) !== 0 : BIG_ENDIAN.has(fourcc),
    bytesPerFrame: stated || (pcm ? (channels * bits) / 8 : 0),
    ...(esds ? esdsConfig(esds.slice(4)) : { config: null, objectType: null }),
  };
}

/** Reads an ES descriptor. */
export function esdsConfig(bytes: Uint8Array): Pick<AudioEntry, "config" | "objectType"> {
  let config: Uint8Array | null = null;
  let objectType: number | null = null;
  for (let at = 0; at < bytes.length;) {
    const tag = bytes[at++];
    let length = 0;
    for (let count = 0; count < 4 && at < bytes.length; count++) {
      const byte = bytes[at++] ?? 0;
      length = (length << 7) | (byte & 0x7f);
      if ((byte & 0x80) === 0) break;
    }
    if (tag === 3) {
      const flags = bytes[at + 2] ?? 0;
      at += 3;
      if ((flags & 0x80) !== 0) at += 2;
      if ((flags & 0x40) !== 0) at += 1 + (bytes[at] ?? 0);
      if ((flags & 0x20) !== 0) at += 2;
    } else if (tag === 4) {
      objectType = bytes[at] ?? null;
      at += 13;
    } else {
      if (tag === 5) config = bytes.slice(at, at + length);
      at += length;
    }
  }
  return { config, objectType };
}
