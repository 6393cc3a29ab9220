/**
 * NAME     camera-xml: reads the clip metadata that some mirrorless cameras write as XML
 * PURPOSE  The log curve, the exact frame rate, the creation date with its zone and the timecode stand only there.
 * SCOPE    Text in, a record out. Never throws: a value that does not read is null, the others stand.
 * NOTES    The format is flat, so elements are found by name and no tree is built. Only the start of the text
 *          is read, and every scan is linear in its length.
 */
import { rational } from "#main/editing/fcp/media-time.ts";
import { isCount } from "#main/shared/values.ts";

import { decodeReferences } from "#main/shared/xml-references.ts";
import { millisecondsOf, utcTime } from "./utc-time.ts";

/** Frames a second, as an exact fraction. */
export interface FrameRate {
  num: number;
  den: number;
}

export interface WrittenRate extends FrameRate {
  /** The text named fields a second; the rate counts frames. */
  interlaced: boolean;
}

export interface Timecode {
  /** "HH:MM:SS:FF", with ";" before the frames for drop-frame. */
  tc: string;
  h: number;
  m: number;
  s: number;
  f: number;
  drop: boolean;
}

/** The timecode of the first frame, with the rate that it runs at. */
export interface StartTimecode extends Timecode, FrameRate {
  half_step: boolean;
}

/** A moment as written. `utc` and `offset` are null when the text names no zone. */
export interface WrittenDate {
  utc: string | null;
  local: string;
  offset: string | null;
}

export interface CameraDevice {
  make: string | null;
  model: string | null;
  serial: string | null;
}

/** Texts are as the camera wrote them. A field that the file does not give is null. */
export interface ClipXml {
  camera: CameraDevice | null;
  gamma: string | null;
  primaries: string | null;
  coding: string | null;
  capture_fps: WrittenRate | null;
  format_fps: WrittenRate | null;
  codec: string | null;
  created: WrittenDate | null;
  ltc: StartTimecode | null;
  duration_frames: number | null;
  width: number | null;
  height: number | null;
}

type Attributes = ReadonlyMap<string, string>;

export const MAX_CHARS = 256 * 1024;
const MAX_ELEMENTS = 512;

const MAX_RATE = 1000;
/** Rates that exist as N × 1000 / 1001. Cameras write them rounded to two decimals. */
const NTSC_BASES = [24, 30, 48, 60, 120, 240];
const NTSC_TOLERANCE = 0.01;

const SERIAL_NOT_SET = new Set(["", "4294967295", "0", "ffffffff", "FFFFFFFF"]);

/** Returns null for a text that is not clip metadata. */
export function parseClipXml(text: string): ClipXml | null {
  const head = text.slice(0, MAX_CHARS);
  if (!firstElement(head, "NonRealTimeMeta")) return null;

  const device = firstElement(head, "Device");
  const frame = firstElement(head, "VideoFrame");
  const layout = firstElement(head, "VideoLayout");
  const items = itemValues(head);
  const formatRate = rateOfText(textOf(frame, "formatFps") ?? "");

  return {
    camera: device && {
      make: textOf(device, "manufacturer"),
      model: textOf(device, "modelName"),
      serial: serialOf(device),
    },
    gamma: textOf(items, "CaptureGammaEquation"),
    primaries: textOf(items, "CaptureColorPrimaries"),
    coding: textOf(items, "CodingEquations"),
    capture_fps: rateOfText(textOf(frame, "captureFps") ?? ""),
    format_fps: formatRate,
    codec: textOf(frame, "videoCodec"),
    created: isoWithOffset(textOf(firstElement(head, "CreationDate"), "value") ?? ""),
    ltc: startTimecode(head, formatRate),
    duration_frames: digitsOf(firstElement(head, "Duration"), "value"),
    width: digitsOf(layout, "pixel"),
    height: digitsOf(layout, "numOfVerticalLine"),
  };
}

/** Reads a rate such as "25p", "59.94i" or "12.5". */
export function rateOfText(text: string): WrittenRate | null {
  const [, digits, scan = ""] = /^(\d+(?:\.\d+)?)\s*([pi])?$/i.exec(text.trim()) ?? [];
  if (!digits) return null;
  const interlaced = scan.toLowerCase() === "i";
  const rate = exactRate(interlaced ? Number(digits) / 2 : Number(digits));
  return rate && { ...rate, interlaced };
}

function exactRate(value: number): FrameRate | null {
  if (value > MAX_RATE) return null;
  if (!Number.isInteger(value)) {
    const base = NTSC_BASES.find((n) => Math.abs(value - (n * 1000) / 1001) <= NTSC_TOLERANCE);
    if (base) return { num: base * 1000, den: 1001 };
  }
  const thousandths = Math.round(value * 1000);
  return thousandths === 0 ? null : rational({ num: thousandths, den: 1000 });
}

/** Reads four bytes of binary-coded decimals, frames first, written as eight hexadecimal digits. */
export function parseLtcValue(value: string): Timecode | null {
  if (!/^[0-9a-f]{8}$/i.test(value)) return null;
  const bytes = Buffer.from(value, "hex");
  const f = binaryCodedDecimal(bytes.readUInt8(0) & 0x3f);
  const s = binaryCodedDecimal(bytes.readUInt8(1) & 0x7f);
  const m = binaryCodedDecimal(bytes.readUInt8(2) & 0x7f);
  const h = binaryCodedDecimal(bytes.readUInt8(3) & 0x3f);
  if (f === null || s === null || m === null || h === null) return null;
  if (s > 59 || m > 59 || h > 23) return null;

  const drop = (bytes.readUInt8(0) & 0x40) !== 0;
  const tc = `${[h, m, s].map(twoDigits).join(":")}${drop ? ";" : ":"}${twoDigits(f)}`;
  return { tc, h, m, s, f, drop };
}

function binaryCodedDecimal(byte: number): number | null {
  const [tens, ones] = [byte >> 4, byte & 0x0f];
  return tens > 9 || ones > 9 ? null : tens * 10 + ones;
}

/**
 * The rate that timecode labels run at. The camera writes the label rate (30), but with a picture at 29.97 or
 * with drop-frame labels, they run slower than the clock by 1000/1001.
 */
export function ltcRate(
  label: FrameRate | null,
  picture: FrameRate | null,
  drop: boolean,
): FrameRate | null {
  if (!label) return null;
  if (label.den !== 1) return { num: label.num, den: label.den };
  const pictureBase = picture?.den === 1001 ? Math.round(picture.num / 1000) : null;
  const slow = pictureBase === label.num || pictureBase === label.num * 2;
  const dropped = drop && (label.num === 30 || label.num === 60);
  return slow || dropped ? { num: label.num * 1000, den: 1001 } : { num: label.num, den: 1 };
}

function startTimecode(text: string, picture: FrameRate | null): StartTimecode | null {
  const table = firstElement(text, "LtcChangeTable");
  const start = parseLtcValue(textOf(firstElement(text, "LtcChange"), "value") ?? "");
  if (!start) return null;
  const rate = ltcRate(rateOfText(textOf(table, "tcFps") ?? ""), picture, start.drop);
  return rate && { ...start, ...rate, half_step: textOf(table, "halfStep") === "true" };
}

const DATE =
  /^(\d{4})-(\d\d)-(\d\d)[T ](\d\d):(\d\d):(\d\d)(?:\.(\d+))?\s*(?:Z|([+-]\d\d):?(\d\d))?$/;

/** Reads an ISO 8601 date and time. Milliseconds are cut, never rounded. */
export function isoWithOffset(text: string): WrittenDate | null {
  const written = text.trim();
  const match = DATE.exec(written);
  if (!match) return null;
  const [year, month, day, hour, minute, second] = match.slice(1, 7).map(Number) as SixNumbers;
  const [fraction = "", offsetHours, offsetMinutes] = match.slice(7);
  const millisecond = millisecondsOf(fraction);
  const time = utcTime({ year, month, day, hour, minute, second, millisecond });
  if (time === null) return null;

  const millisecondText = fraction && `.${String(millisecond).padStart(3, "0")}`;
  const local = `${written.slice(0, 10)}T${written.slice(11, 19)}${millisecondText}`;
  if (written.endsWith("Z")) return { utc: new Date(time).toISOString(), local, offset: "+00:00" };
  if (!offsetHours || !offsetMinutes) return { utc: null, local, offset: null };

  const [hours, minutes] = [Math.abs(Number(offsetHours)), Number(offsetMinutes)];
  if (hours > 14 || minutes > 59) return null;
  const sign = offsetHours.startsWith("-") ? -1 : 1;
  const utc = new Date(time - sign * (hours * 60 + minutes) * 60_000).toISOString();
  return { utc, local, offset: `${offsetHours}:${offsetMinutes}` };
}

type SixNumbers = [number, number, number, number, number, number];

/** The names that the XML file beside a recording may have, in the order to try. */
export function sidecarNames(base: string): string[] {
  const dot = base.lastIndexOf(".");
  const stem = dot === -1 ? base : base.slice(0, dot);
  return stem ? [`${stem}M01.XML`, `${stem}M01.xml`] : [];
}

function itemValues(text: string): Attributes {
  const values = new Map<string, string>();
  for (const item of elements(text, "Item")) {
    const [name, value] = [item.get("name"), item.get("value")];
    if (name !== undefined && value !== undefined && !values.has(name)) values.set(name, value);
  }
  return values;
}

function firstElement(text: string, tag: string): Attributes | null {
  const [first = null] = elements(text, tag, 1);
  return first;
}

/** The attributes of each element of that local name, with or without a namespace prefix. */
function elements(text: string, tag: string, limit = MAX_ELEMENTS): Attributes[] {
  const found: Attributes[] = [];
  const start = new RegExp(`<(?:[A-Za-z_][\\w.-]*:)?${tag}(?!\\w)`, "g");
  while (found.length < limit && start.test(text)) {
    const end = text.indexOf(">", start.lastIndex);
    if (end === -1) break;
    found.push(attributesOf(text.slice(start.lastIndex, end)));
    start.lastIndex = end + 1;
  }
  return found;
}

/** The value is optional, so that a name without one is consumed whole and the scan stays linear. */
const ATTRIBUTE = /([A-Za-z_][\w.:-]*)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'))?/g;

function attributesOf(tag: string): Attributes {
  const attributes = new Map<string, string>();
  for (const [, name = "", double, single] of tag.matchAll(ATTRIBUTE)) {
    const value = double ?? single;
    if (value !== undefined) attributes.set(name, decodeReferences(value, ""));
  }
  return attributes;
}

function textOf(attributes: Attributes | null, name: string): string | null {
  return attributes?.get(name) || null;
}

function digitsOf(attributes: Attributes | null, name: string): number | null {
  const text = textOf(attributes, name);
  const value = text && /^\d+$/.test(text) ? Number(text) : null;
  return isCount(value) ? value : null;
}

function serialOf(device: Attributes): string | null {
  const serial = (textOf(device, "serialNo") ?? "").trim();
  return SERIAL_NOT_SET.has(serial) ? null : serial;
}

function twoDigits(value: number): string {
  return String(value).padStart(2, "0");
}
