/**
 * NAME     boxes: lays out the index of a movie
 * SCOPE    ftyp, moov and mdatHeader, for the writer
 * NOTES    Every header is version 0: times are 32 bits wide. Chunk offsets always take 64.
 */
import { Bytes, box, fullBox, runs } from "./bytes.ts";
import { type Timing, timing } from "./timing.ts";

export interface VideoOptions {
  codec: "avc1" | "hvc1";
  width: number;
  height: number;
  /** Units a second of every picture time and chapter start. */
  timescale: number;
  /** The encoder's decoder configuration record. */
  config: Uint8Array;
}

export interface AudioOptions {
  sampleRate: number;
  channels: number;
  /** The AAC AudioSpecificConfig. */
  config: Uint8Array;
  kbps: number;
  /** The encoder's delay in samples. The sound before it is not heard. */
  priming?: number;
  /** The mix's own length in samples. */
  presented?: number;
}

export interface Chapter {
  start: number;
  name: string;
}

export interface Track {
  id: number;
  kind: "video" | "audio" | "text";
  timescale: number;
  /** For each sample, in the order added. */
  sizes: number[];
  durations: number[];
  pts: number[];
  /** Counted from 1. */
  keys: number[];
  /** `at` counts from the payload's start. */
  chunks: { count: number; at: number }[];
  /** Where the last sample ends in the payload. */
  end: number;
}

interface TimedTrack extends Track {
  timing: Timing;
  /** The sum of the decode durations. */
  length: number;
}

export interface MovieParts {
  isQuickTime: boolean;
  movieTimescale: number;
  video: VideoOptions;
  audio: AudioOptions | null;
  tracks: readonly TimedTrack[];
}

export function timed(track: Track): TimedTrack {
  const times = timing(track.pts, track.durations.at(-1) ?? 0);
  const length = times.decodeDurations.reduce((sum, duration) => sum + duration, 0);
  return { ...track, timing: times, length };
}

const MATRIX = [0x1_0000, 0, 0, 0, 0x1_0000, 0, 0, 0, 0x4000_0000];
const UNDETERMINED_LANGUAGE = 0x55c4;
const HANDLERS = {
  video: { type: "vide", name: "VideoHandler" },
  audio: { type: "soun", name: "SoundHandler" },
  text: { type: "text", name: "ChapterHandler" },
} as const;

export function ftyp(isQuickTime: boolean): Bytes {
  return isQuickTime
    ? box("ftyp", new Bytes().ascii("qt  ").u32(0x2005_0300).ascii("qt  "))
    : box("ftyp", new Bytes().ascii("mp42").u32(1).ascii("isommp41mp42"));
}

/** The 64-bit form has 8 bytes more. */
export function mdatHeader(payloadBytes: number): Bytes {
  return payloadBytes + 16 <= 0xffff_ffff
    ? new Bytes().u32(payloadBytes + 8).ascii("mdat")
    : new Bytes()
        .u32(1)
        .ascii("mdat")
        .u64(payloadBytes + 16);
}

/** `base` is where the payload begins in the file. */
export function moov(movie: MovieParts, base: number): Bytes {
  const { tracks, movieTimescale } = movie;
  const parts = tracks.map((track) => trak(track, movie, base));
  const shown = tracks.filter(({ kind }) => kind !== "text");
  const duration = Math.max(...shown.map((track) => editUnits(track, movie)));
  const mvhd = fullBox(
    "mvhd",
    0,
    new Bytes()
      .u32(0, 0, movieTimescale, duration, 0x1_0000)
      .u16(0x100)
      .zeros(10)
      .u32(...MATRIX)
      .zeros(24)
      .u32(tracks.length + 1),
  );
  return box("moov", mvhd, ...parts);
}

function trak(track: TimedTrack, movie: MovieParts, base: number): Bytes {
  const { id, kind } = track;
  const chapters = movie.tracks.find((it) => it.kind === "text");
  const isSound = kind === "audio";
  const duration = editUnits(track, movie);
  const isShown = kind === "video";
  const header = new Bytes()
    .u32(0, 0, id, 0, duration)
    .zeros(8)
    .u16(0, isSound ? 1 : 0, isSound ? 0x100 : 0, 0)
    .u32(...MATRIX)
    .u32(isShown ? movie.video.width * 0x1_0000 : 0, isShown ? movie.video.height * 0x1_0000 : 0);
  const edit = new Bytes().u32(1, duration).i32(editStart(track, movie)).u16(1, 0);
  return box(
    "trak",
    fullBox("tkhd", kind === "text" ? 0 : 3, header),
    box("edts", fullBox("elst", 0, edit)),
    ...(isShown && chapters ? [box("tref", box("chap", new Bytes().u32(chapters.id)))] : []),
    mdia(track, movie, base),
  );
}

function editUnits({ kind, length, timescale }: TimedTrack, movie: MovieParts): number {
  const { priming = 0, presented = Infinity } = movie.audio ?? {};
  const edit = kind === "audio" ? Math.min(Math.max(0, length - priming), presented) : length;
  return Math.round((edit * movie.movieTimescale) / timescale);
}

function editStart({ kind, timing: { shift } }: TimedTrack, { audio }: MovieParts): number {
  if (kind === "text") return 0;
  return kind === "audio" ? (audio?.priming ?? 0) : shift;
}

function mdia(track: TimedTrack, movie: MovieParts, base: number): Bytes {
  const { type, name } = HANDLERS[track.kind];
  const header = new Bytes().u32(0, 0, track.timescale, track.length).u16(UNDETERMINED_LANGUAGE, 0);
  const reference = fullBox(movie.isQuickTime ? "alis" : "url ", 1);
  return box(
    "mdia",
    fullBox("mdhd", 0, header),
    fullBox("hdlr", 0, new Bytes().u32(0).ascii(type).zeros(12).ascii(`${name}\0`)),
    box(
      "minf",
      mediaHeader(track.kind),
      box("dinf", fullBox("dref", 0, new Bytes().u32(1), reference)),
      stbl(track, movie, base),
    ),
  );
}

function mediaHeader(kind: Track["kind"]): Bytes {
  if (kind === "video") return fullBox("vmhd", 1, new Bytes().zeros(8));
  return kind === "audio" ? fullBox("smhd", 0, new Bytes().zeros(4)) : fullBox("nmhd", 0);
}

function stbl(track: TimedTrack, movie: MovieParts, base: number): Bytes {
  const { sizes, keys, chunks } = track;
  const { decodeDurations, offsets, isReordered } = track.timing;
  const hasDependent = track.kind === "video" && keys.length < sizes.length;
  return box(
    "stbl",
    fullBox("stsd", 0, new Bytes().u32(1), sampleEntry(track.kind, movie)),
    runTable("stts", decodeDurations),
    ...(isReordered ? [runTable("ctts", offsets)] : []),
    ...(hasDependent ? [fullBox("stss", 0, new Bytes().u32(keys.length).raw(u32s(keys)))] : []),
    chunkTable(chunks),
    fullBox("stsz", 0, new Bytes().u32(0, sizes.length).raw(u32s(sizes))),
    fullBox(
      "co64",
      0,
      new Bytes().u32(chunks.length),
      chunks.reduce((made, { at }) => made.u64(base + at), new Bytes()),
    ),
  );
}

/** Spreading a long list into an argument list would overflow the stack. */
function u32s(values: readonly number[]): Uint8Array {
  const bytes = new Uint8Array(values.length * 4);
  const view = new DataView(bytes.buffer);
  values.forEach((value, index) => view.setUint32(index * 4, value));
  return bytes;
}

function runTable(type: string, values: readonly number[]): Bytes {
  const found = runs(values);
  return fullBox(type, 0, new Bytes().u32(found.length).raw(u32s(found.flat())));
}

function chunkTable(chunks: Track["chunks"]): Bytes {
  const rows = chunks.flatMap(({ count }, index) =>
    count === chunks[index - 1]?.count ? [] : [[index + 1, count, 1]],
  );
  return fullBox("stsc", 0, new Bytes().u32(rows.length).raw(u32s(rows.flat())));
}

function sampleEntry(kind: Track["kind"], { video, audio }: MovieParts): Bytes {
  if (kind === "text") return chapterEntry();
  return kind === "audio" && audio ? soundEntry(audio) : pictureEntry(video);
}

/** The first 8 bytes of every sample entry. */
const entry = (): Bytes => new Bytes().zeros(6).u16(1);

function pictureEntry({ codec, width, height, config }: VideoOptions): Bytes {
  return box(
    codec,
    entry()
      .zeros(16)
      .u16(width, height)
      .u32(0x48_0000, 0x48_0000, 0)
      .u16(1)
      .zeros(32)
      .u16(0x18)
      .i16(-1),
    box(codec === "avc1" ? "avcC" : "hvcC", config),
    box("colr", new Bytes().ascii("nclx").u16(1, 1, 1).u8(0)), // Rec. 709, limited range
    box("pasp", new Bytes().u32(1, 1)),
  );
}

function soundEntry({ channels, sampleRate, kbps, config }: AudioOptions): Bytes {
  const bitrate = kbps * 1000;
  const decoder = new Bytes()
    .u8(0x40, 0x15)
    .u24(0)
    .u32(bitrate, bitrate)
    .raw(descriptor(5, config));
  const stream = new Bytes()
    .u16(1)
    .u8(0)
    .raw(descriptor(4, decoder.bytes()))
    .raw(descriptor(6, Uint8Array.of(2)));
  return box(
    "mp4a",
    entry()
      .zeros(8)
      .u16(channels, 16, 0, 0)
      .u32(sampleRate * 0x1_0000),
    fullBox("esds", 0, descriptor(3, stream.bytes())),
  );
}

function descriptor(tag: number, body: Uint8Array): Uint8Array {
  const { length } = body;
  const size = [length >>> 21, length >>> 14, length >>> 7].map((bits) => 0x80 | (bits & 0x7f));
  return new Bytes()
    .u8(tag, ...size, length & 0x7f)
    .raw(body)
    .bytes();
}

function chapterEntry(): Bytes {
  return box(
    "tx3g",
    entry().u32(0).u8(1, 0xff).zeros(4).zeros(8).u16(0, 0, 1).u8(0, 12).u32(0xffff_ffff),
    box("ftab", new Bytes().u16(1, 1).u8(4).ascii("Sans")),
  );
}
