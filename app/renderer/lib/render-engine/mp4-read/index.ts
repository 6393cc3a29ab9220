/**
 * NAME     mp4-read: reads the index of an MP4 or QuickTime movie
 * PURPOSE  Finds every sample without reading the media, wherever the index stands in the file.
 * SCOPE    readMovie, readWholeMovie, and searches in presentation order
 * NOTES    The file is outside input. It is refused with a plain reason, never with a crash.
 */
import { Body, boxes, viewOf } from "./boxes.ts";
import {
  type Edit,
  FRAGMENTED,
  fullTimes,
  MAX_SAMPLES,
  movieUnreadable,
  readTrack,
  type Track,
} from "./track.ts";

export { boxes };
export { UNDECODABLE } from "./codec-string.ts";
export { type ColourCodes, isUnnamed } from "./colour-codes.ts";
export { esdsConfig } from "./sample-entries.ts";
export { packetsOf } from "./track.ts";
export type { Edit, Packet, PcmChunk, Sample, Track } from "./track.ts";

const MAX_TOP = 4096;
const MAX_INDEX = 256 * 1024 * 1024;
const DEFAULT_SCALE = 1000;

/** Returns fewer bytes at the file's end. */
export type Read = (offset: number, length: number) => Promise<Uint8Array>;

export interface Movie {
  tracks: Track[];
  duration_s: number;
  fragmented: boolean;
  movieScale: number;
  /** Counts the tracks that are neither picture nor sound, too. */
  trackCount: number;
  /** The index's own bytes. */
  moov: Uint8Array;
}

export async function readMovie(read: Read, size: number): Promise<Movie> {
  const { moov, fragmented } = await findIndex(read, size);
  const index = new Body(moov, {
    start: moov.length < 8 ? moov.length : headerOf(moov),
    end: moov.length,
  });
  const movieScale = fullTimes(index.child("mvhd")).timescale || DEFAULT_SCALE;
  const traks = index.children().filter(({ type }) => type === "trak");
  const tracks = traks.flatMap((trak) => readTrack(index.inner(trak), movieScale) ?? []);
  const ends = tracks.map(({ duration_s }) => duration_s).filter(Number.isFinite);
  return {
    tracks,
    duration_s: Math.max(0, ...ends),
    fragmented,
    movieScale,
    trackCount: traks.length,
    moov,
  };
}

/** Refuses a movie whose later samples are indexed elsewhere: only its first seconds would be read. */
export async function readWholeMovie(read: Read, size: number): Promise<Movie> {
  const movie = await readMovie(read, size);
  const [moov] = boxes(movie.moov);
  const isContinued = moov && new Body(movie.moov, moov).child("mvex") !== null;
  if (movie.fragmented && isContinued) throw movieUnreadable(FRAGMENTED);
  return movie;
}

const headerOf = (box: Uint8Array): number => (viewOf(box).getUint32(0) === 1 ? 16 : 8);

async function findIndex(read: Read, size: number): Promise<Pick<Movie, "moov" | "fragmented">> {
  let moov: Uint8Array | null = null;
  let fragmented = false;
  let count = 0;
  for (let at = 0; at + 8 <= size;) {
    if (++count > MAX_TOP) throw movieUnreadable("too many boxes");
    const head = await read(at, Math.min(16, size - at));
    if (head.length < 8) break;
    const view = viewOf(head);
    const type = String.fromCharCode(...head.subarray(4, 8));
    let length = view.getUint32(0);
    if (length === 1) {
      if (head.length < 16) break;
      length = Number(view.getBigUint64(8));
    } else if (length === 0) length = size - at;
    if (length < 8) throw movieUnreadable("a box with no size");

    if (type === "moof") fragmented = true;
    if (type === "moov") moov = await readIndex(read, at, length, size);
    at += length;
  }
  if (!moov) throw movieUnreadable(fragmented ? FRAGMENTED : "no movie index");
  return { moov, fragmented };
}

async function readIndex(
  read: Read,
  at: number,
  length: number,
  size: number,
): Promise<Uint8Array> {
  if (length > MAX_INDEX) throw movieUnreadable("the index is too large");
  const bytes = at + length <= size ? await read(at, length) : null;
  if (!bytes || bytes.length < length) throw movieUnreadable("the index is cut short");
  return bytes;
}

export interface Shown {
  time: number;
  /** In decode order. */
  index: number;
}

/** A sample that a cut removes is left out, and one that plays twice is there twice. */
export function presentationOrder({
  samples,
  edits = [],
}: Pick<Track, "samples"> & Partial<Pick<Track, "edits">>): Shown[] {
  const order = samples
    .map(({ time }, index) => ({ time, index }))
    .toSorted((a, b) => a.time - b.time);
  return edits.length > 1 ? playedOrder(order, edits) : order;
}

function playedOrder(order: readonly Shown[], edits: readonly Edit[]): Shown[] {
  const played: Shown[] = [];
  for (const { start_s, end_s, skipped_s } of edits) {
    for (let at = Math.max(0, sampleAt(order, start_s + skipped_s)); at < order.length; at++) {
      const { time, index } = order[at]!;
      if (time - skipped_s >= end_s - 1e-9) break;
      if (played.length === MAX_SAMPLES) throw movieUnreadable("the movie has too many samples");
      played.push({ time: Math.max(start_s, time - skipped_s), index });
    }
  }
  return played;
}

/** Returns the place of the last sample that is shown at or before this time, or -1. */
export function sampleAt(order: readonly Shown[], seconds: number): number {
  let [low, high] = [0, order.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((order[middle]?.time ?? Infinity) <= seconds + 1e-9) low = middle + 1;
    else high = middle;
  }
  return low - 1;
}
