/*
 * Builds telemetry byte by byte with small writers, then checks what the readers make of it. The
 * writers nest: one encodes a number, others wrap bytes in a padded entry with its header, and on
 * top of them stand whole position streams. Two helpers pass the result to readTelemetry, either
 * as header settings or as one sample that starts 12 seconds into the clip, and that offset
 * explains the expected start times. The later tests feed in cut, corrupt and oversized data to
 * hold the parser to its caps and to its promise not to throw.
 */
import fc from "fast-check";
import { describe, expect, test } from "vitest";

import { gpsTimeOf, parseKlv, readHighlights, readTelemetry } from "./index.ts";

type Write = (data: Buffer, value: number) => unknown;

/**
 * The q writer multiplies by 65536 because the reader divides by 2 ** 16: 1.5 is stored as 98304.
 */
const NUMBERS = new Map<string, [size: number, write: Write]>([
  ["l", [4, (data, value) => data.writeInt32BE(value)]],
  ["L", [4, (data, value) => data.writeUInt32BE(value)]],
  ["S", [2, (data, value) => data.writeUInt16BE(value)]],
  ["f", [4, (data, value) => data.writeFloatBE(value)]],
  ["q", [4, (data, value) => data.writeInt32BE(value * 65536)]],
  ["J", [8, (data, value) => data.writeBigUInt64BE(BigInt(value))]],
]);

/**
 * The size and repeat bytes start as zeros and are then overwritten at offsets 5 and 6, where the
 * parser reads them.
 */
function entry(key: string, type: string, size: number, body: Buffer): Buffer {
  const head = Buffer.from(`${key}${type}\0\0\0`, "latin1");
  head.writeUInt8(size, 5);
  head.writeUInt16BE(body.length / size, 6);
  // Pads the body to a multiple of four, since the parser steps to the next entry by that
  // rounding. A body of 5 bytes gets -5 & 3 = 3 zeros. The repeat count leaves the padding out.
  return Buffer.concat([head, body, Buffer.alloc(-body.length & 3)]);
}

function text(key: string, value: string): Buffer {
  return entry(key, "c", 1, Buffer.from(value, "latin1"));
}

function number(code: string, value: number): Buffer {
  const [size, write] = NUMBERS.get(code) ?? [0, () => 0];
  const data = Buffer.alloc(size);
  write(data, value);
  return data;
}

/**
 * Each number becomes a structure of its own, so two L values give size 4 and repeat 2, not one
 * row of two.
 */
function numbers(key: string, type: string, ...values: number[]): Buffer {
  const parts = values.map((value) => number(type, value));
  return entry(key, type, parts[0]?.length ?? 0, Buffer.concat(parts));
}

/**
 * Type code 0 marks a nested list. With size 1 the repeat count is the body's length in bytes,
 * which limits a nest to 65,535 bytes.
 */
function nest(key: string, ...entries: Buffer[]): Buffer {
  return entry(key, "\0", 1, Buffer.concat(entries));
}

/**
 * Seven l fields of 4 bytes and two S fields of 2 make the 32 bytes that each GPS9 structure
 * takes.
 */
const GPS9_TYPES = "lllllllSS";
const GPS9_SCALE = numbers("SCAL", "l", 1e7, 1e7, 1000, 1000, 100, 1, 1000, 100, 1);

interface Sample {
  lat?: number;
  fix?: number;
  seconds?: number;
  days?: number;
}

/**
 * Values are stored multiplied by their divisor in GPS9_SCALE, so 1,234,500 reads back as 1234.5.
 * The TYPE entry has to come before GPS9, because the parser applies a description only to the
 * entries that follow it in the same list.
 */
function gps9(...samples: Sample[]): Buffer {
  const rows = samples.map(({ lat = 46.5, fix = 3, seconds = 36_000, days = 8500 }) => {
    const lon = lat === 0 ? 0 : 7.25;
    const fields = [lat * 1e7, lon * 1e7, 1_234_500, 0, 0, days, seconds * 1000, 150, fix];
    return Buffer.concat(fields.map((value, index) => number(GPS9_TYPES.charAt(index), value)));
  });
  return nest(
    "STRM",
    text("TYPE", GPS9_TYPES),
    GPS9_SCALE,
    entry("GPS9", "?", 32, Buffer.concat(rows)),
  );
}

/**
 * Here fix and time stand in entries beside the position, and the five numbers form a single
 * structure of 20 bytes. The stamp must be 16 characters long to fill one U value.
 */
function gps5({ fix = 3, stamp = "230402101112.500" } = {}): Buffer {
  const place = [465_000_000, 72_500_000, 1_234_500, 0, 0].map((value) => number("l", value));
  return nest(
    "STRM",
    numbers("GPSF", "L", fix),
    entry("GPSU", "U", 16, Buffer.from(stamp)),
    numbers("SCAL", "l", 1e7, 1e7, 1000, 1000, 100),
    entry("GPS5", "l", 20, Buffer.concat(place)),
  );
}

function settings(...entries: Buffer[]): ReturnType<typeof readTelemetry> {
  return readTelemetry({ settings: Buffer.concat(entries), samples: [] });
}

function sampled(...entries: Buffer[]): ReturnType<typeof readTelemetry> {
  const bytes = Buffer.concat(entries);
  return readTelemetry({ settings: null, samples: [{ at_s: 12, dur_s: 1, bytes }] });
}

// EISE says yes, yet EISA is looked up first and its "N/A" counts as off, so stabilisation is
// false. MINF likewise wins over the device name.
test("reads a camera's settings", () => {
  const box = [
    nest("DEVC", text("DVNM", "Camera"), text("MINF", "HERO11 Black"), text("CASN", "C347")),
    nest("DEVC", text("DVNM", "Mic"), text("PTCL", "FLAT\0"), text("PRTN", "Y"), text("VFOV", "W")),
    nest("DEVC", numbers("VFPS", "L", 30000, 1001), text("EISE", "Y"), text("EISA", "N/A")),
    nest("DEVC", nest("STRM", numbers("GYRO", "S", 1, 2, 3))),
  ];
  expect(settings(...box)).toEqual({
    facts: {
      model: { value: "HERO11 Black", from: "telemetry:MINF" },
      serial: { value: "C347", from: "telemetry:CASN" },
      profile: { value: "FLAT", from: "telemetry:PTCL" },
      protune: { value: true, from: "telemetry:PRTN" },
      fov: { value: "W", from: "telemetry:VFOV" },
      fps: { value: { num: 30000, den: 1001 }, from: "telemetry:VFPS" },
      stabilisation: { value: false, from: "telemetry:EISA" },
    },
    sensors: { gyro: true, accel: false, faces: false },
    devices: ["Camera", "Mic"],
  });
});

test.each([
  { name: "a device name", box: text("DVNM", "HERO"), facts: { model: { value: "HERO" } } },
  { name: "a device name that says nothing", box: text("DVNM", "Camera"), facts: {} },
  {
    name: "one rate",
    box: numbers("VFPS", "L", 30),
    facts: { fps: { value: { num: 30, den: 1 } } },
  },
  { name: "a rounded rate", box: numbers("VFPS", "f", 29.97), facts: {} },
  { name: "a switch without a value", box: text("PRTN", ""), facts: {} },
])("settings with $name", ({ box, facts }) => {
  const found = settings(box)?.facts ?? {};
  expect(found).toMatchObject(facts);
  // toMatchObject lets extra facts pass, so the keys are compared too. Without this, the cases
  // that expect no facts could not fail.
  expect(Object.keys(found)).toEqual(Object.keys(facts));
});

describe("position and time", () => {
  const position = { lat: 46.5, lon: 7.25, alt: 1234.5, fix: 3 };

  test("come from the first sample with a fix, carried back to the clip's start", () => {
    const [none, zero] = [{ fix: 0 }, { lat: 0 }];
    // The fifth of ten positions is the first usable one: the others before it have no fix or lie
    // at 0, 0. It falls 4/10 into a sample of one second that starts at 12 s, so 10:00:00 minus
    // 12.4 s gives 09:59:47.600.
    const found = sampled(gps9(none, zero, none, none, {}, {}, {}, {}, {}, {}));
    expect(found?.facts).toEqual({
      gps: { value: position, from: "telemetry:GPS9" },
      created_utc: { value: "2023-04-10T09:59:47.600Z", from: "telemetry:GPS9" },
    });
  });

  test("come from the older stream's own fix and time stamp", () => {
    expect(sampled(gps5())?.facts).toEqual({
      gps: { value: position, from: "telemetry:GPS5" },
      created_utc: { value: "2023-04-02T10:11:00.500Z", from: "telemetry:GPS5" },
    });
    expect(sampled(gps5({ fix: 0 }), gps9({}))?.facts.gps?.from).toBe("telemetry:GPS9");
  });

  test.each([
    { name: "a position in the settings", found: settings(gps9({})) },
    { name: "a corrupt day count", found: sampled(gps9({ days: 2 ** 31 - 1 })) },
    { name: "a stamp that is no date", found: sampled(gps5({ stamp: "230230120000.000" })) },
  ])("$name gives no time", ({ found }) => {
    // The position must survive even where the time is dropped.
    expect(found?.facts.gps?.value).toEqual(position);
    expect(found?.facts.created_utc).toBeUndefined();
  });
});

// The second stamp holds a leap second on 29 February 2024, which rolls over into 1 March. The
// third names a day that 2023 lacks, and the last is one digit short.
test.each([
  ["230402101112.5", "2023-04-02T10:11:12.500Z"],
  [" 240229235960 ", "2024-03-01T00:00:00.000Z"],
  ["230229101112", null],
  ["23040210111", null],
])("time stamp %j", (stamp, expected) => {
  const time = gpsTimeOf(stamp);
  expect(time === null ? null : new Date(time).toISOString()).toBe(expected);
});

describe("damaged telemetry", () => {
  const name = text("DVNM", "ABC");

  test("keeps the entries before a cut, and goes on after a nested list that is cut", () => {
    // Keeps 12 of the 16 bytes of CASN, so its body overruns the nest. Only the inner list stops
    // there; the outer one steps on by the nest's own length. The hyphen in A-CD then ends the
    // outer list, and the last name is not read.
    const cut = nest("STRM", name, text("CASN", "12345678").subarray(0, 12));
    const list = Buffer.concat([cut, text("abC1", "x"), text("A-CD", "x"), name]);
    expect(parseKlv(list)).toMatchObject([
      { key: "STRM", children: [{ key: "DVNM", values: ["ABC"] }] },
      { key: "abC1", values: ["x"] },
    ]);
  });

  test("reads undescribed structures as empty rows", () => {
    expect(parseKlv(entry("GPS9", "?", 4, Buffer.alloc(8)))).toMatchObject([{ values: [[], []] }]);
  });

  test("holds no values for structures without a size", () => {
    // Size 0 times repeat 65,535 is an empty body, so each entry takes just its 8 header bytes and
    // the cap on nodes ends the list.
    const empty = Buffer.from([...Buffer.from("GPS9?"), 0, 0xff, 0xff]);
    const nodes = parseKlv(Buffer.concat(Array<Buffer>(30_000).fill(empty)));
    expect(nodes).toHaveLength(20_000);
    expect(nodes[0]).toMatchObject({ repeat: 65535, values: [] });
  });

  test("reads thousands of positions beside thousands of divisors", () => {
    // 250 structures of 255 values are 63,750 divisors. Going through them again for each of the
    // 5,000 positions would take over 318 million steps.
    const divisors = entry("SCAL", "b", 255, Buffer.alloc(255 * 250, 1));
    const position = entry("GPS5", "b", 5, Buffer.alloc(5, 1));
    const list = Buffer.concat([divisors, ...Array<Buffer>(5000).fill(position)]);
    expect(sampled(list)?.facts).toEqual({});
  });

  test("stops at the deepest level that is read", () => {
    let list = name;
    // Nine nests put the name at depth 9, one past the limit. Cutting off the outermost 8-byte
    // header below brings it to depth 8, which is still read.
    for (let level = 0; level < 9; level++) list = nest("DEVC", list);
    expect(JSON.stringify(parseKlv(list))).not.toContain("ABC");
    expect(JSON.stringify(parseKlv(list.subarray(8)))).toContain("ABC");
  });

  test("never throws", () => {
    const whole = Buffer.concat([gps5(), gps9({}, {}), numbers("Fixd", "q", 1.5), name]);
    const damage = fc.array(fc.tuple(fc.nat(whole.length - 1), fc.nat(255)), { maxLength: 8 });
    fc.assert(
      fc.property(damage, fc.nat(whole.length), (changes, length) => {
        // Works on a copy, so that damage from one run does not carry over into the next. There is
        // no expectation here: a throw is what fails the property.
        const damaged = Buffer.from(whole);
        for (const [at, byte] of changes) damaged[at] = byte;
        sampled(damaged.subarray(0, length));
      }),
    );
  });
});

test("reads a bounded number of highlights", () => {
  // Passing a smaller held than count makes a box that declares more highlights than it has:
  // box(3, 2) is 12 bytes long where 16 are needed.
  const box = (count: number, held = count): Buffer =>
    Buffer.concat([count, ...Array<number>(held).fill(1500)].map((value) => number("L", value)));
  expect(readHighlights(box(2))).toEqual([1500, 1500]);
  expect(readHighlights(box(100))).toHaveLength(64);
  expect(readHighlights(box(3, 2))).toBeNull();
  expect(readHighlights(box(10_001))).toBeNull();
  expect(readHighlights(Buffer.alloc(3))).toBeNull();
});
