/*
 * Steps whole characters at a fixed frame rate and checks what each step leaves behind: the pose,
 * the fired effects, the gaze and the clip clock. A typical case builds a character around one
 * short clip, plays it for some seconds and compares the frames with numbers that follow from the
 * keys. Other cases call a single layer, such as the habits or the ground contact, directly. The
 * pointing code given to `useApp` outlives a character, so it is taken away after each case.
 */
import { afterEach, expect, test } from "vitest";
import * as TP from "../../moxel/ink/teach-play/cursor-life.ts";
import * as TS from "../../moxel/ink/teach-style.ts";
import { PERSONALITIES } from "../personalities.ts";
import { groundContact } from "./ground.ts";
import { type Clip, type LiveMoxel, MoxelRig3D, type Personality } from "./index.ts";
import { stepHabits } from "./life-layers.ts";

const { createMoxel, setClip, seek, step, startLift, restPose, useApp, sampleChannel } = MoxelRig3D;
const [LEAD, CORAL] = PERSONALITIES;

/**
 * `change` is spread last, so a case names only the clip fields that it is about.
 */
function playing(change: Partial<Clip>, pers: Personality = LEAD, seed = 7): LiveMoxel {
  const moxel = createMoxel(pers, { seed, x: 1, z: -2 });
  setClip(moxel, {
    id: "a",
    name: "A",
    category: "move",
    duration: 4,
    loop: false,
    layers: {},
    keys: {},
    ...change,
  });
  return moxel;
}

function play(moxel: LiveMoxel, seconds: number, fps = 60) {
  return Array.from({ length: Math.round(seconds * fps) }, () => {
    step(moxel, 1 / fps, { clamp: true });
    // The steps write into one pose object and empty one effect list, so both are copied. Without
    // that, all frames would show the last step.
    return { pose: { ...moxel.pose }, fx: [...moxel.fx], gazeX: moxel.gaze.ex };
  });
}

const effects = (frames: ReturnType<typeof play>) =>
  frames.flatMap(({ fx }) => fx.map(({ kind }) => kind));

function walkLiftAndDrop(seed: number) {
  const moxel = playing(
    {
      layers: { breath: true, blink: true, gaze: true, gait: true },
      keys: {
        "root.yaw": [
          [0, 0],
          [0.4, 90],
        ],
        "gait.speed": [
          [0.4, 0],
          [0.9, 0.8],
          [3, 0.8],
          [3.5, 0],
        ],
      },
    },
    LEAD,
    seed,
  );
  const walk = play(moxel, 4.2);
  const walkedTo = { ...moxel.world };
  const lift = startLift(moxel, { x: 5, y: 2.6, z: -2 });
  const held = play(moxel, 1);
  // Clearing the flag lets go, because `stepDrop` reads it at each step. After a second under a
  // still hand the smoothed velocity is near 0, so the fall ends at the hand's x of 5.
  lift.held = false;
  const drop = play(moxel, 2);
  return {
    walk,
    walkedTo,
    held,
    drop,
    ended: moxel.ended,
    dropped: moxel.dropped,
    world: moxel.world,
  };
}

afterEach(() => useApp(null));

test("walks, blinks, is lifted, falls and lands, the same way twice for one seed", () => {
  const run = walkLiftAndDrop(7);
  // Full speed lasts from 0.9 to 3, and each ramp of 0.5 s counts for half: 2.1 + 0.25 + 0.25 =
  // 2.6 s at 0.8. The yaw of 90 sends the walk along x, so z stays at -2.
  expect(run.walkedTo.x).toBeCloseTo(1 + 0.8 * 2.6, 2);
  expect(run.walkedTo.z).toBeCloseTo(-2, 2);
  expect(run.walk.some(({ pose }) => pose["legL.lift"] > 0.025 && pose["legR.lift"] < 0.01)).toBe(
    true,
  );
  expect(run.walk.some(({ pose }) => pose["legR.lift"] > 0.025 && pose["legL.lift"] < 0.01)).toBe(
    true,
  );
  expect(Math.min(...run.walk.map(({ pose }) => pose["eyes.sy"]))).toBeCloseTo(0.08);
  expect(run.held.at(-1)?.pose["root.y"]).toBeCloseTo(1.5);
  expect(run.held.some(({ pose }) => Math.abs(pose["hang.roll"]) > 5)).toBe(true);
  expect(effects(run.drop)).toEqual(["land"]);
  expect(Math.min(...run.drop.map(({ pose }) => pose["trunk.crouch"]))).toBeLessThan(-0.02);
  expect(run).toMatchObject({ ended: true, dropped: true });
  expect(run.world.x).toBeCloseTo(5);
  expect(run.world.y).toBeCloseTo(0);
  expect(walkLiftAndDrop(7)).toEqual(run);
  expect(walkLiftAndDrop(8).walk).not.toEqual(run.walk);
});

test("a step of no time in mid-fall moves nothing, and the fall still lands", () => {
  const moxel = playing({});
  const lift = startLift(moxel, { x: 1, y: 3, z: 0 });
  play(moxel, 0.5);
  lift.held = false;
  // The hand at 3 holds the feet near 1.9, and 0.2 s of falling takes off only about 0.4, so the
  // step of no time finds the character still in the air.
  const before = play(moxel, 0.2).at(-1)?.pose;
  step(moxel, 0, { clamp: true });
  expect(moxel.pose).toEqual(before);
  expect(effects(play(moxel, 1))).toEqual(["land"]);
});

test("fires effects once per pass, and none that a seek jumps over", () => {
  const events = [
    { t: 0, fx: "puff" },
    { t: 1.5, fx: "steam" },
    { t: 2.5, fx: "smoke" },
    { t: 4, fx: "drops" },
  ] as const;
  const moxel = playing({ loop: true, cycle: [1, 2], events });
  // The first pass runs from 0 to 2. The clock then returns to 1, passes 1.5 again and stands 0.2
  // into the next lap after 3.2 s.
  expect(effects(play(moxel, 3.2))).toEqual(["puff", "steam", "steam"]);
  expect(moxel.tau).toBeCloseTo(1.2);
  // A place beyond the cycle's end at 2 is outside the loop, so the clip plays on to 4 and ends.
  // The last step fires without an upper bound, which includes the event at exactly 4.
  seek(moxel, 3);
  expect(effects(play(moxel, 2))).toEqual(["drops"]);
  expect(moxel).toMatchObject({ tau: 4, ended: true });
});

test("a looping walk keeps going across the end of its cycle", () => {
  const keys = { "gait.speed": [[0, 1]] } as const;
  const last = (change: Partial<Clip>) =>
    play(playing({ layers: { gait: true }, keys, ...change }), 3.5).at(-1)?.pose;
  // The two agree only if each lap adds its distance to `base` and its stride to `phaseOff`.
  const [looped, straight] = [last({ duration: 1, loop: true }), last({})];
  for (const name of ["root.z", "legL.stride"] as const)
    expect(looped?.[name]).toBeCloseTo(straight?.[name] ?? NaN, 5);
});

test.each([
  { fall: 0.3, fps: 60, expected: ["land"] },
  { fall: 0.3, fps: 144, expected: ["land"] },
  { fall: 2, fps: 60, expected: [] },
])("a keyed descent over $fall s at $fps fps fires $expected", ({ fall, fps, expected }) => {
  const moxel = playing({
    keys: {
      "root.y": [
        [0, 0],
        [0.5, 0.5, "in2"],
        [0.5 + fall, 0],
      ],
    },
  });
  expect(effects(play(moxel, 3, fps))).toEqual(expected);
});

test("a new clip blends in and turns the short way to the front", () => {
  const moxel = playing({ keys: { "root.yaw": [[0, 350]] } });
  play(moxel, 2);
  setClip(moxel, playing({}).clip ?? expect.unreachable());
  // `setClip` wraps the spring from 350 to -10, the same heading, so the first frame is still
  // close to -10.
  expect(play(moxel, 1)[0]?.pose["root.yaw"]).toBeCloseTo(-10, 0);
  expect(moxel.world.yaw).toBeCloseTo(0);
});

// The distances lie on either side of the 0.04 that `setClip` tolerates. The nearer character
// starts its clip where it stands, at 1; the farther one keeps clip time at 0 until it reaches its
// mark, at 1 - 0.5.
test.each([
  { away: 0.03, waits: false },
  { away: 0.5, waits: true },
])("a regroup from $away away holds the clip: $waits", ({ away, waits }) => {
  const moxel = playing({});
  moxel.home.x -= away;
  setClip(moxel, moxel.clip ?? expect.unreachable(), { regroup: true });
  play(moxel, 0.2);
  expect(moxel.tau === 0).toBe(waits);
  play(moxel, 2);
  expect(moxel.tau).toBeGreaterThan(0);
  expect(moxel.world.x).toBeCloseTo(waits ? 0.5 : 1);
});

test.each([
  { x: -200, arm: "armL.raise", other: "armR.raise" },
  { x: 320, arm: "armR.raise", other: "armL.raise" },
] as const)("points with $arm at tempo 1, then lowers it", ({ x, arm, other }) => {
  useApp({ TS, TP });
  const moxel = playing({ drive: { kind: "point", at: [x, 100], on: 0.5, off: 2 } }, CORAL);
  play(moxel, 1.5);
  expect(moxel.tau).toBeCloseTo(1.5);
  expect(moxel.pose[arm]).toBeGreaterThan(70);
  expect(moxel.pose[other]).toBeCloseTo(6);
  expect(Math.sign(moxel.pose["eyes.x"])).toBe(Math.sign(x));
  play(moxel, 2);
  expect(moxel.pose[arm]).toBeCloseTo(6);
});

test("does not point without the pointing code, or outside the arm's arc", () => {
  const drive = { kind: "point", at: [320, 100], on: 0, off: 1 } as const;
  expect(MoxelRig3D.solveDrive(drive)).toBeNull();
  const { cursorBox, GLYPH_VB, ARC } = TS;
  const at = { x: 0, y: 0 };
  const pointPose = (): TS.PointPose => ({
    side: "r",
    shoulderDeg: -150,
    clamped: false,
    shoulder: at,
    tip: at,
  });
  useApp({ TS: { cursorBox, GLYPH_VB, ARC, pointPose }, TP });
  expect(MoxelRig3D.solveDrive(drive)).toBeNull();
});

test("a scrubbed clip shows the exact styled pose, the slot's gesture and its symbol", () => {
  const pers = { ...LEAD, style: { ...LEAD.style, arms: 0.5 } };
  const moxel = playing(
    { keys: { "armL.raise": [[0, 46]] }, slots: [{ t: 1, kind: "think" }] },
    pers,
  );
  seek(moxel, 2.4);
  step(moxel, 0, { scrub: true });
  // The style halves the arm's distance from its rest angle: 6 + (46 - 6) * 0.5 = 26. A scrub has
  // no springs, so a single step of no time gets there.
  expect(moxel.pose).toMatchObject({ "armL.raise": 26, "head.roll": -8 });
  expect(moxel.symbols).toMatchObject([{ sym: "bulb", u: expect.closeTo(0.25) as unknown }]);
});

test("a personality's arm swing does not move the hand that holds a prop", () => {
  const pers = { ...LEAD, style: { ...LEAD.style, arms: 0.5 } };
  const keys = { "armR.swing": [[0, 80]], "propL.show": [[0, 1]] } as const;
  const holding = playing({ keys }, pers);
  step(holding, 0, { scrub: true });
  expect(holding.pose["armR.swing"]).toBe(80);
});

test("checking twice looks to one side, then the other", () => {
  const moxel = playing({ layers: { gaze: true } }, { ...LEAD, gaze: { ...LEAD.gaze, pair: 1 } });
  // A `Set` keeps the order of first appearance, so this checks the order of the looks too.
  expect([...new Set(play(moxel, 8).map(({ gazeX }) => gazeX))]).toEqual([0, -0.05, 0.05]);
});

test.each([
  { draw: 0.74, dur: 1 },
  { draw: 0.76, dur: 2 },
])("a draw of $draw picks a habit by weight, which fades when barred", ({ draw, dur }) => {
  const moxel = createMoxel({
    ...LEAD,
    habits: [
      { dur: 1, keys: {}, weight: 3 },
      { dur: 2, keys: {} },
    ],
  });
  // The weights are 3 and a default of 1. A draw of 0.74 * 4 = 2.96 falls within the first habit's
  // 3, and 0.76 * 4 = 3.04 falls beyond it. A new character's first habit is due before 4.75 s for
  // any seed, so a life of 5 starts one.
  moxel.rng = () => draw;
  stepHabits(moxel, restPose(), true, 5, 0.1);
  stepHabits(moxel, restPose(), false, 5.2, 0.2);
  expect(moxel.habit.g?.dur).toBe(dur);
  stepHabits(moxel, restPose(), false, 5.4, 0.2);
  expect(moxel.habit.g).toBeNull();
});

test.each([
  { flip: 360, lift: 0.01075 },
  { flip: 90, lift: 0 },
])("a tilted foot at a flip of $flip is lifted by $lift", ({ flip, lift }) => {
  const pose = { ...restPose(), "root.flip": flip, "legL.tilt": 30 };
  // At a tilt of 30 the lowest point of the rounded foot is 0.23415 below the leg's pivot, against
  // 0.2234 when level. The lift makes up the difference of 0.01075.
  groundContact(pose);
  expect(pose["legL.lift"]).toBeCloseTo(lift, 4);
});

test.each(PERSONALITIES)(
  "every gesture and habit of $id starts and ends at rest",
  ({ gestures = {}, habits = [] }) => {
    for (const { dur, keys } of [...Object.values(gestures), ...habits]) {
      for (const spec of Object.values(keys)) {
        // The absolute values are added so that opposite errors, such as 5 at the start and -5 at
        // the end, cannot cancel out.
        expect(
          Math.abs(sampleChannel(spec, 0, 0)) + Math.abs(sampleChannel(spec, dur, 0)),
        ).toBeCloseTo(0, 6);
      }
    }
  },
);
