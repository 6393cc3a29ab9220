/*
 * Plays runs, flights, pen strokes, lettering and marks on frames and a clock from the test kit,
 * so durations can be checked as numbers. Plain objects and spies stand in for the page: they
 * record where the nib goes, how the arm turns and what is painted. Several tests depend on the
 * order of these records, such as an arm raised before the paint. Scenes that are cleared,
 * cancelled or shown with reduced motion are covered beside the normal course.
 */
import { createFrames } from "#dev/test-kit/page/frames.ts";
import { expect, test, vi } from "vitest";
import type { Box } from "#page/lib/common/geometry.ts";
import { markFor, type MarkBeat } from "../mark-kit/index.ts";
import { pathOfPoints, type Place } from "../motion.ts";
import { drawnBody, pointPose } from "../teach-style.ts";
import { cursorLife, fly, type Life, markBox, run, showMark, trace, writePlan } from "./index.ts";
import { penPlan } from "./pen.ts";

test("a run ends at once when its scene is gone or it has no time, and outlives a broken frame", async () => {
  const end = vi.fn();
  const step = vi.fn();
  expect(await run({ ...createFrames(), total: 100, step, end, alive: () => false })).toBe("gone");
  expect(await run({ ...createFrames(), total: 100, step, end, cancelIf: () => true })).toBe(
    "cancelled",
  );
  // Both exits are tested before the first step, so neither callback has run, not even end.
  expect([step, end].map((fn) => fn.mock.calls.length)).toEqual([0, 0]);
  // A total of NaN counts as 0, so the first tick already calls end and no step happens.
  expect(await run({ ...createFrames(), total: NaN, step, end })).toBe("done");
  expect([step, end].map((fn) => fn.mock.calls.length)).toEqual([0, 1]);
  step.mockImplementation(() => {
    throw new Error("a broken frame");
  });
  expect(await run({ ...createFrames(), total: 100, step, end })).toBe("done");
  // Steps come at 0 ms and at each later frame short of 100 ms. The throw is contained within its
  // frame, so the next one is still requested.
  expect(step).toHaveBeenCalledTimes(6);
});

test("Moxel looks before leaving, lands exactly and dips; a cancelled flight stops in place", async () => {
  const places: Place[] = [];
  const place = (x: number, y: number) => places.push({ x, y });
  const life = { look: vi.fn(), gesture: vi.fn() };
  // With k at 2 the 600 px are 300 points, the unit in which the flight is timed.
  const way = { from: { x: 0, y: 0 }, to: { x: 600, y: 0 }, k: 2, W: 30, place, life };
  const frames = createFrames();
  expect(await fly({ ...frames, ...way })).toBe("done");
  expect(frames.now()).toBeGreaterThan(690);
  expect(frames.now()).toBeLessThan(710);
  // During the eye lead the flight is sampled at time 0, which keeps Moxel at the start.
  expect(places.slice(0, 9).every(({ x }) => x === 0)).toBe(true);
  expect(places.at(-1)).toEqual({ x: 600, y: 0 });
  // The look outlasts the move: about 692 ms of lead and flight plus 200 ms of lingering make 892.
  expect(life.look).toHaveBeenCalledWith(2.2, 0, expect.closeTo(892, -1));
  expect(life.gesture).toHaveBeenCalledWith("land");

  places.length = 0;
  // The count starts from the list emptied above. cancelIf is asked before each step, so no 21st
  // place is recorded, and end, with its landing gesture, is skipped.
  const half = { ...createFrames(), ...way, cancelIf: () => places.length === 20 };
  expect(await fly(half)).toBe("cancelled");
  expect(places.at(-1)?.x).toBeLessThan(600);
  expect(life.gesture).toHaveBeenCalledTimes(1);
  await fly({ ...way, reduceMotion: true });
  expect(places.at(-1)).toEqual({ x: 600, y: 0 });
});

const drawn = (...points: [number, number][]) => ({
  el: { ...pathOfPoints(points), style: { strokeDasharray: "", visibility: "hidden" } },
});

test("the pen settles, draws, lifts and hops; a stroke that can't be measured still shows whole", async () => {
  const one = drawn([0, 0], [100, 0]);
  // It starts 40 px below the end of the first stroke, so the lift is followed by a hop.
  const two = drawn([100, 40], [0, 40]);
  const kinds = penPlan([one, two], { settle: true }).segs.map(({ kind }) => kind);
  expect(kinds).toEqual(["wait", "ink", "wait", "hop", "ink"]);

  // Without a measurable length the stroke gets an ink segment of 0 ms and leaves the pen's last
  // end as it was. The hop to the third stroke therefore still starts from the first one's end.
  const broken = drawn([5, 5]);
  broken.el.getTotalLength = () => {
    throw new Error("not in the page");
  };
  const nib: Place[] = [];
  const done = vi.fn();
  const place = (x: number, y: number) => nib.push({ x, y });
  const strokes = [one, broken, two];
  expect(await trace(strokes, { ...createFrames(), place, done })).toEqual({ x: 0, y: 40 });
  // Each frame goes over all the strokes completed so far, yet done must hear of each just once
  // and in drawing order.
  expect(done.mock.calls.flat()).toEqual(strokes);
  expect(strokes.map(({ el }) => el.style)).toEqual(
    strokes.map(() => ({ strokeDasharray: "1 0", visibility: "visible" })),
  );
  expect(nib.some(({ x, y }) => x > 40 && x < 60 && Math.abs(y) < 1)).toBe(true);
});

test("a line of type rests between letters and words, and a long one hurries its ink alone", () => {
  const line = (text: string) => Array.from(text, (ch, i) => ({ ch, x0: 10 * i, x1: 10 * i + 8 }));
  const rests = ({ steps }: ReturnType<typeof writePlan>) =>
    steps.filter(({ kind }) => kind === "wait").map(({ t0, t1 }) => Math.round(t1 - t0));
  // The leading space adds no rest, since no letter precedes it. A space between letters replaces
  // the 95 ms pause with 280 ms instead of adding to it.
  expect(rests(writePlan(line(" ab cd"), { h: 20, settle: true }))).toEqual([200, 95, 280, 95]);
  const long = writePlan(line("abcde fghij klmno pqrst"), { h: 40 });
  // The 20 letters have 16 rests of 95 ms and 3 of 280 ms, 2360 ms in all. That leaves 3640 ms of
  // ink, or 182 ms a letter.
  expect(long.T).toBeCloseTo(6000, 0);
  expect(long.pace).toBeGreaterThan(1);
  expect(new Set(rests(long))).toEqual(new Set([95, 280]));
});

test("Moxel walks up and raises an arm before the mark appears, and never stands on its label", async () => {
  const frames = createFrames();
  const thing = { x: 500, y: 300, w: 90, h: 28 };
  const mark = markFor({ box: thing, role: "AXButton" });
  if (!mark) throw new Error("no mark");
  let nib = { x: 1200, y: 700 };
  const arms: number[] = [];
  const placed: Box[] = [];
  const painted: { at: Place; arm: number | undefined }[] = [];
  const result = await showMark({
    ...frames,
    mark,
    from: nib,
    viewBox: { w: 1440, h: 900 },
    place(x, y) {
      nib = { x, y };
    },
    setPencil: () => {},
    // No life is passed, so the arm's angle arrives here.
    turnArm: (_, degrees) => arms.push(degrees),
    placed: () => placed,
    paint(shown: MarkBeat) {
      painted.push({ at: nib, arm: arms.at(-1) });
      // The same object comes back because this mark has no arrow whose tail would have to move to
      // the hand.
      expect(shown).toBe(mark);
      const body = drawnBody(nib);
      // The array behind placed grows during the paint, so the overlap check that follows sees the
      // label and sends Moxel to a second place.
      if (body) placed.push({ ...body, w: 10, h: 10 }); // its label lands on Moxel's head
      return [];
    },
  });
  expect(painted).toHaveLength(1);
  expect(painted[0]?.at.x).not.toBe(1200);
  expect(Math.abs(painted[0]?.arm ?? 0)).toBeGreaterThan(40);
  // The arm is lowered only after the mark's entrance and the hold, from wherever Moxel stands by
  // then.
  expect(arms.at(-1)).toBe(0);
  expect(result?.nib).toEqual(nib);
  expect(nib).not.toEqual(painted[0]?.at);
});

test("an arrow grows out of Moxel's hand, and a cleared scene shows nothing", async () => {
  const mark = markFor({ box: { x: 500, y: 300, w: 90, h: 28 } }, { kind: "arrow" });
  if (!mark) throw new Error("no mark");
  const paint = vi.fn<(mark: MarkBeat) => Element[]>(() => []);
  const play = (alive: () => boolean) =>
    showMark({
      ...createFrames(),
      mark,
      paint,
      alive,
      from: { x: 900, y: 300 },
      place: () => {},
      setPencil: () => {},
    });
  // The scene is already gone when Moxel sets out, so showMark gives up before it reaches paint.
  expect(await play(() => false)).toBeNull();
  expect(paint).not.toHaveBeenCalled();
  expect(await play(() => true)).toHaveProperty("nib");
  const shown = paint.mock.calls[0]?.[0];
  // The tail moves to the tip of the pointing hand, while the head stays on the target.
  expect(shown?.coords[0]).not.toEqual(mark.coords[0]);
  expect(shown?.coords[1]).toEqual(mark.coords[1]);
});

test("the body holds still while drawing, and the arm points only when allowed", () => {
  const life = {
    own: vi.fn(),
    hold: vi.fn(),
    look: vi.fn(),
    gesture: vi.fn(),
    voice: vi.fn(() => true),
    stop: vi.fn(),
  } satisfies Life;
  const lifeApi = { attach: () => life };
  expect(cursorLife("host", { lifeApi, reduceMotion: true })).toBeNull();
  expect(cursorLife("host", {})).toBeNull();
  const cursor = cursorLife("host", { lifeApi });
  // The target at x 900 is far to the right of a body 162 wide, hence the right arm below.
  const pose = pointPose({ x: 0, y: 0, w: 162, h: 164 }, { x: 900, y: 100 });
  cursor?.drawing(true);
  expect(life.own).toHaveBeenLastCalledWith({ arms: false, body: false, head: false });
  expect(cursor?.point(pose)).toBe(false);
  cursor?.drawing(false);
  expect(cursor?.point(pose)).toBe(true);
  expect(life.hold).toHaveBeenLastCalledWith(
    expect.objectContaining({ "arm-r.r": pose?.shoulderDeg }),
  );
  cursor?.stop();
  expect(cursor?.point(pose)).toBe(false);
  // The spy's voice would return true, so this refusal comes from the stopped cursor itself.
  expect(cursor?.voice({})).toBe(false);
  expect(cursor?.state()).toEqual({ drawing: false, pointing: false, stopped: true });
});

test("a mark's box is its thing's, or follows from its drawing", () => {
  const dot: MarkBeat = { kind: "shape", shape: "dot", coords: [[20, 20]], label: "" };
  // No radius is given, so 8 applies: 20 - 8 = 12, and the box is 16 wide.
  expect(markBox(dot)).toEqual({ x: 12, y: 12, w: 16, h: 16 });
  const group: MarkBeat = { ...dot, shape: "group", parts: [dot, { ...dot, coords: [[50, 20]] }] };
  // The second dot spans 42 to 58, so the union runs from 12 to 58, a width of 46.
  expect(markBox(group)).toEqual({ x: 12, y: 12, w: 46, h: 16 });
  expect(markBox({ ...group, parts: [] })).toBeNull();
});
