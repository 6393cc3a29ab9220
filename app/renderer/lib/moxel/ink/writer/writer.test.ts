/*
 * Checks the writer from bare geometry up to playback. The arm and the outline are tested alone
 * with fixed coordinates. The later tests build a plan first and then a body from it, mostly
 * through `written`, while the ellipse supplies its own stroke. The last test plays such a plan
 * and judges it by what the callbacks received.
 */
import { createFrames } from "#dev/test-kit/page/frames.ts";
import { expect, test } from "vitest";
import { inkWidths, layout } from "../handwriting/index.ts";
import { body, bodySpans, inBody, plan, play, pose, tipOf } from "./index.ts";

test("the pencil's tip lies on any place within reach, and as near as it can beyond", () => {
  for (const [x, y] of [
    [10, 115],
    [20, 130],
    [38, 140],
    [5, 100],
  ] as const) {
    const { arm, hand, pulled } = pose(x, y);
    const tip = tipOf(arm, hand);
    expect(Math.hypot(tip.x - x, tip.y - y)).toBeLessThan(1e-6);
    expect(pulled).toBeCloseTo(0);
  }
  expect(pose(-100, 108).pulled).toBeGreaterThan(90);
  // The sign of `pulled` tells two misses apart: large and positive for a place far out, negative
  // here.
  expect(pose(38.4, 108).pulled).toBeLessThan(0);
});

test("the elbow keeps its side from one frame to the next", () => {
  let before = pose(4, 120);
  for (let i = 1; i <= 60; i++) {
    // Each pose receives the one before it, so the chain must run in order; a flip of the elbow
    // would show as a jump in the arm's angle.
    const next = pose(4 + i / 4, 120 + 12 * Math.sin(i / 9), before);
    expect(Math.abs(next.arm - before.arm)).toBeLessThan(15);
    before = next;
  }
});

test("the outline has round corners, and one span where its parts meet", () => {
  expect(bodySpans(70)).toEqual([[8.75, 115.26]]);
  expect(bodySpans(120)).toEqual([[41.05, expect.closeTo(82.95)]]);
  expect(bodySpans(62, 0, true)).toEqual([[28, 138]]);
  expect(inBody(13.99, 28)).toBe(false);
  // The head's top is at 28, so y 25 lies 3 units above it: a pad of 2.9 falls short and 3.1 takes
  // it in.
  expect([inBody(62, 25, 2.9), inBody(62, 25, 3.1)]).toEqual([false, true]);
  expect(inBody(117, 128)).toBe(false);
});

function written(text: string, k = 1) {
  const note = layout(text, { x: 500, y: 500, size: 22 * k, maxWidth: 300 * k, maxLines: 6 });
  if (!note.ok) throw new Error(`no ${note.missing.join(" ")}`);
  const strokes = note.strokes.map((stroke) => ({
    ...stroke,
    widths: inkWidths(stroke.pts, note.pen, k),
  }));
  // `settle` puts a wait before the first stroke, and `settleFromRest` in `play` has an effect
  // only when the plan opens with one.
  const timeline = plan({ ...note, strokes }, { k, settle: true });
  return { timeline, character: body(timeline, { k }) };
}

test("writes a short line in one smooth pass at one height, with the pencil on the ink and the body off it", () => {
  const { timeline, character } = written("share it here", 2);
  const moments = Array.from({ length: Math.floor(timeline.T / 16) }, (_, i) => i * 16);
  // Rounding to a tenth of a pixel keeps floating-point noise from counting as a second height.
  const heights = new Set(moments.map((ms) => Math.round(character.at(ms).y * 10)));
  expect(heights.size).toBe(1);
  expect(character.covers).toBe(false);
  expect(moments.filter((ms) => character.hits(ms).length > 0)).toEqual([]);
  let before = character.at(0).x;
  for (const ms of moments) {
    const { tip, nib } = character.pose(ms);
    if (nib.down) expect(Math.hypot(tip.x - nib.x, tip.y - nib.y)).toBeLessThan(0.01);
    const { x } = character.at(ms);
    expect(Math.abs(x - before)).toBeLessThan(8);
    before = x;
  }
  const span = character.span();
  expect(span.x0).toBeGreaterThan(500);
});

test("a long text ends in good time: its ink hurries first, and its pauses keep more than half", () => {
  const short = written("a nib").timeline;
  const long = written(
    "why the square on the long side is as large as both of the others",
  ).timeline;
  const rests = ({ segs }: typeof short) =>
    Math.max(...segs.flatMap(({ kind, t0, t1 }) => (kind === "wait" ? [t1 - t0] : [])));
  expect(rests(short)).toBeCloseTo(280);
  expect(rests(long)).toBeGreaterThanOrEqual(0.55 * 280);
  // Pauses shrink only once the ink has reached `PACE_MAX`, so a value under 280 shows that the
  // ink gave way first. The settling wait is not scaled by the share, so it must be under 280 too.
  expect(rests(long)).toBeLessThan(280);
  expect(short.T).toBeLessThan(6000);
});

test("glides softly along while drawing a shape", () => {
  const pts = Array.from({ length: 361 }, (_, i): [number, number] => {
    const angle = (i * Math.PI) / 180;
    return [600 + 90 * Math.cos(angle), 400 + 60 * Math.sin(angle)];
  });
  // A single stroke without `settle` gives one ink segment, so the nib is down for the whole
  // timeline.
  const timeline = plan(
    { strokes: [{ pts, line: 0, word: 0, g: 0 }], lines: 1, pen: 0 },
    { pace: 1 },
  );
  const character = body(timeline, { soft: true, search: false });
  for (let ms = 0; ms < timeline.T; ms += 16) {
    const { tip, nib } = character.pose(ms);
    expect(Math.hypot(tip.x - nib.x, tip.y - nib.y)).toBeLessThan(0.5);
    const [here, next] = [character.at(ms), character.at(ms + 16)];
    expect(Math.hypot(next.x - here.x, next.y - here.y)).toBeLessThan(10);
  }
});

test.each([
  { said: "on slow frames", how: createFrames(400), end: "done", whole: true },
  { said: "under reduced motion", how: { reduceMotion: true }, end: "done", whole: true },
  {
    said: "when the scene goes at once",
    how: { ...createFrames(), alive: () => false },
    end: "gone",
    whole: false,
  },
])("$said every stroke is whole at the end: $whole", async ({ how, end, whole }) => {
  const { timeline, character } = written("it is");
  const inked = new Map<number, number>();
  let at = { x: 0, y: 0 };
  const ended = await play({
    ...how,
    plan: timeline,
    body: character,
    settleFromRest: true,
    // The map keeps the last length given for each stroke, so a stroke that was cut short or never
    // inked fails the comparison with `L`.
    ink: (i, s) => inked.set(i, s),
    pose: () => {},
    place(x, y) {
      at = { x, y };
    },
  });
  expect(ended).toBe(end);
  const isWhole = timeline.strokes.every(({ L }, i) => inked.get(i) === L);
  expect(isWhole).toBe(whole);
  if (whole) expect(at).toEqual(character.at(timeline.T));
});
