/**
 * NAME     movie: reads the structure of an MP4 or QuickTime movie
 * PURPOSE  A part that is damaged costs only itself: it is named in `problems`, the rest stands.
 * SCOPE    readMovie and readClipXmlBox. Only the top level and the movie's own list of boxes can throw.
 */
import { errorMessage } from "#main/shared/errors.ts";
import { type Box, boxesIn, childrenOf, firstOf, metaChildren, readBoxBody } from "./box-list.ts";
import { type ByteReader, CAPS } from "./capped-reader.ts";
import { type SampleEntry, sampleEntry } from "./sample-entry.ts";

export interface Movie {
  brand: string | null;
  /** The types of the boxes at the top level, in order. */
  top: string[];
  header: MovieHeader | null;
  /** Without those that could not be read. */
  tracks: Track[];
  /** The first user data box of each type. */
  udta: ReadonlyMap<string, Box>;
  /** Where the camera's own XML stands. */
  xml: Box | null;
  problems: string[];
}

export interface MovieHeader {
  /** Seconds since 1970. */
  created_s: number | null;
  timescale: number;
  /** Counted in the timescale. */
  duration: number | null;
}

export interface Track {
  /** "vide", "soun", "tmcd" and others. */
  handler: string | null;
  timescale: number | null;
  duration: number | null;
  entry: SampleEntry | null;
  stts: FrameDurations | null;
  /** a, b, c and d of the display matrix. */
  matrix: [a: number, b: number, c: number, d: number] | null;
}

export interface FrameDurations {
  /** Runs of samples of one duration, which is counted in the track's timescale. */
  entries: [count: number, delta: number][];
  /** The table goes on past the entries read. */
  truncated: boolean;
}

/** QuickTime counts seconds from 1904. */
const MAC_EPOCH_S = 2_082_844_800;
/** Stands for a duration that the camera could not determine. */
const UNKNOWN_DURATION = 0xffff_ffff;

/** Kept beside the track, so that no copy of the record carries a file offset. */
const sampleTables = new WeakMap<Track, Box>();

export function sampleTableOf(track: Track): Box | null {
  return sampleTables.get(track) ?? null;
}

export function readMovie(reader: ByteReader): Movie {
  const top = boxesIn(reader, 0, reader.size, true);
  const ftyp = firstOf(top, "ftyp");
  const brand = ftyp && readBoxBody(reader, ftyp, 64, true);
  const moov = childrenOf(reader, firstOf(top, "moov"));
  const mvhd = firstOf(moov, "mvhd");

  const problems: string[] = [];
  const tracks = readTracks(reader, moov, problems);
  const userData = listOr(problems, "user data", () => childrenOf(reader, firstOf(moov, "udta")));
  const metas = [...top, ...userData, ...moov].filter(({ type }) => type === "meta");
  return {
    brand: brand && brand.length >= 4 ? brand.toString("latin1", 0, 4) : null,
    top: top.map(({ type }) => type),
    header: mvhd && movieHeader(readBoxBody(reader, mvhd, 128, true)),
    tracks,
    udta: new Map(userData.toReversed().map((box) => [box.type, box])),
    xml: findXml(reader, metas, problems),
    problems,
  };
}

function readTracks(reader: ByteReader, moov: readonly Box[], problems: string[]): Track[] {
  const traks = moov.filter(({ type }) => type === "trak");
  return traks.flatMap((trak, i) => {
    try {
      const track = trackOf(reader, trak);
      if (track.entry?.problem) problems.push(track.entry.problem);
      return [track];
    } catch (error) {
      problems.push(`track ${i + 1}: ${errorMessage(error)}`);
      return [];
    }
  });
}

function findXml(reader: ByteReader, metas: readonly Box[], problems: string[]): Box | null {
  for (const meta of metas) {
    const children = listOr(problems, "clip metadata", () => metaChildren(reader, meta));
    const xml = firstOf(children, "xml ");
    if (xml) return xml;
  }
  return null;
}

function listOr(problems: string[], part: string, list: () => Box[]): Box[] {
  try {
    return list();
  } catch (error) {
    problems.push(`${part}: ${errorMessage(error)}`);
    return [];
  }
}

/** Also reads a media header, which begins in the same way. */
function movieHeader(body: Buffer): MovieHeader | null {
  const isLong = body[0] === 1;
  if (body.length < (isLong ? 24 : 20)) return null;
  const created = isLong ? Number(body.readBigUInt64BE(4)) : body.readUInt32BE(4);
  return {
    created_s: created > MAC_EPOCH_S ? created - MAC_EPOCH_S : null,
    timescale: body.readUInt32BE(isLong ? 20 : 12),
    duration: isLong ? longDuration(body) : knownDuration(body.readUInt32BE(16)),
  };
}

function longDuration(body: Buffer): number | null {
  const duration = body.length >= 32 ? Number(body.readBigUInt64BE(24)) : null;
  return Number.isSafeInteger(duration) ? duration : null;
}

function knownDuration(duration: number): number | null {
  return duration === UNKNOWN_DURATION ? null : duration;
}

function trackOf(reader: ByteReader, trak: Box): Track {
  const inTrak = childrenOf(reader, trak);
  const inMedia = childrenOf(reader, firstOf(inTrak, "mdia"));
  const inInformation = childrenOf(reader, firstOf(inMedia, "minf"));
  const stbl = firstOf(inInformation, "stbl");
  const inTable = childrenOf(reader, stbl);
  const start = (boxes: readonly Box[], type: string, length: number): Buffer | null => {
    const box = firstOf(boxes, type);
    return box && readBoxBody(reader, box, length, true);
  };

  const hdlr = start(inMedia, "hdlr", 64);
  const handler = hdlr && hdlr.length >= 12 ? hdlr.toString("latin1", 8, 12) : null;
  const mdhd = start(inMedia, "mdhd", 64);
  const clock = mdhd && movieHeader(mdhd);
  const tkhd = start(inTrak, "tkhd", 128);
  const stsd = start(inTable, "stsd", CAPS.stsd);
  const durations = handler === "soun" ? null : firstOf(inTable, "stts");
  const track: Track = {
    handler,
    timescale: clock?.timescale ?? null,
    duration: clock?.duration ?? null,
    entry: stsd && sampleEntry(stsd, handler),
    stts: durations && readStts(reader, durations, handler === "vide" ? CAPS.stts : CAPS.sttsOther),
    matrix: tkhd && displayMatrix(tkhd),
  };
  if (stbl) sampleTables.set(track, stbl);
  return track;
}

function displayMatrix(tkhd: Buffer): Track["matrix"] {
  const start = tkhd[0] === 1 ? 52 : 40;
  if (tkhd.length < start + 36) return null;
  const real = (offset: number) => tkhd.readInt32BE(start + offset) / 65_536;
  return [real(0), real(4), real(12), real(16)];
}

function readStts(reader: ByteReader, box: Box, cap: number): FrameDurations {
  const body = readBoxBody(reader, box, cap, true);
  if (body.length < 8) return { entries: [], truncated: false };
  const stated = body.readUInt32BE(4);
  const count = Math.min(stated, Math.floor((body.length - 8) / 8));
  const entries = Array.from({ length: count }, (_, i): [number, number] => [
    body.readUInt32BE(8 + i * 8),
    body.readUInt32BE(12 + i * 8),
  ]);
  return { entries, truncated: count < stated };
}

/** Returns the camera's XML, or null when the movie holds none. Throws when it is too long. */
export function readClipXmlBox(reader: ByteReader, { xml }: Pick<Movie, "xml">): string | null {
  if (!xml) return null;
  const text = readBoxBody(reader, xml, CAPS.xml).toString("utf8");
  return text.slice(Math.max(0, text.indexOf("<"))); // a version stands before the text
}
