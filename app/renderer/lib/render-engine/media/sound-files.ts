/**
 * NAME     sound-files: reads the headers of WAV, RF64, AIFF and MP3 files
 * PURPOSE  Finds the samples in the first bytes of a file. The callers tell the user what is wrong.
 * SCOPE    wavHeader, aiffHeader, mp3Frames, mp3Gapless, mp3Samples
 * NOTES    Null means another kind of file. Nothing is read beyond the bytes given.
 */
import { Body } from "../mp4-read/boxes.ts";
import type { PcmFormat } from "./pcm.ts";

export interface PcmHeader extends PcmFormat {
  unsupported?: undefined;
  sampleRate: number;
  /** Offset of the first sample in the bytes given. */
  dataOffset: number;
  /** Null when the file doesn't say. */
  dataBytes: number | null;
}

export type SoundHeader = PcmHeader | { unsupported: true };

const EXTENSIBLE = 0xfffe;
const INTEGER = 1;
const FLOAT = 3;
const UNSIZED = 0xffff_ffff;
/** In the mask of speakers that the channels are meant for. */
const FRONT_CENTRE = 4;

interface Chunk {
  id: string;
  at: number;
  size: number;
}

/** Both formats share the walk, but not the byte order. */
function* chunksOf(bytes: Uint8Array, isLittle: boolean): Generator<Chunk> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  for (let at = 12; at + 8 <= bytes.length;) {
    const size = view.getUint32(at + 4, isLittle);
    yield { id: letters(bytes, at), at: at + 8, size };
    at += 8 + size + (size % 2);
  }
}

const letters = (bytes: Uint8Array, at: number): string =>
  String.fromCharCode(...bytes.subarray(at, at + 4));

export function wavHeader(bytes: Uint8Array): SoundHeader | null {
  const isWav = ["RIFF", "RF64"].includes(letters(bytes, 0)) && letters(bytes, 8) === "WAVE";
  if (!isWav) return null;
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  let format: Omit<PcmHeader, "dataOffset" | "dataBytes"> | null = null;
  for (const { id, at, size } of chunksOf(bytes, true)) {
    if (id === "fmt ") {
      if (at + 16 > bytes.length) return null;
      const tag = view.getUint16(at, true);
      const isLong = tag === EXTENSIBLE && size >= 40 && at + 26 <= bytes.length;
      const kind = isLong ? view.getUint16(at + 24, true) : tag;
      if (kind !== INTEGER && kind !== FLOAT) return { unsupported: true };
      format = {
        channels: view.getUint16(at + 2, true),
        sampleRate: view.getUint32(at + 4, true),
        bits: view.getUint16(at + 14, true),
        float: kind === FLOAT,
        bigEndian: false,
        isDiscrete: !isLong || (view.getUint32(at + 20, true) & FRONT_CENTRE) === 0,
      };
    } else if (id === "data" && format) {
      return { ...format, dataOffset: at, dataBytes: size === UNSIZED ? null : size };
    }
  }
  return null;
}

const AIFF_INTEGER = new Set(["NONE", "twos", "in24", "in32", "sowt"]);
const AIFF_FLOAT = new Set(["fl32", "FL32", "fl64"]);

export function aiffHeader(bytes: Uint8Array): SoundHeader | null {
  const kind = letters(bytes, 8);
  if (letters(bytes, 0) !== "FORM" || (kind !== "AIFF" && kind !== "AIFC")) return null;
  let format: Omit<PcmHeader, "dataOffset" | "dataBytes"> | null = null;
  for (const { id, at, size } of chunksOf(bytes, false)) {
    const body = new Body(bytes, { start: at, end: Math.min(at + size, bytes.length) });
    if (id === "COMM") {
      if (body.length < 18) return null;
      const coding = kind === "AIFC" && body.length >= 22 ? letters(bytes, at + 18) : "NONE";
      const isFloat = AIFF_FLOAT.has(coding);
      if (!isFloat && !AIFF_INTEGER.has(coding)) return { unsupported: true };
      const exponent = body.u16(8) & 0x7fff;
      format = {
        channels: body.u16(0),
        bits: body.u16(6),
        sampleRate: Math.round(body.u32(10) * 2 ** (exponent - 16_383 - 31)),
        float: isFloat,
        bigEndian: coding !== "sowt",
        isSigned8: true,
        isDiscrete: true,
      };
    } else if (id === "SSND" && format && body.length >= 8) {
      const offset = body.u32(0);
      return { ...format, dataOffset: at + 8 + offset, dataBytes: size - 8 - offset };
    }
  }
  return null;
}

/** By the header's version: 0 is MPEG 2.5, 2 is MPEG 2, 3 is MPEG 1. */
const MP3_RATES: readonly (readonly number[])[] = [
  [11_025, 12_000, 8000],
  [],
  [22_050, 24_000, 16_000],
  [44_100, 48_000, 32_000],
];
const MPEG_1_KBPS = [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320];
const MPEG_2_KBPS = [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160];

/** How many samples a decoder outputs before the stream's first. */
export const MP3_DECODER_DELAY = 529;

export interface Mp3Frame {
  offset: number;
  size: number;
  samples: number;
}

export interface Mp3Frames {
  frames: Mp3Frame[];
  sampleRate: number;
  channels: number;
}

export function mp3Frames(bytes: Uint8Array): Mp3Frames {
  const found: Mp3Frames = { frames: [], sampleRate: 0, channels: 0 };
  for (let at = afterId3(bytes); at + 4 <= bytes.length;) {
    const header = mp3Header(bytes.subarray(at, at + 4));
    if (!header) {
      at++;
      continue;
    }
    const { size, samples, sampleRate, channels } = header;
    if (size < 4 || at + size > bytes.length) break;
    found.frames.push({ offset: at, size, samples });
    found.sampleRate = sampleRate;
    found.channels = channels;
    at += size;
  }
  return found;
}

function afterId3(bytes: Uint8Array): number {
  if (bytes.length <= 10 || String.fromCharCode(...bytes.subarray(0, 3)) !== "ID3") return 0;
  return bytes.subarray(6, 10).reduce((size, byte) => size * 128 + (byte & 0x7f), 0) + 10;
}

function mp3Header([sync = 0, kind = 0, rates = 0, mode = 0]: Uint8Array) {
  if (sync !== 0xff || (kind & 0xe0) !== 0xe0) return null;
  const version = (kind >>> 3) & 3;
  const layer = (kind >>> 1) & 3;
  const sampleRate = MP3_RATES[version]?.[(rates >>> 2) & 3];
  const kbps = (version === 3 ? MPEG_1_KBPS : MPEG_2_KBPS)[rates >>> 4];
  if (layer !== 1 || !sampleRate || !kbps) return null;
  const samples = version === 3 ? 1152 : 576;
  const size = Math.floor(((samples / 8) * kbps * 1000) / sampleRate) + ((rates >>> 1) & 1);
  return { size, samples, sampleRate, channels: mode >>> 6 === 3 ? 1 : 2 };
}

export interface Mp3Gapless {
  /** An Info or Xing frame opens the file. */
  info: boolean;
  /** Frames of sound. */
  count: number;
  /** The encoder's, in samples. */
  delay: number;
  padding: number;
  tagged: boolean;
}

export function mp3Gapless(bytes: Uint8Array, frames: readonly Mp3Frame[]): Mp3Gapless {
  const plain = { info: false, count: frames.length, delay: 0, padding: 0, tagged: false };
  const [first] = frames;
  if (!first) return plain;
  const head = String.fromCharCode(
    ...bytes.subarray(first.offset, first.offset + Math.min(first.size, 64)),
  );
  const found = Math.max(head.lastIndexOf("Info"), head.lastIndexOf("Xing"));
  const body = new Body(bytes, { start: first.offset + found + 4, end: bytes.length });
  if (found < 0 || body.length < 4) return plain;

  const flags = body.u32(0);
  const hasCount = (flags & 1) !== 0;
  const tagAt =
    4 + (hasCount ? 4 : 0) + (flags & 2 ? 4 : 0) + (flags & 4 ? 100 : 0) + (flags & 8 ? 4 : 0);
  const tagged =
    tagAt + 24 <= body.length &&
    body.slice(tagAt, tagAt + 9).every((byte) => byte >= 0x20 && byte <= 0x7e);
  return {
    info: true,
    count: hasCount ? body.u32(4) : frames.length - 1,
    delay: tagged ? (body.u8(tagAt + 21) << 4) | (body.u8(tagAt + 22) >>> 4) : 0,
    padding: tagged ? ((body.u8(tagAt + 22) & 0xf) << 8) | body.u8(tagAt + 23) : 0,
    tagged,
  };
}

/** Returns the length of the sound without what the encoder added. */
export function mp3Samples(bytes: Uint8Array, frames: readonly Mp3Frame[]): number {
  const { info, count, delay, padding } = mp3Gapless(bytes, frames);
  if (!info) return frames.reduce((sum, { samples }) => sum + samples, 0);
  return Math.max(0, count * (frames.at(-1)?.samples ?? 0) - delay - padding);
}
