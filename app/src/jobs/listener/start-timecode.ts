/**
 * NAME     start-timecode: reads the timecode at which a recording starts
 * PURPOSE  Editors place a clip by it. A project that assumes 0 puts every cut in the wrong place.
 * SCOPE    readStartTimecode. Reads the movie's index and one sample, and never throws.
 */
import { closeSync, fstatSync, openSync, readSync } from "node:fs";
import { Body, boxes } from "#page/lib/render-engine/mp4-read/boxes.ts";

export interface StartTimecode {
  tc_start_s: number;
  /** Counted from 0. */
  frames: number;
  /**
   * In lowest terms, such as 30000/1001 or 24/1.
   */
  rate: { num: number; den: number };
  drop: boolean;
  from: "timecode track";
}

const MAX_BOXES = 4096;
/**
 * The index is read into memory whole, so a larger one gives null instead.
 */
const MAX_INDEX = 64 * 1024 * 1024;
const DROP_FRAME = 0x1;
const COUNTER = 0x8;
const DAY_S = 24 * 60 * 60;

/** Returns at most `length` bytes. */
type ReadAt = (at: number, length: number) => Buffer;

export function readStartTimecode(file: string): StartTimecode | null {
  // Declared outside the try so that the finally block can close the file on every way out.
  let fd: number | null = null;
  try {
    fd = openSync(file, "r");
    const opened = fd;
    const { size } = fstatSync(opened);
    const read: ReadAt = (at, length) => {
      // The length is cut to what the file still holds, and the result to what was really read.
      // Callers must therefore check the length they get.
      const bytes = Buffer.alloc(Math.max(0, Math.min(length, size - at)));
      return bytes.subarray(0, readSync(opened, bytes, 0, bytes.length, at));
    };
    // Only box headers are read on the way to the index, so the sound and picture data are skipped
    // over.
    const moov = boxesIn(read, 0, size).find(({ type }) => type === "moov");
    if (!moov || moov.end - moov.body > MAX_INDEX) return null;
    return timecodeIn(read(moov.body, moov.end - moov.body), read);
  } catch {
    return null; // also for a file that is no movie
  } finally {
    if (fd !== null) closeSync(fd);
  }
}

interface FileBox {
  type: string;
  /** Where its contents begin. */
  body: number;
  end: number;
}

/**
 * Walks sibling boxes by their sizes. A damaged box ends the walk, and the boxes found before it
 * are still returned.
 */
export function boxesIn(read: ReadAt, start: number, end: number): FileBox[] {
  const found: FileBox[] = [];
  for (let at = start; at + 8 <= end && found.length < MAX_BOXES;) {
    // 16 bytes cover the plain 8-byte header and the 64-bit size that follows it when the short
    // size is 1. A short size of 0 means that the box runs to the end.
    const head = read(at, 16);
    if (head.length < 8) break;
    let size = head.readUInt32BE(0);
    let header = 8;
    if (size === 1) {
      if (head.length < 16) break;
      size = Number(head.readBigUInt64BE(8));
      header = 16;
    } else if (size === 0) size = end - at;
    if (size < header || at + size > end) break;
    found.push({ type: head.toString("latin1", 4, 8), body: at + header, end: at + size });
    at += size;
  }
  return found;
}

function timecodeIn(index: Uint8Array, read: ReadAt): StartTimecode | null {
  for (const { type, start, end } of boxes(index)) {
    const found = type === "trak" ? trackTimecode(new Body(index, { start, end }), read) : null;
    // The first track with a readable timecode decides. If its label is out of range the answer is
    // null, and later tracks aren't tried.
    if (found) return isInDay(found) ? found : null;
  }
  return null;
}

function trackTimecode(trak: Body, read: ReadAt): StartTimecode | null {
  const mdia = trak.child("mdia");
  const handler = mdia?.child("hdlr")?.slice(8, 12);
  const stbl = mdia?.child("minf")?.child("stbl");
  const entry = stbl?.child("stsd");
  // The fields read below end at byte 40 of the sample description's contents, where the format
  // stands at 12, the flags at 28, the timescale at 32 and the frame duration at 36.
  if (!handler || textOf(handler) !== "tmcd" || !stbl || !entry || entry.length < 41) return null;

  const format = textOf(entry.slice(12, 16));
  const [flags, timescale, duration] = [28, 32, 36].map((at) => entry.i32(at));
  // A track whose counter flag is set holds a plain count, not a time of day, so it is passed
  // over.
  const isTimecode = (format === "tmcd" || format === "tc64") && ((flags ?? 0) & COUNTER) === 0;
  if (!isTimecode || !timescale || !duration || timescale < 0 || duration < 0) return null;

  const at = firstSample(stbl);
  const size = format === "tc64" ? 8 : 4;
  // The chunk offset counts from the start of the file, so the sample is read from the file and
  // not from the index.
  const sample = at === null ? null : read(at, size);
  if (!sample || sample.length < size) return null;
  const frames = size === 8 ? Number(sample.readBigUInt64BE()) : sample.readUInt32BE();
  const divisor = commonDivisor(timescale, duration);
  const rate = { num: timescale / divisor, den: duration / divisor };
  // Real seconds, not the label's digits. At 30000/1001, frame 107892 is 107892 * 1001 / 30000 =
  // 3599.9964 seconds.
  const seconds = Math.round((frames * rate.den * 1e9) / rate.num) / 1e9;
  const drop = ((flags ?? 0) & DROP_FRAME) !== 0;
  return { tc_start_s: seconds, frames, rate, drop, from: "timecode track" };
}

const textOf = (bytes: Uint8Array): string => Buffer.from(bytes).toString("latin1");

function firstSample(stbl: Body): number | null {
  const short = stbl.child("stco");
  // The entry count stands at 4 and the first offset at 8. An empty or absent 32-bit table leads
  // on to the 64-bit one.
  if (short && short.length >= 12 && short.u32(4) > 0) return short.u32(8);
  const long = stbl.child("co64");
  return long && long.length >= 16 && long.u32(4) > 0 ? long.u64(8) : null;
}

/** A label past the last of the day is not a start timecode. */
function isInDay({ frames, rate, drop }: StartTimecode): boolean {
  // Labels count whole frames, so 30000/1001 has 30 labels a second.
  const whole = Math.round(rate.num / rate.den);
  // Drop-frame counting skips two labels at 30 frames in nine minutes of ten.
  const skipped = drop ? Math.round(whole / 15) * (DAY_S / 60) * 0.9 : 0;
  // At 30 frames with dropping, 2 * 1440 * 0.9 = 2592 labels are skipped, so frames must be below
  // 2592000 - 2592 = 2589408. The integer check refuses 64-bit values that a number can't hold
  // exactly.
  return Number.isSafeInteger(frames) && frames < whole * DAY_S - skipped;
}

function commonDivisor(a: number, b: number): number {
  return b === 0 ? a : commonDivisor(b, a % b);
}
