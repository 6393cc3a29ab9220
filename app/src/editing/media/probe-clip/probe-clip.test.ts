/*
 * Runs probeClip on small recordings made in a test folder, by ffmpeg or box by box, and compares
 * the facts it returns. A platform that refuses to decode leaves the boxes as the main source; the
 * real framework is used where both should answer. The later tests skip the file reading and hand
 * evidence straight to composeFacts, to show which source wins when two disagree. File names
 * matter, because the sidecar and the clock in a name are found through them.
 */
import { appendFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { box, type BoxTrack, movieFile, u32 } from "#dev/test-kit/video/movie-boxes.ts";
import type { Platform } from "#main/platform/types.ts";
import { parseMediaDetail, parseMediaProbe } from "#main/jobs/listener/media-probe.ts";
import { bufferReader, CAPS, type Movie, readMovie } from "../boxes/index.ts";
import { parseClipXml } from "../camera-xml.ts";
import type { MakerMeta } from "../maker-proto.ts";
import { composeFacts, probeClip } from "./index.ts";

const folder = testFolder();

/**
 * With this platform askFramework catches a failure and returns null for media and detail, so
 * facts can come only from the file itself.
 */
const refusing: Pick<Platform, "id" | "apps" | "video"> = {
  ...mediaFramework,
  video: {
    ...mediaFramework.video,
    decode: async () => ({ ok: false, reason: "failed", detail: "no codec" }),
  },
};

/**
 * Ends in "r=" because each case's text begins with its frame rate.
 */
const PICTURE = "-f lavfi -i testsrc2=s=320x180:d=2:r=";
const H264 = "-c:v libx264 -preset ultrafast";
const H265 = "-c:v libx265 -preset ultrafast -x265-params log-level=error -pix_fmt yuv420p10le";
const HLG = "-color_primaries bt2020 -color_trc arib-std-b67 -colorspace bt2020nc -tag:v hvc1";
/**
 * Two silent tracks that differ in channels and rate, which shows that the facts describe the
 * first: 6 channels at 48000, not 1 at 44100.
 */
const SOUNDS = "-f lavfi -t 2 -i anullsrc=r=48000:cl=5.1 -f lavfi -t 2 -i anullsrc=r=44100:cl=mono";

// The drop-frame start 01:00:00;00 counts 3600 × 30 = 108000 frames, less 2 for each minute but
// every tenth: 108000 - 2 × 54 = 107892.
test.each([
  {
    name: "index-first.mp4",
    made: `60000/1001 ${H264} -movflags +faststart`,
    fps: [60_000, 1001],
    codec: "avc1",
  },
  {
    name: "hlg.mp4",
    made: `24 ${H265} ${HLG}`,
    fps: [24, 1],
    codec: "hvc1",
    also: { encoding: { name: "hlg", bits: 10, from: "colr:TransferFunction" } },
  },
  {
    name: "sounds.mov",
    made: `30000/1001 ${SOUNDS} -map 0 -map 1 -map 2 -timecode 01:00:00;00 -c:v prores_ks -c:a pcm_s16le`,
    fps: [30_000, 1001],
    codec: "apch",
    also: {
      audio: { tracks: 2, channels: 6, rate: 48_000, from: "stsd" },
      encoding: { name: "unknown", bits: 10 },
      video: { tc: { start_frame: 107_892, num: 30_000, den: 1001, drop: true, from: "tmcd" } },
    },
  },
  {
    name: "studio-sound.mov",
    made: `25 -f lavfi -t 2 -i anullsrc=r=96000:cl=stereo -map 0 -map 1 ${H264} -c:a pcm_s24le`,
    fps: [25, 1],
    codec: "avc1",
    also: { audio: { tracks: 1, channels: 2, rate: 96_000, from: "stsd" } },
  },
])("reads $name without the media framework", async ({ name, made, fps, codec, also = {} }) => {
  const file = folder(name);
  ffmpeg(`${PICTURE}${made} FILE`, file);
  const facts = await probeClip(file, { platform: refusing });
  expect(facts.duration_s).toBeCloseTo(2, 1);
  // The framework's refusal is no problem of the clip: probeClip quotes its reason only when it
  // rejects.
  expect(facts).toMatchObject({ duration_from: "mvhd", protected: false, problems: [] });
  const rate = { num: fps[0], den: fps[1], from: ["stts"] };
  expect(facts.video).toMatchObject({ fps: rate, codec, width: 320, height: 180, rotation: 0 });
  expect(facts).toMatchObject(also);
});

test("a phone's recording tells its camera, clock, place and changing rate", async () => {
  const file = folder("IMG_0001.MOV");
  const metadata = [
    "make=Apple",
    "creationdate=2024-05-01T10:00:00+0200",
    "location.ISO6709=+38.7071-009.1355+012.000/",
  ].map((written) => `-metadata com.apple.quicktime.${written}`);
  // Keeps each frame of the first 2 seconds, then every second one, so 30 frames a second fall to
  // 15. The vfr mode keeps the gaps instead of filling them with repeated frames.
  const slower = "-vf select='lt(t\\,2)+not(mod(n\\,2))' -vsync vfr";
  const tagged = `-movflags use_metadata_tags ${metadata.join(" ")}`;
  ffmpeg(`-f lavfi -i testsrc2=s=320x180:d=5:r=30 ${H264} ${slower} ${tagged} FILE`, file);

  const facts = await probeClip(file, { platform: mediaFramework });
  expect(facts).toMatchObject({
    duration_from: "avfoundation",
    family: "phone",
    camera: { make: "Apple", from: "quicktime:make" },
    time: { created_utc: "2024-05-01T08:00:00.000Z", offset: "+02:00", confidence: "high" },
    gps: { lat: 38.7071, lon: -9.1355, alt: 12 },
  });
  const rates = facts.video.vfr_segments.map(({ num, den }) => Math.round(num / den));
  expect(rates).toEqual([30, 15]);
});

const XML = '<NonRealTimeMeta><Device manufacturer="Sony" modelName="ILCE-7"/></NonRealTimeMeta>';

test("reads the camera's XML beside a recording whose own boxes are damaged", async () => {
  const file = folder("C0004.MP4");
  ffmpeg(`${PICTURE}25 ${H264} FILE`, file);
  // A box header that claims 99 bytes when only its own 8 exist. It stands after the whole movie,
  // so the boxes before it still give their facts.
  appendFileSync(file, Buffer.concat([u32(99), Buffer.from("free")]));
  writeFileSync(folder("C0004M01.XML"), XML);
  const facts = await probeClip(file, { platform: mediaFramework });
  expect(facts).toMatchObject({
    family: "camera-xml",
    camera: { model: "ILCE-7" },
    duration_s: 2,
    problems: [expect.stringMatching(/^the file's boxes: the box 'free' at \d+ has a size/)],
  });

  // The padding leaves the XML itself intact and makes it one byte too long, so only the size
  // check in readSidecar can turn it down.
  writeFileSync(folder("C0004M01.XML"), XML.padEnd(CAPS.xml + 1));
  const { family, problems } = await probeClip(file, { platform: mediaFramework });
  expect(family).toBeNull();
  // Second in the list because the boxes are read before the sidecar, and the damaged box is still
  // there.
  expect(problems[1]).toBe(`the clip metadata beside it is over ${CAPS.xml} bytes`);
});

test("rejects what is no movie, with the reason", async () => {
  // A missing file already fails at statSync, before the framework is asked.
  await expect(probeClip(folder("gone.mp4"), { platform: refusing })).rejects.toThrow(
    "the clip cannot be read (ENOENT",
  );
  // This file can be read but has neither a duration nor tracks, so the rejection quotes the
  // framework's reason.
  writeFileSync(folder("notes.mov"), "Dear diary");
  await expect(probeClip(folder("notes.mov"), { platform: refusing })).rejects.toThrow(
    "this Mac could not open it as a movie (no codec)",
  );
});

test("looks for a position in later telemetry, when the first seconds have none", async () => {
  // The fix arrives halfway, beyond the opening samples. laterFix takes six looks at sevenths of
  // the rest: had 10 samples been read first, the third would land on 434 and the fourth on 10 +
  // floor(990 × 4 / 7) = 575, the first with a fix.
  const samples = Array.from({ length: 1000 }, (_, second) => telemetry(second >= 500 ? 3 : 0));
  // The eight bytes that open any sample entry: six reserved zeroes, then the data reference index
  // 1.
  const entry = box("gpmd", u32(0, 1));
  const file = movieFile({ tracks: [{ handler: "meta", entry, stts: [[1000, 1000]], samples }] });
  writeFileSync(folder("GX010001.MP4"), file);
  const { family, gps, problems } = await probeClip(folder("GX010001.MP4"), { platform: refusing });
  expect({ family, gps, problems }).toMatchObject({
    family: "telemetry-klv",
    gps: { lat: 46.5, lon: 7.25, from: "telemetry:GPS5" },
    problems: [],
  });
});

/** A second of an action camera's telemetry. */
function telemetry(fix: number): Buffer {
  // One divisor for each of the five fields, in their order: 465000000 / 1e7 gives latitude 46.5.
  const scale = klv("SCAL", "l", 4, u32(1e7, 1e7, 1000, 1000, 100));
  const position = klv("GPS5", "l", 20, u32(46.5e7, 7.25e7, 1_234_500, 0, 0));
  // The position is written even without a fix, so GPSF alone decides: positionOf refuses a value
  // below 2.
  return klv("DEVC", "\0", 1, klv("STRM", "\0", 1, klv("GPSF", "L", 4, u32(fix)), scale, position));
}

/**
 * The head is 8 bytes: key, type, item size, and a 16-bit count of items. Twenty bytes of GPS5 at
 * size 20 make one item. Bodies here are multiples of 4 bytes, so no padding is added.
 */
function klv(key: string, type: string, size: number, ...body: Buffer[]): Buffer {
  const content = Buffer.concat(body);
  const head = Buffer.from(`${key}${type}\0\0\0`, "latin1");
  head.writeUInt8(size, 5);
  head.writeUInt16BE(content.length / size, 6);
  return Buffer.concat([head, content]);
}

// ---- Which source decides

const frames = (timescale: number, delta: number): Movie =>
  readMovie(
    bufferReader(movieFile({ tracks: [{ handler: "vide", timescale, stts: [[600, delta]] }] })),
  );
const media = parseMediaProbe('{"fps": 30}');
const clipXml = (captureFps: string, formatFps: string) =>
  parseClipXml(
    `<NonRealTimeMeta><VideoFrame captureFps="${captureFps}" formatFps="${formatFps}"/></NonRealTimeMeta>`,
  );

test("a measured rate that is no standard one stands above the framework's", () => {
  // One tick a frame at 31 ticks a second. 31 is 3.3 percent away from 30, more than the 2 percent
  // nameRate allows, so the measured fraction stands.
  const { video, conflicts } = composeFacts({ file: "/a.mov", media, movie: frames(31, 1) });
  expect(video.fps).toEqual({ num: 31, den: 1, from: ["stts"] });
  expect(conflicts).toEqual([
    "the frame durations read 31/1, which is no standard rate; the media framework reads 30/1",
  ]);
});

test.each<{ matrix: NonNullable<BoxTrack["matrix"]>; rotation: number }>([
  { matrix: [0, 1, -1, 0], rotation: 90 },
  { matrix: [0, -1, 1, 0], rotation: 270 },
])("a picture turned by $rotation degrees has its sides swapped", ({ matrix, rotation }) => {
  // The fixed fields of a video sample entry take 78 bytes, with the stored width at 24 and the
  // height at 26.
  const stored = Buffer.alloc(78);
  stored.writeUInt16BE(1920, 24);
  stored.writeUInt16BE(1080, 26);
  const track = { handler: "vide", matrix, entry: box("avc1", stored) };
  const movie = readMovie(bufferReader(movieFile({ tracks: [track] })));
  const { video } = composeFacts({ file: "/a.mov", movie });
  expect(video).toMatchObject({ width: 1080, height: 1920, size_from: "stsd", rotation });
});

test("a camera's own rate is written down where it differs", () => {
  const evidence = { file: "/a.mov", movie: frames(24_000, 1001), xml: clipXml("30p", "30p") };
  const { video, conflicts } = composeFacts(evidence);
  expect(video.fps).toEqual({ num: 24_000, den: 1001, from: ["stts"] });
  expect(conflicts).toEqual(["camera-xml:formatFps says 30/1; the file plays at 24000/1001"]);
});

test.each([
  { capture: "100p", format: "25p", intent: { kind: "slow-motion-in-camera", factor: 4 } },
  { capture: "25p", format: "50p", intent: { kind: "fast-motion-in-camera", factor: 2 } },
  { capture: "25.2p", format: "25p", intent: { kind: "real-time", factor: 1 } },
])("filmed at $capture for $format: $intent.kind", ({ capture, format, intent }) => {
  const { video } = composeFacts({ file: "/a.mp4", xml: clipXml(capture, format) });
  expect(video.playback_intent).toMatchObject(intent);
});

/**
 * Holds no fact but its protocol. Its presence is enough to make a +00:00 date count as the
 * camera's local clock.
 */
const maker: MakerMeta = {
  protocol: "cam.proto",
  model: null,
  serial: null,
  accel: null,
  gps: null,
};

test.each([
  {
    name: "a zone in the file",
    date: "2024-05-01T10:00:00+0200",
    time: { created_utc: "2024-05-01T08:00:00.000Z", confidence: "medium" },
  },
  {
    name: "a clock that only pretends to be UTC",
    date: "2024-05-01T10:00:00+00:00",
    maker,
    time: { created_utc: null, local: "2024-05-01T10:00:00", confidence: "camera-clock" },
  },
  {
    name: "the clock in the name",
    date: "yesterday",
    time: { local: "2026-09-13T08:14:22", from: "filename" },
  },
])("dates a clip by $name", ({ date, time, maker: made = null }) => {
  const detail = parseMediaDetail(JSON.stringify({ meta: [["creationdate", date]] }));
  // The name carries a clock in every case, yet it is used only when the metadata date cannot be
  // parsed.
  const file = "/DJI_20260913081422_0001_D.MP4";
  expect(composeFacts({ file, detail, maker: made }).time).toMatchObject(time);
});
