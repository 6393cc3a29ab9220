/**
 * NAME     clock-and-place: reads the clocks and places that cameras write as text
 * SCOPE    filenameClock, iso6709 and ltcFrames. None throws.
 */
import { basename } from "node:path";
import type { FrameRate, Timecode } from "../camera-xml.ts";
import { stemOf } from "./take.ts";

export interface Place {
  /** Degrees, north and east positive. */
  lat: number;
  lon: number;
  alt: number | null;
}

const NAME_CLOCK =
  /(?:^|[_-])((?:19|20)\d\d)(\d\d)(\d\d)[_-]?(\d\d)(\d\d)(\d\d)(\d{3})?(?=$|[_.-])/;

/** Reads the local time in a name such as "DJI_20260913081422_0001_D.MP4". */
export function filenameClock(file: string): string | null {
  const match = NAME_CLOCK.exec(stemOf(basename(file)));
  if (!match) return null;
  const [year, month = "", day = "", hour = "", minute = "", second = "", ms] = match.slice(1);
  const isMonthAndDay = isWithin(month, 1, 12) && isWithin(day, 1, 31);
  if (!isMonthAndDay || !isWithin(hour, 0, 23) || !isWithin(minute, 0, 59)) return null;
  if (!isWithin(second, 0, 59)) return null;
  return `${year}-${month}-${day}T${hour}:${minute}:${second}${ms ? `.${ms}` : ""}`;
}

function isWithin(digits: string, low: number, high: number): boolean {
  return Number(digits) >= low && Number(digits) <= high;
}

const ISO_6709 = new RegExp(
  String.raw`^([+-])(\d\d)(?:(\d\d)(\d\d)?)?(\.\d+)?` +
    String.raw`([+-])(\d{3})(?:(\d\d)(\d\d)?)?(\.\d+)?` +
    String.raw`([+-]\d+(?:\.\d+)?)?(?:CRS[\w:]+)?/?$`,
);

/** Reads a position such as "+38.7071-009.1355+012.000/". */
export function iso6709(text: string): Place | null {
  const match = ISO_6709.exec(text.trim());
  if (!match) return null;
  const lat = degrees(match.slice(1, 6));
  const lon = degrees(match.slice(6, 11));
  if (Math.abs(lat) > 90 || Math.abs(lon) > 180) return null;
  const [, , , , , , , , , , , alt] = match;
  return { lat, lon, alt: alt === undefined ? null : Number(alt) };
}

/** The fraction belongs to the last unit written. */
function degrees([sign, whole, minutes, seconds, fraction = ""]: (string | undefined)[]): number {
  const [d, m, s] = [whole, minutes, seconds].map((unit, i, units) => {
    const isLast = unit !== undefined && units[i + 1] === undefined;
    return Number((unit ?? "0") + (isLast ? fraction : ""));
  });
  const value = (d ?? 0) + (m ?? 0) / 60 + (s ?? 0) / 3600;
  return Math.round((sign === "-" ? -value : value) * 1e7) / 1e7;
}

type Labels = Pick<Timecode, "h" | "m" | "s" | "f" | "drop"> & FrameRate;

/** Counts the frames up to a timecode. Drop-frame skips labels, no frames, in nine minutes of ten. */
export function ltcFrames({ h, m, s, f, drop, num, den }: Labels): number {
  const nominal = Math.round(num / den);
  const minutes = h * 60 + m;
  const labels = (minutes * 60 + s) * nominal + f;
  const skipped = nominal === 60 ? 4 : 2;
  return drop ? labels - skipped * (minutes - Math.floor(minutes / 10)) : labels;
}
