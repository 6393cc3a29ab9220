/**
 * NAME     wire-format: reads protocol buffer messages without their schema
 * PURPOSE  A Pages document stores its text in such messages.
 * SCOPE    Exports fields, readVarint and FormatError, for the .pages reader.
 */

/** The input is malformed or exceeds a limit. */
export class FormatError extends Error {}

export interface Field {
  readonly id: number;
  readonly value: number | Buffer;
}

const MAX_VARINT_BYTES = 10;

/** Values above 2^53 lose precision; no length or type is that large. */
export function readVarint(
  bytes: Buffer,
  start: number,
  maxBytes = MAX_VARINT_BYTES,
): { value: number; end: number } {
  let value = 0;
  for (let i = 0; i < maxBytes; i += 1) {
    const byte = bytes[start + i];
    if (byte === undefined) break;
    value += (byte & 0x7f) * 2 ** (7 * i);
    if (byte < 0x80) return { value, end: start + i + 1 };
  }
  throw new FormatError("a number is cut off or too long");
}

export function* fields(message: Buffer): Generator<Field> {
  for (let at = 0; at < message.length;) {
    const key = readVarint(message, at);
    const id = Math.floor(key.value / 8);
    const wireType = key.value % 8;
    if (wireType === 0) {
      const { value, end } = readVarint(message, key.end);
      at = end;
      yield { id, value };
    } else if (wireType === 2) {
      const { value: length, end } = readVarint(message, key.end);
      at = end + length;
      if (at > message.length) throw new FormatError("a field is cut off");
      yield { id, value: message.subarray(end, at) };
    } else if (wireType === 1 || wireType === 5) {
      at = key.end + (wireType === 1 ? 8 : 4);
      if (at > message.length) throw new FormatError("a field is cut off");
    } else throw new FormatError("an unknown kind of field");
  }
}
