/*
 * Checks the clip metadata reader in two layers: whole XML texts go through `parseClipXml`, then
 * its rate, timecode, date and file name helpers get small tables of inputs. The whole-text tests
 * build on one sample, which later tests damage or push out of range without changing the
 * constant. The code under test takes text and returns records, so the tests need no files and no
 * order.
 */
import { expect, test } from "vitest";

import {
  isoWithOffset,
  ltcRate,
  MAX_CHARS,
  parseClipXml,
  parseLtcValue,
  rateOfText,
  sidecarNames,
} from "./camera-xml.ts";

/**
 * The sample holds the awkward forms on purpose: a prefixed element, an Item without a value
 * before the one that counts, a second gamma that must lose to the first, and single quotes with
 * spaces around the equals sign.
 */
const CLIP = `<?xml version="1.0" encoding="UTF-8"?>
<NonRealTimeMeta xmlns="urn:schemas-professionalDisc:nonRealTimeMeta:ver.2.00" lastUpdate="2024-05-04T18:02:33+02:00">
  <Duration value="1200"/>
  <LtcChangeTable tcFps="30" halfStep="true">
    <LtcChange frameCount="0" value="13101009" status="increment"/>
    <LtcChange frameCount="1199" value="12501009" status="end"/>
  </LtcChangeTable>
  <CreationDate value="2024-05-04T18:02:13+02:00"/>
  <VideoFormat>
    <VideoFrame videoCodec="AVC_3840_2160_HP@L51" captureFps="119.88p" formatFps="59.94p"/>
    <VideoLayout pixel="3840" numOfVerticalLine="2160" aspectRatio="16:9"/>
  </VideoFormat>
  <nrt:Device manufacturer="S&amp;Co" modelName="A-7" serialNo="4294967295"/>
  <AcquisitionRecord><Group name="CameraUnitMetadataSet">
    <Item name="CaptureGammaEquation"/>
    <Item name="CaptureGammaEquation" value="s-log3-cine"/>
    <Item name="CaptureGammaEquation" value="rec709"/>
    <Item name='CaptureColorPrimaries' value = 's-gamut3-cine'/>
  </Group></AcquisitionRecord>
</NonRealTimeMeta>`;

test("reads a camera's clip metadata", () => {
  // The timecode bytes 13 10 10 09 stand frames first, so they read backwards as 09:10:10:13. The
  // label rate 30 is half of the picture's 60 × 1000 / 1001, which makes it 30000/1001. The serial
  // 4294967295 counts as not set.
  expect(parseClipXml(CLIP)).toEqual({
    camera: { make: "S&Co", model: "A-7", serial: null },
    gamma: "s-log3-cine",
    primaries: "s-gamut3-cine",
    coding: null,
    capture_fps: { num: 120000, den: 1001, interlaced: false },
    format_fps: { num: 60000, den: 1001, interlaced: false },
    codec: "AVC_3840_2160_HP@L51",
    created: { utc: "2024-05-04T16:02:13.000Z", local: "2024-05-04T18:02:13", offset: "+02:00" },
    ltc: {
      tc: "09:10:10:13",
      h: 9,
      m: 10,
      s: 10,
      f: 13,
      drop: false,
      num: 30000,
      den: 1001,
      half_step: true,
    },
    duration_frames: 1200,
    width: 3840,
    height: 2160,
  });
});

test("a value that does not read costs only its own field", () => {
  // Each `replace` changes only the first match, so the search texts must stay unique up to their
  // target. Without `tcFps` there is no rate, and the whole `ltc` becomes null although its value
  // still reads.
  const damaged = CLIP.replace('"1200"', '"-5"')
    .replace("2024-05-04T18:02:13", "2024-02-31T18:02:13")
    .replace('tcFps="30"', "")
    .replace("A-7", "&#0;");
  expect(parseClipXml(damaged)).toMatchObject({
    camera: { make: "S&Co", model: null },
    duration_frames: null,
    created: null,
    ltc: null,
    width: 3840,
  });
});

test.each([
  { name: "other XML", text: "<fcpxml><NonRealTimeMetadata/></fcpxml>" },
  { name: "a start tag past the part that is read", text: " ".repeat(MAX_CHARS) + CLIP },
])("is not clip metadata: $name", ({ text }) => {
  expect(parseClipXml(text)).toBeNull();
});

test("reads hostile text in linear time", () => {
  // `repeat` drops the fraction of the count. The result stays below MAX_CHARS, so the scans meet
  // the full length.
  const many = (piece: string): string => piece.repeat(200_000 / piece.length);
  for (const content of [
    many("<Item"),
    many("<a:"),
    `<Item ${many("a")}>`,
    `<VideoFrame formatFps="25${many(" ")}x"/>`,
    `<CreationDate value="${many(" ")}x"/>`,
  ]) {
    // No time is measured: a pattern that backtracks would show as a test that hits the runner's
    // time limit.
    expect(parseClipXml(`<NonRealTimeMeta>${content}`)).toMatchObject({ format_fps: null });
  }
});

test.each([
  ["25p", { num: 25, den: 1, interlaced: false }],
  ["23.98p", { num: 24000, den: 1001, interlaced: false }],
  ["59.94i", { num: 30000, den: 1001, interlaced: true }],
  [" 50 I ", { num: 25, den: 1, interlaced: true }],
  ["12.5", { num: 25, den: 2, interlaced: false }],
  ["0p", null],
  ["0.0001", null],
  ["1001", null],
  ["25fps", null],
])("rate %j", (text, expected) => {
  expect(rateOfText(text)).toEqual(expected);
});

// In 0x52 the bit 0x40 marks drop-frame, and the remaining 0x12 reads as frame 12.
test.each([
  ["52101009", "09:10:10;12"],
  ["1A101009", null],
  ["13601009", null],
  ["13101024", null],
  ["1310100", null],
])("timecode value %s", (value, tc) => {
  expect(parseLtcValue(value)?.tc ?? null).toBe(tc);
});

test.each([
  { label: "24", picture: "23.98p", drop: false, expected: [24000, 1001] },
  { label: "30", picture: "59.94p", drop: false, expected: [30000, 1001] },
  { label: "25", picture: "50p", drop: false, expected: [25, 1] },
  { label: "30", picture: "30p", drop: true, expected: [30000, 1001] },
  { label: "25", picture: "25p", drop: true, expected: [25, 1] },
  { label: "29.97", picture: "25p", drop: false, expected: [30000, 1001] },
])("labels at $label run on a $picture picture (drop: $drop)", (row) => {
  const rate = ltcRate(rateOfText(row.label), rateOfText(row.picture), row.drop);
  expect([rate?.num, rate?.den]).toEqual(row.expected);
});

// Rounding .9996 would carry into the next second, so it is cut to .999. A leap second rolls over
// in `utc` but stays as written in `local`.
test.each([
  ["2018-08-28T09:15:11-05:00", "2018-08-28T14:15:11.000Z", "2018-08-28T09:15:11", "-05:00"],
  [
    "2018-08-28 09:15:11.9996+0530",
    "2018-08-28T03:45:11.999Z",
    "2018-08-28T09:15:11.999",
    "+05:30",
  ],
  ["2018-12-31T23:59:60Z", "2019-01-01T00:00:00.000Z", "2018-12-31T23:59:60", "+00:00"],
  ["2018-08-28T09:15:11", null, "2018-08-28T09:15:11", null],
])("date %s", (text, utc, local, offset) => {
  expect(isoWithOffset(text)).toEqual({ utc, local, offset });
});

test.each([
  "2023-02-29T10:00:00Z",
  "2018-13-01T10:00:00Z",
  "2018-08-28T24:00:00Z",
  "2018-08-28T09:15:11+15:00",
])("refuses the date %s", (text) => {
  expect(isoWithOffset(text)).toBeNull();
});

test("names a recording's sidecar", () => {
  expect(sidecarNames("C0004.MP4")).toEqual(["C0004M01.XML", "C0004M01.xml"]);
  expect(sidecarNames(".MP4")).toEqual([]);
});
