/*
 * Checks what a picture plan shows at single frames: which clips and source frames, how strongly
 * they are mixed, how dark the picture is, and which cutaways lie on top. Most cases build a plan
 * from a small spec through `planOf` and ask for frames on both sides of a border, where an error
 * of one frame would show. The zoom and pan rules are also tested directly, without a plan.
 */
import { describe, expect, test } from "vitest";
import { createPicturePlan, ease, panFor, zoomAt } from "./plan.ts";
import type { Cutaway, SpineClip, Transition, Zoom } from "./spec/types.ts";

/**
 * The source span has the same length as the sequence span, so clips run at normal speed.
 */
const clip = (start: number, end: number, from: number): SpineClip => ({
  media: "m1",
  seq: { start, end },
  src: { start: from, end: from + end - start },
  zoom: null,
  layout: null,
});

/**
 * By default two clips meet at frame 100. Frame n shows source frame n + 50 in the first and n +
 * 400 in the second.
 */
function planOf({
  transitions = [],
  overlays = [],
  fades = null,
  video = [clip(0, 100, 50), clip(100, 200, 500)],
}: {
  transitions?: Transition[];
  overlays?: Cutaway[];
  fades?: { inFrames: number; outFrames: number } | null;
  video?: SpineClip[];
}) {
  return createPicturePlan({ video, transitions, overlays, fades, duration: 200 });
}

const round = (value: number) => Math.round(value * 1000) / 1000;

describe("a dissolve", () => {
  const plan = planOf({ transitions: [{ at: 100, kind: "dissolve", frames: 10 }] });
  const shown = (n: number) =>
    plan
      .frame(n)
      .spine.map(({ clip: index, srcFrame, weight }) => [index, srcFrame, round(weight)]);

  // Ten frames around the cut at 100 make the window 95 to 104. The weight is taken at the middle
  // of a frame: 0.5 / 10 at frame 95 and 9.5 / 10 at 104. The incoming clip starts at source 500,
  // so at frame 95 it borrows source frame 495.
  test.each([
    { frame: 94, spine: [[0, 144, 1]] },
    {
      frame: 95,
      spine: [
        [0, 145, 1],
        [1, 495, 0.05],
      ],
    },
    {
      frame: 104,
      spine: [
        [0, 154, 1],
        [1, 504, 0.95],
      ],
    },
    { frame: 105, spine: [[1, 505, 1]] },
  ])("shows $spine at frame $frame", ({ frame, spine }) => {
    expect(shown(frame)).toEqual(spine);
  });

  // Nine frames split into four before the cut and five after it, so the outgoing clip runs on for
  // five.
  test("borrows the longer half from the clip before the cut", () => {
    const odd = planOf({ transitions: [{ at: 100, kind: "dissolve", frames: 9 }] });
    expect([odd.handles(0), odd.handles(1)]).toEqual([
      { before: 0, after: 5 },
      { before: 4, after: 0 },
    ]);
  });

  // A dissolve needs a clip on both sides, and frames 0 and 200 have one at most.
  test("does nothing at the movie's ends", () => {
    const ends = planOf({
      transitions: [0, 200].map((at) => ({ at, kind: "dissolve" as const, frames: 10 })),
    });
    expect(ends.frame(0).spine).toHaveLength(1);
    expect(ends.handles(0).before + ends.handles(1).after).toBe(0);
  });

  test("holds a clip's zoom on the frames that it borrows", () => {
    const zoom: Zoom = {
      keys: [
        { frame: 500, scale: 2, linear: true, anchor: null },
        { frame: 599, scale: 1, linear: true, anchor: null },
      ],
      anchor: null,
      constant: null,
    };
    const { spine } = planOf({
      video: [clip(0, 100, 50), { ...clip(100, 200, 500), zoom }],
      transitions: [{ at: 100, kind: "dissolve", frames: 10 }],
    }).frame(95);
    // Source frame 495 lies before the clip, so the zoom is read at its first frame, 500, where
    // the scale is 2.
    expect(spine[1]).toMatchObject({ srcFrame: 495, scale: 2, track: 1 });
  });
});

// Both frames next to the cut are black when the dip has two frames or more. A dip of one frame
// has its window at 100 alone, so frame 99 stays at full level.
test.each([
  { frames: 10, from: 95, levels: [0.8, 0.6, 0.4, 0.2, 0, 0, 0.2, 0.4, 0.6, 0.8, 1] },
  { frames: 2, from: 98, levels: [1, 0, 0, 1] },
  { frames: 1, from: 99, levels: [1, 0, 1] },
])("a dip of $frames frames has the levels $levels", ({ frames, from, levels }) => {
  const plan = planOf({ transitions: [{ at: 100, kind: "black", frames }] });
  expect(levels.map((_, index) => round(plan.frame(from + index).level))).toEqual(levels);
});

test("the movie fades from and to black", () => {
  const plan = planOf({ fades: { inFrames: 10, outFrames: 10 } });
  // The last frame is 199, so the fade out reaches 0 there: frame 190 has (199 - 190) / 10.
  const levels = [0, 9, 10, 189, 190, 199].map((n) => round(plan.frame(n).level));
  expect(levels).toEqual([0, 0.9, 1, 1, 0.9, 0]);
});

test("overlapping cutaways never share a track", () => {
  const overlays = [
    [10, 20],
    [15, 25],
    [20, 30],
  ].map(([start = 0, end = 0]): Cutaway => ({
    media: "m2",
    seq: { start, end },
    src: { start: 7, end: 99 },
    place: { kind: "full" },
  }));
  const plan = planOf({ overlays });
  // The third cutaway starts at 20, just where the first ends, and takes over its track. An end is
  // exclusive, so the two do not overlap.
  expect([plan.overlayTracks, plan.overlayTrackCount]).toEqual([[0, 1, 0], 2]);
  expect(plan.frame(22).overlays).toEqual([
    { overlay: 1, track: 1, srcFrame: 14 },
    { overlay: 2, track: 0, srcFrame: 9 },
  ]);
});

// Halfway, easing and a straight line agree: 1 + 0.5 * 0.5 = 1.25. Outside the keys the nearest
// one holds, and `constant` does not count while there are keys.
test.each([
  { linear: false, frame: 105, scale: 1.25 },
  { linear: true, frame: 104, scale: 1.2 },
  { linear: false, frame: 99, scale: 1 },
  { linear: false, frame: 111, scale: 1.5 },
])("a zoom has the scale $scale at frame $frame", ({ linear, frame, scale }) => {
  const keys = [
    { frame: 100, scale: 1, linear, anchor: null },
    { frame: 110, scale: 1.5, linear: false, anchor: null },
  ];
  expect(round(zoomAt({ keys, anchor: null, constant: 3 }, frame).scale)).toBe(scale);
  expect(ease(0.25)).toBeLessThan(0.25);
});

// A pan is limited to (scale - 1) / 2. For the corner at scale 2, centring would take (0.5 - 0) *
// 2 = 1, which is cut to 0.5.
test.each([
  { anchor: { x: 0, y: 0 }, scale: 2, pan: { x: 0.5, y: 0.5 } },
  { anchor: { x: 0, y: 0.5 }, scale: 1.2, pan: { x: 0.1, y: 0 } },
  { anchor: { x: 1, y: 1 }, scale: 1, pan: { x: 0, y: 0 } },
])("a picture pushed in on $anchor by $scale pans by $pan", ({ anchor, scale, pan }) => {
  const { x, y } = panFor(anchor, scale);
  expect({ x: round(x), y: round(y) }).toEqual(pan);
});
