/*
 * Builds protobuf messages byte by byte and checks how the reader takes them apart, from whole
 * samples down to single fields and texts. The helpers stack up: varint writes numbers, field puts
 * a key before a payload, bytes, float and double choose the wire type, and sample nests the
 * result as a camera would. Malformed input is written as raw bytes instead, since the helpers
 * produce complete fields.
 */
import { expect, test } from "vitest";

import { asText, decodeMessage, type FrameLayout, readMakerMeta, valueAt } from "./maker-proto.ts";

const PROTOCOL = "dvtm_cam.proto";

/**
 * The key packs the field number and the wire type into one varint: field 1 with wire type 2 gives
 * 1 * 8 + 2 = 10, the 0x0a seen in the raw rows below.
 */
function field(number: number, wire: number, ...payload: Uint8Array[]): Buffer {
  return Buffer.concat([varint(number * 8 + wire), ...payload]);
}

/**
 * The length is counted after encoding, in bytes and not characters. Parts may be buffers, which
 * is how messages are nested.
 */
function bytes(number: number, ...content: (string | Uint8Array)[]): Buffer {
  const body = Buffer.concat(content.map((part) => Buffer.from(part)));
  return field(number, 2, varint(body.length), body);
}

/**
 * Writes seven bits at a time, lowest first, adding 128 to each byte that has a successor: 300
 * becomes 172, 2. Division is used because bit operators would cut the value to 32 bits, and a
 * test below passes 2 ** 53 - 1.
 */
function varint(value: number): Buffer {
  const groups: number[] = [];
  for (let rest = value; ; rest = Math.floor(rest / 128)) {
    if (rest < 128) return Buffer.from([...groups, rest]);
    groups.push((rest % 128) + 128);
  }
}

function float(number: number, value: number): Buffer {
  const payload = Buffer.alloc(4);
  payload.writeFloatLE(value);
  return field(number, 5, payload);
}

function double(number: number, value: number): Buffer {
  const payload = Buffer.alloc(8);
  payload.writeDoubleLE(value);
  return field(number, 1, payload);
}

/** A sample whose header holds the protocol and `header`, followed by the frame's own fields. */
function sample(protocol: string, header: Buffer[], frame: Buffer[] = []): Buffer {
  // Puts the protocol at path 1.1.1, the header's fields at 1.1.x and the frame's at 3.x. The
  // paths in `from` and in LAYOUT follow from this nesting.
  return Buffer.concat([bytes(1, bytes(1, bytes(1, protocol), ...header)), bytes(3, ...frame)]);
}

test("reads the camera from a sample's header", () => {
  // Field 5 appears twice and the first one is expected; the NULs after the model are padding to
  // be dropped.
  const header = [bytes(5, "1ZN0"), bytes(5, "second"), bytes(10, "Pocket 3\0\0")];
  expect(readMakerMeta(sample(PROTOCOL, header))).toEqual({
    protocol: PROTOCOL,
    serial: { value: "1ZN0", from: "maker-proto:1.1.5" },
    model: { value: "Pocket 3", from: "maker-proto:1.1.10" },
    accel: null,
    gps: null,
  });
});

test.each([
  { name: "an empty sample", data: Buffer.alloc(0) },
  { name: "no protocol", data: sample("camera", [bytes(10, "Pocket 3")]) },
  { name: "a protocol name that is too long", data: sample(`${"p".repeat(65)}.proto`, []) },
  {
    name: "a group in the header",
    data: sample(PROTOCOL, [field(2, 3), bytes(10, "Pocket 3")]),
  },
])("is not this format: $name", ({ data }) => {
  expect(readMakerMeta(data)).toBeNull();
});

const LAYOUT: FrameLayout = {
  accel: [
    [3, 1],
    [3, 2],
    [3, 3],
  ],
  gps: { lat: [3, 4], lon: [3, 5] },
};

test.each([
  { name: "reads a position", lat: 47.5, lon: -122.25, gps: { lat: 47.5, lon: -122.25 } },
  { name: "refuses a latitude off the earth", lat: 91, lon: 8, gps: null },
  { name: "refuses a receiver's zeroes", lat: 0, lon: 0, gps: null },
  { name: "refuses what is no number", lat: Number.NaN, lon: 8, gps: null },
])("a known frame layout $name", ({ lat, lon, gps }) => {
  // The axes mix 32-bit floats with a double, and both kinds must count as readable.
  const frame = [float(1, 0.1), float(2, 0.2), double(3, 9.8), double(4, lat), double(5, lon)];
  const layouts = new Map([[PROTOCOL, LAYOUT]]);
  expect(readMakerMeta(sample(PROTOCOL, [], frame), { layouts })).toMatchObject({
    accel: true,
    gps: gps && { ...gps, from: "maker-proto:3.4" },
  });
  // Swaps the second axis for a varint. With a layout, an unreadable axis gives false; null is
  // what a sample read without any layout gives.
  frame[1] = field(2, 0, varint(7));
  expect(readMakerMeta(sample(PROTOCOL, [], frame), { layouts })?.accel).toBe(false);
});

test.each([
  ["a varint at the end of the message", [0x08, 0x80], "a varint is cut short"],
  ["a key without an end", Array<number>(11).fill(0x80), "a varint runs past ten bytes"],
  ["field 0", [0x02, 0x00], "field number 0"],
  ["a short double", [0x09, 1, 2, 3], "a 64-bit field is cut short"],
  ["a short float", [0x0d, 1, 2, 3], "a 32-bit field is cut short"],
  ["bytes past the end", [0x0a, 5, 1], "a length-delimited field runs past its message"],
  [
    "a huge length",
    [0x0a, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff, 0x7f],
    "a length-delimited field runs past its message",
  ],
  ["the end of a group", [0x0c], "wire type 4 is not read"],
])("refuses %s", (_, data, message) => {
  // The same bytes make decodeMessage throw but valueAt answer null, so callers of valueAt need no
  // try block.
  expect(() => decodeMessage(Buffer.from(data))).toThrow(message);
  expect(valueAt(Buffer.from(data), [1])).toBeNull();
});

test("keeps a varint exact", () => {
  // Eight 0xff and one 0x7f carry nine groups of seven set bits, 63 in all. That is beyond what a
  // number holds exactly, hence the bigint.
  const exact = Buffer.from([0x08, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff, 0x7f]);
  expect(decodeMessage(exact)).toEqual([{ field: 1, wire: 0, value: 2n ** 63n - 1n }]);
  expect(valueAt(field(1, 0, varint(2 ** 53 - 1)), [1])?.value).toBe(2 ** 53 - 1);
});

test("reads a bounded part of a long message", () => {
  // The field after the 4096 varints lies past the limit: it is left out without an error, and
  // valueAt does not find it.
  const long = Buffer.concat([...Array<Buffer>(4096).fill(field(1, 0, varint(1))), bytes(2, "x")]);
  expect(decodeMessage(long)).toHaveLength(4096);
  expect(valueAt(long, [2])).toBeNull();
});

test.each([
  ["drops the padding", "HERO \0\0", "HERO"],
  ["keeps line breaks", "a\r\n\tb", "a\r\n\tb"],
  ["refuses an inner NUL", "a\0b", null],
  ["refuses an escape", "a\u001b[1m", null],
  ["refuses a delete", "a\u007f", null],
  ["refuses invalid UTF-8", Buffer.from([0x41, 0xff]), null],
  ["refuses a long text", "x".repeat(257), null],
  ["refuses a blank text", " \0", null],
])("text: %s", (_, content, expected) => {
  expect(asText({ wire: 2, value: Buffer.from(content) })).toBe(expected);
});
