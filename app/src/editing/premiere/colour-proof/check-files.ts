/**
 * NAME     check-files: the short sequence and the LUTs that Premiere Pro's colour check works with
 * SCOPE    checkXml; pathForms, the ways in which Premiere Pro may write a LUT's path. Pure.
 */
import { basename, isAbsolute } from "node:path";
import { pathToFileURL } from "node:url";
import { escapeAttribute as xml, fileUrl } from "#main/editing/fcp/proof/check-projects.ts";
import { isNumber, isRecord } from "#main/shared/values.ts";

export const SEQUENCE = "Ottervale colour check";
export const SEQUENCE_2 = "Ottervale colour check 2";
export const CUBE = "Ottervale check.cube";
export const CUBE_2 = "Ottervale check 2.cube";
export const FOLDER = "Premiere colour check";
const CHECK_SECONDS = 2;
const TIMEBASES: ReadonlySet<number> = new Set([24, 25, 30, 50, 60]);

export interface CheckClip {
  file: string;
  width: number;
  height: number;
  fps: unknown;
  duration_s: number;
}
export type CheckSequence =
  | { ok: true; xml: string; sequence: string }
  | { ok: false; why: "no-clip-facts" | "rate" };

/** A decimal rate is kept in thousandths. */
function rateOf(fps: unknown): { num: number; den: number } | null {
  // "30000/1001" gives both parts, and 25 or "25" gets 1 as its denominator. A decimal such as
  // 23.976 doesn't match and falls through to the last line, where it becomes 23976/1000.
  const [, num, den = "1"] =
    /^(\d{1,6})(?:\/(\d{1,6}))?$/.exec(
      typeof fps === "string" || Number.isInteger(fps) ? String(fps) : "",
    ) ?? [];
  const record = isRecord(fps) ? fps : num ? { num: Number(num), den: Number(den) } : null;
  if (record) {
    const { num: top, den: bottom } = record;
    // Turns away "25/0" here, before anything divides by the denominator.
    return isNumber(top) && isNumber(bottom) && top > 0 && bottom > 0
      ? { num: top, den: bottom }
      : null;
  }
  return isNumber(fps) && fps > 0 ? { num: Math.round(fps * 1000), den: 1000 } : null;
}

/** `filter` goes into the clip as it is. */
export function checkXml(
  clip: CheckClip,
  { sequence = SEQUENCE, filter = "" }: { sequence?: string; filter?: string } = {},
): CheckSequence {
  const { file, width, height, duration_s } = clip;
  const rate = rateOf(clip.fps);
  // The clip must be longer than the two seconds cut from it, so one of exactly 2 seconds is
  // refused.
  const isWhole = isAbsolute(file) && width > 0 && height > 0 && duration_s > CHECK_SECONDS;
  if (!rate || !isWhole) return { ok: false, why: "no-clip-facts" };
  // 30000/1001 is about 29.97 and rounds to 30; the ntsc flag below carries the difference. 48 is
  // whole but not in the set, so it ends as "rate".
  const timebase = Math.round(rate.num / rate.den);
  if (!TIMEBASES.has(timebase)) return { ok: false, why: "rate" };
  const frames = timebase * CHECK_SECONDS;
  // Rounded down, so the stated length doesn't run past the media: 10 seconds at 30000/1001 are
  // 299.7 frames, written as 299.
  const length = Math.floor((duration_s * rate.num) / rate.den);
  const rates = `<rate><timebase>${timebase}</timebase><ntsc>${rate.den === 1001 ? "TRUE" : "FALSE"}</ntsc></rate>`;
  const size = `<width>${Math.round(width)}</width><height>${Math.round(height)}</height>`;
  const name = xml(basename(file));
  // Escaped last, after the host is put in, because the URL is placed in the XML as text.
  const url = xml(fileUrl(file).replace("file://", "file://localhost"));
  const media =
    `<file id="file-1"><name>${name}</name><pathurl>${url}</pathurl>${rates}<duration>${length}</duration>` +
    `<media><video><samplecharacteristics>${rates}${size}</samplecharacteristics></video></media></file>`;
  // The clip plays from its first frame for the whole sequence: at timebase 30, in is 0 and out is
  // 60, while duration keeps the full length of the media.
  const item =
    `<clipitem id="clipitem-1"><name>${name}</name><duration>${length}</duration>${rates}` +
    `<start>0</start><end>${frames}</end><in>0</in><out>${frames}</out>${media}${filter}</clipitem>`;
  const format =
    `<format><samplecharacteristics>${rates}${size}` +
    "<pixelaspectratio>square</pixelaspectratio></samplecharacteristics></format>";
  const body =
    `<xmeml version="5"><sequence id="sequence-1"><name>${xml(sequence)}</name><duration>${frames}</duration>${rates}` +
    `<media><video>${format}<track>${item}</track></video></media></sequence></xmeml>`;
  const head = '<?xml version="1.0" encoding="UTF-8"?>\n<!DOCTYPE xmeml>\n';
  return { ok: true, sequence, xml: `${head}${body}\n` };
}

/**
 * Node leaves characters such as "$" and "&" as they are in a path's URL, so this can differ from
 * fileUrl for the same file.
 */
const standardUrl = (path: string): string => pathToFileURL(path).href;

/** By kind, in the order in which they are looked for. */
const PATH_FORMS = {
  path: (path: string) => path,
  url: fileUrl,
  "url-localhost": (path: string) => fileUrl(path).replace("file://", "file://localhost"),
  "url-std": standardUrl,
  "url-std-localhost": (path: string) => standardUrl(path).replace("file://", "file://localhost"),
} as const;
/**
 * The forms are escaped because harvest searches the export as raw text, where "&" stands as
 * "&amp;". A kind that isn't listed gives undefined, which fill and roundTrip handle.
 */
export const pathForms: ReadonlyMap<unknown, (path: string) => string> = new Map(
  Object.entries(PATH_FORMS).map(([kind, form]) => [kind, (path: string) => xml(form(path))]),
);
