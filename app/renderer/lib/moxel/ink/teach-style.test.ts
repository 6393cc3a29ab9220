/*
 * Checks the rules that decide how a beat appears and where the body stands to point at something.
 * The first table sends beats through `contextFor` and then `styleFor`, so scene, lane and session
 * together settle the style. The rest call the mark, arm and placement functions directly with
 * plain coordinates. The placement test also feeds its result back into `pointPose` and
 * `drawnBody`, so a stand must agree with the arm's arc and the body's outline. The tests share
 * only a few constant beats.
 */
import { expect, test } from "vitest";
import { shape } from "#dev/test-kit/page/shape-beat.ts";
import { boxesIntersect } from "../../common/geometry.ts";
import type { MarkBeat } from "./mark-kit/index.ts";
import {
  ARC,
  asMark,
  contextFor,
  cursorBox,
  drawnBody,
  markMotion,
  pointPose,
  type ShownBeat,
  standBeside,
  styleFor,
} from "./teach-style.ts";

const ring = shape("circle", [100, 100], [130, 100]);
const far = shape("circle", [700, 500], [730, 500]);
/**
 * The ring's lower edge is at y 130 and this box starts at y 140; a gap of 10 is within the 24
 * that counts as near.
 */
const button: ShownBeat = { kind: "target", bounds: { x: 90, y: 140, w: 60, h: 24 } };
const text: ShownBeat = { kind: "text" };
/**
 * A placeholder makes the scene grounded but adds no box, so nearness cannot be measured and free
 * shapes other than sketches fall back to marks.
 */
const unseen: MarkBeat = { ...ring, __unresolvedPlaceholder: true };

test.each<{
  said: string;
  beat: ShownBeat;
  scene?: ShownBeat[];
  lane?: string;
  session?: true;
  style: string;
}>([
  { said: "a point at nothing", beat: { kind: "point", none: true }, lane: "teach", style: "none" },
  {
    said: "a point in a lesson",
    beat: { kind: "point", x: 4, y: 4, label: "" },
    lane: "teach",
    style: "marks",
  },
  { said: "a lesson's words", beat: text, lane: "teach", style: "pen" },
  { said: "those of a drawn lesson", beat: text, lane: "teach-draw", style: "pen" },
  { said: "the same while guiding", beat: text, lane: "teach", session: true, style: "marks" },
  { said: "the same in a chat", beat: text, lane: "chat", style: "marks" },
  { said: "a ring by a control", beat: ring, scene: [button], lane: "teach", style: "marks" },
  { said: "a ring far from it", beat: far, scene: [button], lane: "teach", style: "pen" },
  {
    said: "a ring while a control is still looked for",
    beat: far,
    scene: [unseen],
    lane: "teach",
    style: "marks",
  },
  {
    said: "a sketch there",
    beat: shape("sketch", [0, 0], [90, 90]),
    scene: [unseen],
    lane: "teach",
    style: "pen",
  },
  { said: "three shapes and no lane", beat: ring, scene: [ring, far], style: "pen" },
  { said: "two shapes and no lane", beat: ring, scene: [far], style: "marks" },
])("$said: $style", ({ beat, scene = [], lane, session, style }) => {
  const info = { ...(lane ? { lane } : {}), ...(session ? { session } : {}) };
  // The beat counts as part of its own scene: ring, far and ring make three free shapes, enough to
  // infer the teach lane, while far and ring stay at two.
  expect(styleFor(beat, contextFor([...scene, beat], info))).toBe(style);
});

test.each([
  { said: "a box", drawn: shape("rect", [10, 10], [110, 50]), becomes: { mark: "box", rx: 20 } },
  { said: "a flat box", drawn: shape("rect", [10, 10], [110, 10]), becomes: null },
  { said: "a point of a circle", drawn: shape("circle", [5, 5], [5, 5]), becomes: null },
  { said: "a sketch", drawn: shape("sketch", [0, 0], [9, 9]), becomes: null },
  {
    said: "a triangle",
    drawn: { ...shape("polygon", [0, 0], [9, 0], [0, 9]), color: "navy" as const },
    becomes: { shape: "path", mark: "underline", coords: { length: 4 } },
  },
  {
    said: "a curve with a point too many",
    drawn: shape("curve", [0, 0], [0, 9], [9, 9], [9, 0], [5, 5]),
    becomes: { shape: "path", coords: { length: 13 } },
  },
])("$said as a mark", ({ drawn, becomes }) => {
  // The 100 by 40 box gets half its shorter side as radius, 20. The triangle repeats its first
  // point, giving 4. The curve gives its start plus 12 samples, and the fifth point, which
  // completes no piece, is dropped.
  const mark = asMark(drawn);
  if (!becomes) {
    expect(mark).toBeNull();
    return;
  }
  expect(mark).toMatchObject({ ...becomes, crisp: true, handles: [] });
  expect(mark).not.toHaveProperty("color");
});

test("each kind has its own entrance, is instant under reduced motion, and never uses the pencil", () => {
  // The lookup goes through the mark name, but the returned `kind` stays the one passed in.
  expect(markMotion("circle")).toMatchObject({ kind: "circle", draw: "sweep", pencil: false });
  expect(markMotion("badge")).toMatchObject({ draw: "pop", scaleFrom: 0.4 });
  expect(markMotion("snip", { reduceMotion: true })).toMatchObject({ draw: "fade", ms: 0 });
});

test("turns the nearer arm toward a target, as far as it goes", () => {
  const body = { x: -14, y: 0, w: 162, h: 164 }; // glyph units
  expect(pointPose(body, { x: 94.2, y: 216 })).toMatchObject({ side: "r", shoulderDeg: 0 });
  expect(pointPose(body, { x: 85.6, y: 300 })?.shoulderDeg).toBeCloseTo(4.5, 1);
  // On a tie the right arm is used, since the left must be strictly nearer.
  expect(pointPose(body, { x: 62, y: 300 })?.side).toBe("r");
  const left = pointPose(body, { x: -400, y: 108, w: 20, h: 0 });
  expect(left).toMatchObject({ side: "l", clamped: false });
  expect(left?.tip.x).toBeCloseTo(38.4 - 20.7, 0);
  // Straight overhead is outside the arc, so the turn stops at the nearer end, -108 rather than
  // 24.
  expect(pointPose(body, { x: 62, y: -300 })).toMatchObject({
    clamped: true,
    shoulderDeg: ARC.r[0],
  });
});

test("Moxel stands beside a target: on screen, off words, and within reach", () => {
  const viewBox = { w: 1440, h: 900 };
  const thing = { x: 700, y: 400, w: 100, h: 30 };
  const from = { x: 1300, y: 420 };
  const right = standBeside(thing, { viewBox, from });
  expect(right?.side).toBe("right");
  const words = [
    { x: 805, y: 300, w: 500, h: 230 },
    { x: 650, y: 330, w: 200, h: 50 },
  ];
  // The place below is free and nearer to `from`, but the arm cannot point up from there, which
  // adds 1e6 to its distance.
  const left = standBeside(thing, { viewBox, from, placed: words });
  expect(left?.side).toBe("left");
  expect(pointPose(left?.box ?? null, thing)?.clamped).toBe(false);

  const corner = { x: 1400, y: 870, w: 36, h: 26 };
  const near = standBeside(corner, { viewBox, from });
  const body = drawnBody(near?.nib);
  // A missing stand fails here too, because null is not false.
  expect(body && boxesIntersect(body, corner)).toBe(false);
  expect((near?.box.x ?? 0) + (near?.box.w ?? 0)).toBeLessThan(1440);
  expect(standBeside(thing, { viewBox, placed: [{ x: 0, y: 0, ...viewBox }] })).toBeNull();
});

test("positions the cursor's frame from the nib", () => {
  expect(cursorBox({ x: 100, y: 100 })).toMatchObject({ x: expect.closeTo(47.6), w: 64.8 });
  expect(cursorBox({ x: NaN, y: 0 })).toBeNull();
});
