/**
 * NAME     subtitle-file: reads the user's own SRT or WebVTT file into cues
 * PURPOSE  A bad cue is skipped and counted. It never costs the others.
 * SCOPE    readSubtitles for a picked file, parseSubtitles for its text
 */
import { readFile, stat } from "node:fs/promises";
import { isAbsolute } from "node:path";
import { decodeText, decodeUtf16 } from "#main/knowledge/folder-read/text-checks.ts";
import { decodeOldText } from "#main/knowledge/ingest/old-encodings.ts";
import { fromWindows1252 } from "#main/knowledge/ingest/plain-text.ts";
import { characterCount } from "./plain-text.ts";

const MAX_BYTES = 2 * 1024 * 1024;
export const MAX_CUES = 3000;
/** Characters in a cue. */
export const MAX_TEXT = 200;

export interface SubtitleCue {
  /** Seconds of the recording. */
  start: number;
  end: number;
  /** One or two. */
  lines: string[];
}

export interface Subtitles {
  cues: SubtitleCue[];
  skipped: number;
}

/** `why` follows the file's name. */
export type SubtitlesRead = ({ ok: true } & Subtitles) | { ok: false; why: string };

const TIME = String.raw`(?:(\d{1,2}):)?(\d{1,2}):(\d{2})[,.](\d{1,3})`;
const TIMING = new RegExp(String.raw`^\s*${TIME}\s*-->\s*${TIME}(?!\d)`);
/** The blocks of a WebVTT file that hold no cue. */
const NO_CUE = /^(?:WEBVTT|NOTE|STYLE)\b/;

export async function readSubtitles(file: unknown): Promise<SubtitlesRead> {
  if (typeof file !== "string" || !isAbsolute(file) || !/\.(?:srt|vtt)$/i.test(file)) {
    return { ok: false, why: "is not an SRT or WebVTT file" };
  }
  try {
    const facts = await stat(file);
    if (!facts.isFile() || facts.size > MAX_BYTES) {
      return { ok: false, why: "is larger than a subtitle file can be" };
    }
    const read = parseSubtitles(await textOf(await readFile(file)));
    return read.cues.length > 0
      ? { ok: true, ...read }
      : { ok: false, why: "has no captions with times" };
  } catch {
    return { ok: false, why: "could not be read" };
  }
}

/** Subtitle programs on Windows long wrote other encodings than UTF-8. */
async function textOf(bytes: Buffer): Promise<string> {
  const isUnmarked = bytes[0] === 0 || bytes[1] === 0; // UTF-16 without its first two bytes
  const mark = isUnmarked ? Buffer.from(bytes[0] === 0 ? [0xfe, 0xff] : [0xff, 0xfe]) : null;
  const wide = decodeUtf16(mark ? Buffer.concat([mark, bytes]) : bytes);
  return wide ?? (await decodeOldText(bytes)) ?? decodeText(bytes) ?? fromWindows1252(bytes);
}

export function parseSubtitles(text: string): Subtitles {
  const cues: SubtitleCue[] = [];
  let skipped = 0;
  const blocks = text
    .replace(/^\uFEFF/, "")
    .replace(/\r\n?/g, "\n")
    .split(/\n\s*\n/);
  for (const block of blocks) {
    const cue = cueOf(block.split("\n"));
    if (cue && cues.length < MAX_CUES) cues.push(cue);
    else if (cue || (block.trim() && !NO_CUE.test(block.trim()))) skipped++;
  }
  return { cues: cues.toSorted((a, b) => a.start - b.start), skipped };
}

function cueOf(rows: readonly string[]): SubtitleCue | null {
  const at = rows.findIndex((row) => TIMING.test(row));
  const times = TIMING.exec(rows[at] ?? "")?.slice(1);
  if (!times) return null;
  const [start, end] = [secondsOf(times.slice(0, 4)), secondsOf(times.slice(4))];
  const lines = rows
    .slice(at + 1)
    .map(plainLine)
    .filter(Boolean);
  const [first = "", ...rest] = lines;
  if (end <= start || !first || characterCount(lines.join(" ")) > MAX_TEXT) return null;
  return { start, end, lines: rest.length > 0 ? [first, rest.join(" ")] : [first] };
}

function secondsOf([hours = "0", minutes = "0", seconds = "0", fraction = "0"]: string[]): number {
  const ms = Number(fraction.padEnd(3, "0"));
  return (Number(hours) * 60 + Number(minutes)) * 60 + Number(seconds) + ms / 1000;
}

/** Drops tags, override blocks and control characters. */
function plainLine(row: string): string {
  return row
    .replace(/<[^>]*>/g, "")
    .replace(/\{\\[^}]*\}/g, "")
    .replace(/\p{Cc}+/gu, " ")
    .replace(/\s+/g, " ")
    .trim();
}
