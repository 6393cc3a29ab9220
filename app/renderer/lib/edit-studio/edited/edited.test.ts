import { expect, test } from "vitest";
import type { RenderSpecWire } from "#main/shared/render-spec-wire.ts";
import { createPicturePlan } from "#page/lib/render-engine/plan.ts";
import { readSpec } from "#page/lib/render-engine/spec/index.ts";
import { EditStudioEdited } from "./index.ts";
import { percentAt } from "./ruler.ts";

const { fromSpec, clipAt, zoomAt, captionAt, titlesAt, cutsOf, timecodeOf, fpsOf, ticksOf } =
  EditStudioEdited;
const span = (start: number, end: number) => ({ start, end });
const style = { font: "Futura", face: "Bold", size_pct: 6, color: "#FFFFFF" };

/** Ten seconds in three clips, with a smooth and a constant punch-in. */
const SPEC: RenderSpecWire = {
  v: 1,
  output: { file: "/m.mp4", container: "mp4", codec: "h264", width: 1920, height: 1080 },
  rate: { num: 25, den: 1 },
  duration: 250,
  media: [
    { id: "camera", file: "/c.mov", kind: "video" },
    { id: "song", file: "/s.m4a", kind: "audio" },
    { id: "mark", file: "/l.png", kind: "image" },
  ],
  video: [
    { media: "camera", seq: span(0, 100), src: span(50, 150) },
    {
      media: "camera",
      seq: span(100, 200),
      src: span(200, 300),
      zoom: {
        keys: [
          { frame: 200, scale: 1 },
          { frame: 212, scale: 1.2 },
        ],
        anchor: { x: 0.4, y: 0.3 },
      },
    },
    {
      media: "camera",
      seq: span(200, 250),
      src: span(400, 450),
      zoom: { constant: 1.1 },
      layout: { crop: { x: 0.25, y: 0, w: 0.5, h: 1 }, fit: "fit" },
    },
  ],
  overlays: [{ media: "camera", seq: span(120, 170), src: span(0, 50), place: "full" }],
  audio: [{ media: "camera", seq: span(0, 250), src: span(50, 300) }],
  music: { media: "song", seq: span(0, 250), duck: [{ seq: span(25, 50), ramp: 5, db: -8 }] },
  captions: {
    look: { ...style, place: { edge: "bottom", pct: 8 } },
    cues: [
      {
        seq: span(10, 40),
        text: "It’s like\nglass",
        words: [
          { seq: span(10, 20), text: "It’s" },
          { seq: span(20, 40), text: "glass" },
        ],
      },
      { seq: span(50, 80), text: "No words" },
    ],
  },
  titles: [
    {
      seq: span(0, 75),
      kind: "lower-third",
      text: "Ana Ruiz",
      sub: "Guide",
      style: { ...style, place: { x: 0.1, y: 0.8 } },
    },
  ],
  chapters: [
    { start: 0, name: "The lake" },
    { start: 125, name: "The forest" },
  ],
  logo: { media: "mark", corner: "top-right", width_pct: 10, opacity: 0.9 },
};
const layout = fromSpec(SPEC, { picture: { width: 400, height: 200 } });

test("lays a render spec out on its tracks", () => {
  expect(layout).toMatchObject({
    ok: true,
    seconds: 10,
    cuts: 2,
    punches: 2,
    logo: { box: { x: 89.375, y: 5, w: 5.625, h: 5 } },
  });
  const bars = Object.values(layout.tracks).map((items) =>
    items.map(({ label, at }: { label: string; at: string }) => `${label} ${at}`.trim()),
  );
  expect(bars).toEqual([
    ["The lake 0:00 to 0:05", "Ana Ruiz\nGuide 0:00 to 0:03", "The forest 0:05 to 0:10"],
    ["It’s like glass 0:00 to 0:02", "No words 0:02 to 0:03"],
    ["Cutaway 0:05 to 0:07"],
    ["0:00 to 0:04", "0:04 to 0:08", "0:08 to 0:10"],
    ["0:00 to 0:10"],
    ["Your song 0:00 to 0:10"],
  ]);
  expect(layout.tracks.video.slice(1)).toMatchObject([
    { punch: true },
    { crop: { x: 0.25 }, barred: true },
  ]);
  expect(layout.tracks.music[0]?.dips).toEqual([{ from: 10, to: 20 }]);
});

test("plays and zooms what the export draws at every frame", () => {
  const plan = createPicturePlan(readSpec(JSON.stringify(SPEC)));
  for (let frame = 0; frame < 250; frame++) {
    const [drawn] = plan.frame(frame).spine;
    expect(clipAt(layout, frame)).toMatchObject({ index: drawn?.clip, media: "camera" });
    expect(clipAt(layout, frame)?.source_s).toBeCloseTo((drawn?.srcFrame ?? NaN) / 25, 6);
    expect(Math.abs(zoomAt(layout, frame).scale - (drawn?.scale ?? NaN))).toBeLessThan(0.01);
  }
  expect(zoomAt(layout, 150).anchor).toEqual({ x: 0.4, y: 0.3 });
  expect(clipAt(layout, 999)).toEqual(clipAt(layout, 249));
  expect(cutsOf(layout)).toEqual([0, 100, 200]);
});

test("shows the caption with the word being said, and titles without the chapters", () => {
  expect(captionAt(layout, 20)).toEqual({
    text: "It’s like\nglass",
    words: [
      { text: "It’s", lit: false },
      { text: "glass", lit: true },
    ],
  });
  expect(captionAt(layout, 45)).toBeNull();
  expect(captionAt(layout, 50)?.words).toEqual([{ text: "No words", lit: false }]);
  expect(titlesAt(layout, 0)).toEqual([{ kind: "lower-third", text: "Ana Ruiz\nGuide" }]);
  expect(titlesAt(layout, 130)).toEqual([]);
});

test("leaves out what can't be placed, and cuts what runs past the end", () => {
  const clip = (start: number, end: number) => ({ media: "a", seq: span(start, end) });
  const partial = fromSpec({
    ...SPEC,
    video: [clip(5, 100), clip(90, 120), clip(100, 400), clip(300, 500), clip(9, 3), clip(1.5, 4)],
    music: { pieces: [{ seq: span(200, 240) }, { seq: span(0, 90) }] },
    logo: { ...SPEC.logo, media: "song" },
  });
  expect(partial.tracks.video.map(({ start, end }) => [start, end])).toEqual([
    [5, 100],
    [100, 250],
  ]);
  expect(clipAt(partial, 0)).toBeNull();
  expect(partial.tracks.music).toMatchObject([{ label: "Your loops", start: 0, end: 240 }]);
  expect(partial.logo).toBeNull();
});

test.each([
  null,
  { ...SPEC, rate: { num: 25 } },
  { ...SPEC, duration: 0 },
  { ...SPEC, video: [] },
  { ...SPEC, output: {} },
])("a spec that can't be laid out has no answers (%#)", (spec) => {
  const unread = fromSpec(spec);
  expect(unread.ok).toBe(false);
  expect([clipAt(unread, 0), captionAt(unread, 0), titlesAt(unread, 0), cutsOf(unread)]).toEqual([
    null,
    null,
    [],
    [],
  ]);
  expect(zoomAt(unread, 0).scale).toBe(1);
});

test.each([
  { frame: 1234, rate: { num: 25, den: 1 }, expected: "00:00:49:09" },
  { frame: 1234, rate: null, expected: "00:00:49:09" },
  { frame: -5, rate: { num: 25, den: 1 }, expected: "00:00:00:00" },
  { frame: 108_030, rate: { num: 30_000, den: 1001 }, expected: "01:00:01:00" },
])("timecode of frame $frame: $expected", ({ frame, rate, expected }) => {
  expect(timecodeOf(frame, fpsOf(rate))).toBe(expected);
});

test("each frame of a three-hour movie has its own place", () => {
  const frames = 3 * 3600 * 30;
  const places = [0, 1, 2, frames / 2, frames / 2 + 1, frames - 1, frames].map((frame) =>
    percentAt(frame, frames),
  );
  expect(new Set(places).size).toBe(7);
  expect(percentAt(1, 3)).toBe(33.33);
});

test.each([
  { seconds: 95, count: 7, last: { label: "1:30", pct: 94.74 } },
  { seconds: 16, count: 8, last: { label: "0:14", pct: 87.5 } },
  { seconds: 17, count: 4, last: { label: "0:15", pct: 88.24 } },
  { seconds: 0.5, count: 1, last: { label: "0:00", pct: 0 } },
  { seconds: 3725, count: 7, last: { label: "1:00:00", pct: 96.64 } },
  { seconds: 36_000, count: 10, last: { label: "9:00:00", pct: 90 } },
  { seconds: 0, count: 0, last: undefined },
])("the ruler of $seconds seconds has $count marks", ({ seconds, count, last }) => {
  const ticks = ticksOf(seconds);
  expect(ticks).toHaveLength(count);
  expect(ticks.at(-1)).toEqual(last);
});

test.each([
  {
    output: { width: 1080, height: 1920 },
    logo: { corner: "bottom-left", width_pct: 20 },
    box: { x: 6, y: 53.75, w: 20, h: 11.25 },
  },
  {
    output: { width: 1920, height: 1080 },
    logo: { corner: "bottom-right", size: "medium" },
    box: { x: 77, y: 63, w: 18, h: 32 },
  },
  {
    output: { width: 1080, height: 1800 },
    logo: { corner: "bottom-left", width_pct: 20 },
    box: { x: 5, y: 83, w: 20, h: 12 },
  },
  { output: { width: 1080, height: 1800 }, logo: { corner: "center", width_pct: 20 }, box: null },
])("the logo $logo stands at $box", ({ output, logo, box }) => {
  expect(EditStudioEdited.logoBoxOf(output, null, logo)).toEqual(box);
});
