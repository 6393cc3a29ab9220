/**
 * NAME     samples: finds and reads single samples of a track
 * PURPOSE  Cameras write telemetry and timecode as tracks of their own, whose first samples hold the facts.
 * SCOPE    readTrackSamples, readTrackSampleAt, trackSampleCount and sampleLocations
 */
import { type Box, childOf, childrenOf, firstOf, readBoxBody } from "./box-list.ts";
import { BoxError, type ByteReader, CAPS } from "./capped-reader.ts";
import { sampleTableOf, type Track } from "./movie.ts";

export interface SampleLocation {
  at: number;
  size: number;
}

export interface TrackSample {
  /** Where the sample starts on the track's clock, in seconds. */
  at_s: number;
  dur_s: number | null;
  bytes: Buffer;
}

/** Reads the first `k` samples, up to one that is too large or runs past the end of the file. */
export function readTrackSamples(
  reader: ByteReader,
  track: Track,
  k: number = CAPS.samples,
): TrackSample[] {
  const samples: TrackSample[] = [];
  const timescale = track.timescale ?? 0;
  const deltas = sampleDeltas(track);
  let ticks = 0;
  for (const { at, size } of sampleLocations(reader, track, Math.min(k, CAPS.samples))) {
    if (size > CAPS.sample || at + size > reader.size) break;
    const delta = deltas.next().value ?? null;
    samples.push({
      at_s: timescale ? ticks / timescale : 0,
      dur_s: delta !== null && timescale ? delta / timescale : null,
      bytes: reader.read(at, size),
    });
    ticks += delta ?? 0;
  }
  return samples;
}

function* sampleDeltas({ stts }: Track): Generator<number, undefined> {
  for (const [count, delta] of stts?.entries ?? []) {
    for (let i = 0; i < count; i++) yield delta;
  }
}

interface SampleTables {
  stsc: Box;
  stsz: Box;
  chunks: Box;
  /** Bytes of one chunk offset. */
  width: 4 | 8;
}

function tablesOf(reader: ByteReader, track: Track): SampleTables | null {
  const boxes = childrenOf(reader, sampleTableOf(track));
  const [stsc, stsz] = [firstOf(boxes, "stsc"), firstOf(boxes, "stsz")];
  const short = firstOf(boxes, "stco");
  const chunks = short ?? firstOf(boxes, "co64");
  return stsc && stsz && chunks ? { stsc, stsz, chunks, width: short ? 4 : 8 } : null;
}

/** Where the first `k` samples stand, as far as the start of the tables tells. */
export function sampleLocations(reader: ByteReader, track: Track, k: number): SampleLocation[] {
  const tables = tablesOf(reader, track);
  if (!tables) return [];
  const { width } = tables;
  const stsc = readBoxBody(reader, tables.stsc, 8 + 12 * CAPS.table, true);
  const stsz = readBoxBody(reader, tables.stsz, 12 + 4 * CAPS.table, true);
  const chunks = readBoxBody(reader, tables.chunks, 8 + width * CAPS.table, true);
  if (stsc.length < 8 || stsz.length < 12 || chunks.length < 8) return [];

  const fixedSize = stsz.readUInt32BE(4);
  const wanted = Math.min(k, stsz.readUInt32BE(8));
  const chunkCount = Math.min(chunks.readUInt32BE(4), Math.floor((chunks.length - 8) / width));
  const perChunk = samplesPerChunk(stsc);
  const found: SampleLocation[] = [];
  for (let chunk = 0; chunk < chunkCount && found.length < wanted; chunk++) {
    let at = chunkOffset(chunks, 8 + chunk * width, width);
    const inChunk = perChunk(chunk + 1);
    for (let i = 0; i < inChunk && found.length < wanted; i++) {
      const entry = 12 + 4 * found.length;
      if (!fixedSize && entry + 4 > stsz.length) return found;
      const size = fixedSize || stsz.readUInt32BE(entry);
      found.push({ at, size });
      at += size;
    }
  }
  return found;
}

function chunkOffset(bytes: Buffer, at: number, width: 4 | 8): number {
  return width === 4 ? bytes.readUInt32BE(at) : Number(bytes.readBigUInt64BE(at));
}

/** Chunks count from 1 and must be asked for in order. */
function samplesPerChunk(stsc: Buffer): (chunk: number) => number {
  const count = Math.min(stsc.readUInt32BE(4), Math.floor((stsc.length - 8) / 12));
  let next = 0;
  let samples = 0;
  return (chunk) => {
    while (next < count && stsc.readUInt32BE(8 + next * 12) <= chunk) {
      samples = stsc.readUInt32BE(12 + next * 12);
      next += 1;
    }
    return samples;
  };
}

/** The number of samples that the track states. */
export function trackSampleCount(reader: ByteReader, track: Track): number {
  const stsz = childOf(reader, sampleTableOf(track), "stsz");
  return stsz ? u32(reader, stsz.body + 8) : 0;
}

/** Reads one sample of a track that keeps a single sample in each chunk. Returns null for any other track. */
export function readTrackSampleAt(
  reader: ByteReader,
  track: Track,
  index: number,
): TrackSample | null {
  const tables = tablesOf(reader, track);
  if (!tables || !Number.isSafeInteger(index) || index < 0) return null;
  const { stsc, stsz, chunks, width } = tables;
  if (!hasOneSampleAChunk(readBoxBody(reader, stsc, 8 + 12 * CAPS.table, true))) return null;
  if (index >= u32(reader, stsz.body + 8) || index >= u32(reader, chunks.body + 4)) return null;

  const fixedSize = u32(reader, stsz.body + 4);
  const sizeAt = stsz.body + 12 + 4 * index;
  const offsetAt = chunks.body + 8 + width * index;
  if ((!fixedSize && sizeAt + 4 > stsz.end) || offsetAt + width > chunks.end) return null;
  const size = fixedSize || u32(reader, sizeAt);
  const at = chunkOffset(readExactly(reader, offsetAt, width), 0, width);
  if (size === 0 || size > CAPS.sample || at + size > reader.size) return null;

  const time = sampleTime(track, index);
  return time && { ...time, bytes: reader.read(at, size) };
}

function hasOneSampleAChunk(stsc: Buffer): boolean {
  const count = stsc.length >= 8 ? stsc.readUInt32BE(4) : 0;
  if (count === 0 || count > CAPS.table || 8 + count * 12 > stsc.length) return false;
  return Array.from({ length: count }, (_, i) => stsc.readUInt32BE(12 + i * 12)).every(
    (samples) => samples === 1,
  );
}

function sampleTime(
  { stts, timescale }: Track,
  index: number,
): Pick<TrackSample, "at_s" | "dur_s"> | null {
  if (!timescale) return null;
  let ticks = 0;
  let left = index;
  for (const [count, delta] of stts?.entries ?? []) {
    if (left < count) return { at_s: (ticks + left * delta) / timescale, dur_s: delta / timescale };
    ticks += count * delta;
    left -= count;
  }
  return null;
}

function u32(reader: ByteReader, at: number): number {
  return readExactly(reader, at, 4).readUInt32BE();
}

function readExactly(reader: ByteReader, at: number, length: number): Buffer {
  const bytes = reader.read(at, length);
  if (bytes.length < length) throw new BoxError("EBOX", `a sample table at ${at} is cut short`);
  return bytes;
}
