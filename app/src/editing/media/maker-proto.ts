/**
 * NAME     maker-proto: reads the protocol-buffer metadata that a camera maker writes for each frame
 * PURPOSE  The camera's model and serial stand only in the first sample of that metadata track.
 * SCOPE    A small reader of the wire format, and readMakerMeta on top of it. Only decodeMessage throws.
 * NOTES    There is no schema: a value counts only at its known path, in a sample that names its protocol.
 */
import type { Sourced } from "./sourced.ts";

/** A varint is a bigint only where a number would lose digits. */
export type ProtoValue =
  | { wire: 0; value: number | bigint }
  | { wire: 1 | 2 | 5; value: Uint8Array };

export type ProtoField = ProtoValue & { field: number };

/** Field numbers, outermost first. */
export type FieldPath = readonly number[];

/** Where a protocol keeps its values for each frame. */
export interface FrameLayout {
  accel?: readonly FieldPath[];
  gps?: { lat: FieldPath; lon: FieldPath };
}

export interface MakerMeta {
  protocol: string;
  model: Sourced<string> | null;
  serial: Sourced<string> | null;
  /** Whether the sample holds accelerometer values. Null when the protocol's layout is not known. */
  accel: boolean | null;
  gps: { lat: number; lon: number; from: string } | null;
}

export class ProtoError extends Error {
  override readonly name = "ProtoError";
}

const MAX_FIELDS = 4096;
const MAX_DEPTH = 8;
const MAX_TEXT = 256;
const MAX_VARINT_BYTES = 10;

export const HEADER_LAYOUT = {
  protocol: [1, 1, 1],
  serial: [1, 1, 5],
  model: [1, 1, 10],
} as const satisfies Record<string, FieldPath>;

/** By protocol name. Empty until a layout has been confirmed on a real recording. */
export const FRAME_LAYOUTS: ReadonlyMap<string, FrameLayout> = new Map();

/** White space such as tab and line feed is allowed. */
const CONTROLS = /[\u0000-\u0008\u000e-\u001f\u007f]/; // eslint-disable-line no-control-regex
const PROTOCOL_NAME = /^[\w.-]{1,64}\.proto$/;

/** Returns null when the sample does not name a protocol. */
export function readMakerMeta(
  sample: Uint8Array,
  { layouts = FRAME_LAYOUTS }: { layouts?: ReadonlyMap<string, FrameLayout> } = {},
): MakerMeta | null {
  const protocol = asText(valueAt(sample, HEADER_LAYOUT.protocol));
  if (!protocol || !PROTOCOL_NAME.test(protocol)) return null;
  const layout = layouts.get(protocol);
  return {
    protocol,
    model: textAt(sample, HEADER_LAYOUT.model),
    serial: textAt(sample, HEADER_LAYOUT.serial),
    accel: layout?.accel?.every((path) => floatAt(sample, path) !== null) ?? null,
    gps: layout?.gps ? positionAt(sample, layout.gps) : null,
  };
}

function textAt(sample: Uint8Array, path: FieldPath): Sourced<string> | null {
  const value = asText(valueAt(sample, path));
  return value === null ? null : { value, from: sourceOf(path) };
}

function positionAt(
  sample: Uint8Array,
  paths: { lat: FieldPath; lon: FieldPath },
): MakerMeta["gps"] {
  const [lat, lon] = [floatAt(sample, paths.lat), floatAt(sample, paths.lon)];
  if (lat === null || lon === null) return null;
  const isNoFix = lat === 0 && lon === 0;
  if (isNoFix || Math.abs(lat) > 90 || Math.abs(lon) > 180) return null;
  return { lat, lon, from: sourceOf(paths.lat) };
}

function sourceOf(path: FieldPath): string {
  return `maker-proto:${path.join(".")}`;
}

/** The first value at the path, or null when a step is missing or does not decode. */
export function valueAt(bytes: Uint8Array, path: FieldPath): ProtoValue | null {
  if (path.length > MAX_DEPTH) return null;
  let found: ProtoValue = { wire: 2, value: bytes };
  for (const step of path) {
    if (found.wire !== 2) return null;
    const next: ProtoField | undefined = fieldsOf(found.value).find(({ field }) => field === step);
    if (!next) return null;
    found = next;
  }
  return path.length > 0 ? found : null;
}

function fieldsOf(bytes: Uint8Array): ProtoField[] {
  try {
    return decodeMessage(bytes);
  } catch {
    return [];
  }
}

/** A length-delimited value as text. Returns null for what is not printable UTF-8. */
export function asText(found: ProtoValue | null): string | null {
  if (found?.wire !== 2 || found.value.length > MAX_TEXT) return null;
  let text: string;
  try {
    text = new TextDecoder("utf-8", { fatal: true }).decode(found.value);
  } catch {
    return null;
  }
  text = text.replace(/\0+$/, "");
  return text.includes("\uFFFD") || CONTROLS.test(text) ? null : text.trim() || null;
}

function floatAt(sample: Uint8Array, path: FieldPath): number | null {
  const found = valueAt(sample, path);
  if (found?.wire !== 1 && found?.wire !== 5) return null;
  const view = new DataView(found.value.buffer, found.value.byteOffset, found.value.length);
  const value = found.wire === 5 ? view.getFloat32(0, true) : view.getFloat64(0, true);
  return Number.isFinite(value) ? value : null;
}

/** The fields of one message, in order. Throws a ProtoError. */
export function decodeMessage(bytes: unknown): ProtoField[] {
  if (!(bytes instanceof Uint8Array)) throw new ProtoError("not bytes");
  const fields: ProtoField[] = [];
  const reader = { bytes, at: 0 };
  while (reader.at < bytes.length && fields.length < MAX_FIELDS) {
    const varint = readVarint(reader);
    const key = typeof varint === "bigint" ? Number(BigInt.asUintN(32, varint)) : varint;
    const field = Math.floor(key / 8);
    if (field === 0) throw new ProtoError("field number 0");
    fields.push({ field, ...readValue(reader, key % 8) });
  }
  return fields;
}

interface Reader {
  bytes: Uint8Array;
  at: number;
}

function readValue(reader: Reader, wire: number): ProtoValue {
  switch (wire) {
    case 0:
      return { wire, value: readVarint(reader) };
    case 1:
      return { wire, value: readBytes(reader, 8, "a 64-bit field is cut short") };
    case 2: {
      const overrun = "a length-delimited field runs past its message";
      const length = readVarint(reader);
      if (typeof length === "bigint") throw new ProtoError(overrun);
      return { wire, value: readBytes(reader, length, overrun) };
    }
    case 5:
      return { wire, value: readBytes(reader, 4, "a 32-bit field is cut short") };
    default:
      throw new ProtoError(`wire type ${wire} is not read`);
  }
}

function readBytes(reader: Reader, length: number, error: string): Uint8Array {
  const end = reader.at + length;
  if (end > reader.bytes.length) throw new ProtoError(error);
  const value = reader.bytes.subarray(reader.at, end);
  reader.at = end;
  return value;
}

function readVarint(reader: Reader): number | bigint {
  let value = 0n;
  for (let group = 0n; group < MAX_VARINT_BYTES; group++) {
    const byte = reader.bytes[reader.at++];
    if (byte === undefined) throw new ProtoError("a varint is cut short");
    value |= BigInt(byte & 0x7f) << (7n * group);
    if (byte < 0x80) return value <= Number.MAX_SAFE_INTEGER ? Number(value) : value;
  }
  throw new ProtoError("a varint runs past ten bytes");
}
