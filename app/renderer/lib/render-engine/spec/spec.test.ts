/*
 * Feeds render specs to the reader as JSON text and checks what comes back. One full spec must be
 * read with its defaults filled in; the same spec with one value replaced must be refused with a
 * message that opens with the path of the fault. The cases share the base spec and work on copies
 * of it, so their order doesn't matter. A last table checks by itself how a file path is split
 * into parts.
 */
import { describe, expect, test } from "vitest";
import type { RenderSpecWire } from "#main/shared/render-spec-wire.ts";
import { pathParts, readSpec, RenderError } from "./index.ts";

/** Every section, with the least in each. */
const SPEC: RenderSpecWire = {
  v: 3,
  output: { file: "/Movies/cut.mp4", container: "mp4", codec: "h264", width: 640, height: 360 },
  rate: { num: 30_000, den: 1001 },
  duration: 200,
  media: [
    { id: "m1", file: "/Movies/talk.mov", kind: "video" },
    { id: "song", file: "C:\\Music\\song.m4a", kind: "audio" },
    { id: "logo", file: "/logo.png", kind: "image" },
    { id: "look", file: "/look.cube", kind: "lut" },
  ],
  video: [
    {
      media: "m1",
      seq: { start: 0, end: 100 },
      src: { start: 20, end: 120 },
      zoom: { constant: 1.5 },
    },
    {
      media: "m1",
      seq: { start: 100, end: 200 },
      src: { start: 300, end: 400 },
      layout: { crop: { x: 0.5, y: 0, w: 0.5000005, h: 1 } },
    },
  ],
  transitions: [{ at: 100, kind: "dissolve", frames: 10 }],
  overlays: [
    {
      media: "logo",
      seq: { start: 5, end: 9 },
      src: { start: 0, end: 1 },
      place: { pip: { x: 0, y: 0, scale: 0.2 } },
    },
  ],
  audio: [{ media: "m1", seq: { start: 0, end: 200 }, src: { start: 20, end: 220 } }],
  music: {
    media: "song",
    seq: { start: 0, end: 200 },
    duck: [{ seq: { start: 5, end: 50 }, ramp: 6, db: -8 }],
  },
  fades: { in: 10, out: 0 },
  captions: {
    cues: [
      {
        seq: { start: 0, end: 30 },
        text: "Two\nboats",
        words: [{ seq: { start: 0, end: 9 }, text: "Two" }],
      },
    ],
    look: {
      font: "⛵".repeat(64),
      face: "Bold",
      size_pct: 5,
      color: "#ffffff80",
      place: { edge: "bottom", pct: 10 },
      safe: null,
    },
  },
  titles: [
    {
      seq: { start: 0, end: 30 },
      text: "Boats",
      style: {
        font: "Futura",
        face: "Medium",
        size_pct: 8,
        color: "#FFFFFF",
        place: { x: 0.5, y: 0.1 },
      },
    },
  ],
  logo: { media: "logo", corner: "top-left", width_pct: 12, opacity: 1 },
  lut: { media: "look" },
  chapters: [{ start: 0, name: "Start" }],
  loudness: { lufs: -14, true_peak_db: -1 },
};

/** Returns the spec with the value at this path, or without it. */
function changed(path: string, value?: unknown): string {
  // The base is shared by the whole table, so the change goes into a deep copy. Written in place,
  // it would carry over into the cases that follow.
  const spec: unknown = structuredClone(SPEC);
  // Takes each run of characters other than dots and brackets: `video[0].zoom` gives video, 0 and
  // zoom. The index stays a string, which reaches an array element just as well.
  const keys = path.match(/[^.[\]]+/g) ?? [];
  // Taking the last key off leaves the path to its parent. For `v` no keys remain, so the loop is
  // skipped and the spec itself is written to.
  const last = keys.pop() ?? "";
  let at = spec as Record<string, unknown>;
  // Parents are followed, not created, so each one must exist in the base spec. Only the last key
  // may be new, as `fps` is in `output.fps`.
  for (const key of keys) at = at[key] as Record<string, unknown>;
  // An undefined value makes the key vanish in `JSON.stringify`, while null survives as null. The
  // two are different inputs to the reader.
  at[last] = value;
  return JSON.stringify(spec);
}

test("reads every section, and fills what is absent", () => {
  // The base sits on several limits that must still pass: a font name of 64 characters, and a crop
  // whose 0.5 + 0.5000005 ends a hair beyond 1, so the reader has to allow for rounding.
  const spec = readSpec(JSON.stringify(SPEC));
  // `toMatchObject` compares just the fields listed here, but arrays must agree in length. The
  // alpha shows how a colour is scaled: the final 80 of `#ffffff80` is hexadecimal for 128, hence
  // 128 / 255.
  expect(spec).toMatchObject({
    output: {
      bitrate: null,
      audio: { sampleRate: 48_000, channels: 2, kbps: 256 },
      captions: "none",
    },
    video: [
      { zoom: { keys: [], constant: 1.5, anchor: null }, layout: null },
      { layout: { fit: "fill" } },
    ],
    overlays: [{ place: { kind: "pip", scale: 0.2 } }],
    audio: [{ gainDB: 0, fadeInSamples: 0 }],
    music: { duck: [{ rampFrames: 6, db: -8 }], fadeInFrames: 0 },
    captions: {
      look: { safeSide: 0.05, lineHeight: 1.3, hotBox: false, color: { r: 1, a: 128 / 255 } },
    },
    titles: [{ sub: null, style: { align: "center", subSizePct: null } }],
    lut: { media: "look", strength: 1 },
    loudness: { truePeakDB: -1 },
  });
  // The undefined sections drop out of the JSON, so the reader meets an older spec that lacks
  // them. `loudness` has to go along with the lower version: the table below shows it refused at
  // version 2.
  const least = { ...SPEC, v: 1, loudness: undefined, music: undefined, captions: undefined };
  // Absent sections must come back as null. An undefined one would fail this match.
  expect(readSpec(JSON.stringify(least))).toMatchObject({
    music: null,
    captions: null,
    loudness: null,
  });
});

describe("refuses", () => {
  // Frame 30 lies within the first clip's source range of 20 to 119, so using this key twice fails
  // for the repeated frame and not for the range.
  const key = { frame: 30, scale: 1 };
  // Each case breaks one rule by a single change, often by the smallest step: 499,999 is one below
  // the lowest bitrate, a cue ending at 201 is one frame past the duration of 200, and a crop 0.6
  // wide from x 0.5 reaches 1.1. The fault may be reported at another path than the one changed: a
  // new container is reported at the file, whose ending no longer fits.
  test.each([
    { path: "output.fps", value: 25, why: "$.output: v1 has no field fps" },
    { path: "output.codec", value: null, why: "$.output: codec is missing" },
    { path: "output.width", value: 641, why: "$.output: width and height must be even" },
    { path: "output.container", value: "mov", why: "$.output.file: the file must end in .mov" },
    { path: "output.file", value: "cut.mp4", why: "$.output.file: must be an absolute path" },
    {
      path: "output.file",
      value: "/a/../cut.mp4",
      why: "$.output.file: must not step through . or ..",
    },
    {
      path: "output.bitrate",
      value: "best",
      why: '$.output.bitrate: bitrate is "auto" or bits a second',
    },
    {
      path: "output.bitrate",
      value: 499_999,
      why: "$.output.bitrate: must be from 500000 to 400000000",
    },
    { path: "output.colour", value: null, why: "$.output.colour: must be text" },
    {
      path: "output.audio",
      value: { rate: 44_100 },
      why: "$.output.audio.rate: must be from 48000 to 48000",
    },
    {
      path: "video[0].zoom",
      value: {},
      why: "$.video[0].zoom: a zoom needs keys or a constant scale",
    },
    {
      path: "video[0].zoom",
      value: { keys: [key, key] },
      why: "$.video[0].zoom.keys[1].frame: zoom keys must rise, one a frame",
    },
    {
      path: "video[0].zoom",
      value: { keys: [{ frame: 120, scale: 1 }] },
      why: "$.video[0].zoom.keys[0].frame: must be from 20 to 119",
    },
    {
      path: "video[1].layout.crop.w",
      value: 0.6,
      why: "$.video[1].layout.crop: the crop must lie inside the source frame",
    },
    { path: "video[1].seq.start", value: 101, why: "$.video[1]: must start at frame 100" },
    { path: "video[0].media", value: "m9", why: "$.video[0].media: no media has the id m9" },
    { path: "video[0].media", value: "song", why: "$.video[0].media: must name video media" },
    {
      path: "overlays[0].place",
      value: "pip",
      why: "$.overlays[0].place: a cutaway is full or pip",
    },
    { path: "overlays[0].place", value: 3, why: "$.overlays[0].place: must be an object" },
    {
      path: "captions.cues[0].seq.end",
      value: 201,
      why: "$.captions.cues[0].seq: ends after the movie (200)",
    },
    {
      path: "captions.cues[0].seq.start",
      value: 30,
      why: "$.captions.cues[0].seq: start must come before end",
    },
    {
      path: "captions.look.font",
      value: "⛵".repeat(65),
      why: "$.captions.look.font: over 64 characters",
    },
    {
      path: "captions.look.color",
      value: "red",
      why: "$.captions.look.color: must be #RRGGBB or #RRGGBBAA",
    },
    {
      path: "music",
      value: { pieces: [] },
      why: "$.music: a bed of loops can't be exported on this computer",
    },
    { path: "v", value: 4, why: "$.v: must be from 1 to 3" },
    { path: "v", value: 2, why: "$: v1 has no field loudness" },
  ])("$path as $value", ({ path, value, why }) => {
    // The message of the given error must match in full, path included. The call is wrapped in a
    // function so that `expect` can run it and catch the throw.
    expect(() => readSpec(changed(path, value))).toThrow(new RenderError("spec_invalid", why));
  });

  // Two of these lines aren't complete JSON, and two parse to something other than an object. The
  // reader answers them all alike, with `$` as the path of the whole spec.
  test.each(["", "[]", "null", "{"])("the line %j", (line) => {
    // Given as a string, the expected text need only occur somewhere in the message.
    expect(() => readSpec(line)).toThrow("$: must be an object");
  });

  test("a movie's name for a run that makes only its bed", () => {
    // The same spec passes without the second argument. With it, the ending .m4a is demanded in
    // place of the container's, so the .mp4 name is refused.
    expect(() => readSpec(JSON.stringify(SPEC), true)).toThrow("the file must end in .m4a");
  });
});

// Either slash separates, a doubled one adds no empty part, and a drive letter is dropped, while a
// network path keeps its server and share. The result is null for the `\\?\` and `\\.\` prefixes,
// for a server without a share, and for relative paths, among them `C:cut.mp4`, which has a drive
// but no root.
test.each([
  { path: "/Users/me//cut.mp4", parts: ["Users", "me", "cut.mp4"] },
  { path: "c:/Movies\\cut.mp4", parts: ["Movies", "cut.mp4"] },
  { path: "\\\\server\\share\\cut.mp4", parts: ["server", "share", "cut.mp4"] },
  ...["\\\\?\\C:\\cut.mp4", "\\\\.\\pipe\\x", "\\\\server", "C:cut.mp4", "cut.mp4", ""].map(
    (path) => ({
      path,
      parts: null,
    }),
  ),
])("the path $path has the parts $parts", ({ path, parts }) => {
  expect(pathParts(path)).toEqual(parts);
});
