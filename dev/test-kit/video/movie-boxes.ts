/**
 * NAME     movie-boxes: writes small movie files box by box
 * PURPOSE  ffmpeg writes neither a camera's metadata tracks nor a damaged file.
 */
export interface BoxTrack {
  handler: string;
  timescale?: number;
  /** Runs of samples of one duration. */
  stts?: [count: number, delta: number][];
  /** a, b, c and d of the display matrix. */
  matrix?: [a: number, b: number, c: number, d: number];
  /** A sample entry, from its size on. */
  entry?: Buffer;
  /** Each becomes a chunk of its own. */
  samples?: Buffer[];
  /** Added to the media. */
  extra?: Buffer;
}

export function box(type: string, ...body: (Buffer | string)[]): Buffer {
  const content = Buffer.concat(body.map((part) => Buffer.from(part)));
  return Buffer.concat([u32(8 + content.length), Buffer.from(type, "latin1"), content]);
}

export function u32(...values: number[]): Buffer {
  const bytes = Buffer.alloc(values.length * 4);
  for (const [i, value] of values.entries()) bytes.writeUInt32BE(value, i * 4);
  return bytes;
}

/** The samples stand before the index, as in a camera's files. */
export function movieFile({
  tracks = [],
  udta = [],
  meta = [],
}: {
  tracks?: BoxTrack[];
  udta?: Buffer[];
  meta?: Buffer[];
}): Buffer {
  const ftyp = box("ftyp", "qt  ", u32(0));
  const samples = tracks.flatMap((track) => track.samples ?? []);
  const media = box("mdat", ...samples);
  let at = ftyp.length + 8;
  const traks = tracks.map((track) => {
    const offsets = (track.samples ?? []).map((sample) => (at += sample.length) - sample.length);
    return trackBox(track, offsets);
  });
  const header = box("mvhd", u32(0, 0, 0, 1000, 12_000), Buffer.alloc(80));
  return Buffer.concat([
    ftyp,
    media,
    box("moov", header, ...traks, box("udta", ...udta, u32(0)), ...meta),
  ]);
}

function trackBox(track: BoxTrack, offsets: number[]): Buffer {
  const { handler, timescale = 1000, stts = [], matrix, entry, samples = [], extra } = track;
  const table = box(
    "stbl",
    box("stsd", u32(0, entry ? 1 : 0), entry ?? ""),
    box("stts", u32(0, stts.length, ...stts.flat())),
    box("stsc", u32(0, 1, 1, 1, 1)),
    box("stsz", u32(0, 0, samples.length, ...samples.map(({ length }) => length))),
    box("stco", u32(0, offsets.length, ...offsets)),
  );
  const media = [
    box("mdhd", u32(0, 0, 0, timescale, 0, 0)),
    box("hdlr", u32(0, 0), handler, u32(0, 0, 0)),
    box("minf", table),
  ];
  const [a, b, c, d] = (matrix ?? [1, 0, 0, 1]).map((value) => (value * 0x1_0000) >>> 0);
  const shown = u32(a ?? 0, b ?? 0, 0, c ?? 0, d ?? 0, 0, 0, 0, 0x4000_0000);
  const header = box("tkhd", Buffer.alloc(40), shown, u32(0, 0));
  return box("trak", header, box("mdia", ...media, extra ?? ""));
}

interface Part {
  type: string;
  body: Buffer;
}

function partsOf(bytes: Buffer): Part[] {
  const parts: Part[] = [];
  for (let at = 0; at + 8 <= bytes.length; at += bytes.readUInt32BE(at)) {
    const end = at + bytes.readUInt32BE(at);
    parts.push({
      type: bytes.toString("latin1", at + 4, at + 8),
      body: bytes.subarray(at + 8, end),
    });
  }
  return parts;
}

/** Seconds of the recording. Null stands for an empty edit. */
export type Edit = [from: number | null, seconds: number];

/**
 * Returns the movie with other edit lists, by the tracks' handlers, as a player saves its cuts. The
 * index must stand at the file's end, where ffmpeg writes it by default.
 */
export function withEdits(movie: Buffer, edits: Record<string, Edit[]>): Buffer {
  const indexAt = movie.lastIndexOf("moov") - 4;
  const [moov] = partsOf(movie.subarray(indexAt));
  const children = partsOf(moov!.body);
  const scale = children.find(({ type }) => type === "mvhd")!.body.readUInt32BE(12);
  const traks = children.map(({ type, body }) => {
    if (type !== "trak") return box(type, body);
    const inside = partsOf(body).filter((part) => part.type !== "edts");
    const [whole] = partsOf(partsOf(body).find((part) => part.type === "edts")!.body);
    const media = partsOf(inside.find((part) => part.type === "mdia")!.body);
    const handler = media.find((part) => part.type === "hdlr")!.body.toString("latin1", 8, 12);
    const mediaScale = media.find((part) => part.type === "mdhd")!.body.readUInt32BE(12);
    const rows = (edits[handler] ?? []).map(([from, seconds]) => [
      Math.round(seconds * scale),
      from === null ? 0xffff_ffff : whole!.body.readUInt32BE(12) + Math.round(from * mediaScale),
      0x1_0000,
    ]);
    const list = box("edts", box("elst", u32(0, rows.length, ...rows.flat())));
    return box("trak", ...inside.map((part) => box(part.type, part.body)), list);
  });
  return Buffer.concat([movie.subarray(0, indexAt), box("moov", ...traks)]);
}
