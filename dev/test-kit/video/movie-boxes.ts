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
