/*
 * Drives the motion core without a page and checks the poses, gestures and events of its ticks.
 * Commands go to the core, then `after` lets time pass and yields the last tick, while `film`
 * yields the ticks of the whole span. Time adds up within a test, so the order and length of these
 * calls are part of the expected numbers.
 */
import { describe, expect, test } from "vitest";
import { openCore, peaksOf } from "#dev/test-kit/page/life.ts";
import { PARTS, type RigPose } from "./channels.ts";
import { type Gesture, GESTURES } from "./gestures.ts";
import { lidPolygon } from "./lids.ts";
import { FEELINGS, LIMITS, THINK } from "./tables.ts";

const REST = { tx: 0, ty: 0, rot: 0, sx: 1, sy: 1 };
/**
 * Compares exactly, through JSON, so the slightest leftover offset counts as movement, while -0
 * still counts as rest.
 */
const moved = ({ parts }: RigPose) =>
  PARTS.filter((part) => JSON.stringify(parts[part]) !== JSON.stringify(REST));

test("a seed and a clock decide the motion", () => {
  const listen = (seed: number) => {
    const { core, film } = openCore({ seed });
    core.own({ blinks: true });
    core.mode("listen");
    return JSON.stringify(film(6_000));
  };
  expect(listen(0) === listen(2_654_435_769)).toBe(true);
  expect(listen(1) === listen(2)).toBe(false);
});

test("names outside the tables are refused", () => {
  const { core } = openCore();
  // Plain objects inherit `constructor`, so a table lookup that did not ask for own keys would let
  // it through.
  for (const name of ["dance", "constructor"])
    expect([core.mode(name), core.expr(name), core.gesture(name)]).toEqual([false, false, null]);
  expect(core.active()).toBe(false);
});

describe("gestures", () => {
  test("every key of a gesture or feeling is a channel, and every track ends in time", () => {
    const channels = Object.entries(LIMITS).flatMap(([part, limits]) =>
      Object.keys(limits).map((name) => `${part}.${name}`),
    );
    // The mixer ignores unknown keys silently, so a misspelt one would simply not move. Lids are
    // matched apart because the mixer adds them to `LIMITS` itself.
    const isUnknown = (key: string) =>
      !channels.includes(key) && !/^lid[LR]?\.(up|lo|bend|tilt)$/.test(key);
    expect(Object.values(FEELINGS).flatMap(Object.keys).filter(isUnknown)).toEqual([]);
    for (const [id, { tracks, dur }] of Object.entries<Gesture>(GESTURES)) {
      expect(Object.keys(tracks).filter(isUnknown), id).toEqual([]);
      for (const track of Object.values(tracks)) {
        const times = [...track.map(([ms]) => ms), dur];
        expect(times, id).toEqual(times.toSorted((a, b) => a - b));
      }
    }
  });

  test.each(Object.keys(GESTURES))("%s moves the figure, and returns it to rest", (id) => {
    const { core, after } = openCore();
    core.own({ arms: true });
    core.gesture(id);
    expect(moved(after(200))).not.toEqual([]);
    const last = after(3_500);
    expect([moved(last), last.lids, last.active]).toEqual([[], { l: null, r: null }, false]);
  });

  test("on the same part a higher priority plays on, and an equal one fades", () => {
    const { core, after } = openCore();
    core.own({ arms: true });
    const token = core.gesture("wave");
    const raised = after(340).parts["arm-r"].rot;
    // `beat-r` wants the waving arm at a lower priority and is refused; `beat-l` gets token 2, so
    // the refusal used up no token.
    expect([core.gesture("beat-r"), core.gesture("beat-l")]).toEqual([null, 2]);
    core.gesture("nod", { prio: 9 });
    expect(core.state().gestures).toEqual(["wave", "beat-l", "nod"]);
    core.gesture("tilt", { prio: GESTURES.wave.prio });
    expect(core.cancel(token)).toBe(false);
    expect(after(80).parts["arm-r"].rot).toBeCloseTo(raised / 2);
    expect(after(80).parts["arm-r"].rot).toBe(0);
  });

  test.each([
    { id: "wave", plays: ["nod"], feeling: "happy" },
    { id: "shrug", plays: ["shrug"], feeling: "sorry" },
    { id: "beat-r", plays: [], feeling: null },
  ])("without the arms, $id plays $plays", ({ id, plays, feeling }) => {
    const { core, after } = openCore();
    core.gesture(id);
    // Whether the arms are free is decided when a gesture starts, so granting them now brings no
    // arm movement back.
    core.own({ arms: true });
    const tick = after(300);
    expect([tick.gestures, tick.feeling, tick.parts["arm-r"].rot]).toEqual([plays, feeling, 0]);
  });

  test("mirrors, delays and weakens a gesture", () => {
    const { core, after } = openCore();
    core.own({ arms: true });
    core.gesture("point", { dir: -1, delay: 500, strength: 0.5 });
    expect(moved(after(490))).toEqual([]);
    const { parts } = after(800);
    expect([parts["arm-l"].rot, parts["arm-r"].rot, parts.eyes.tx]).toEqual([41, 0, -1.1]);
  });
});

test("a temporary feeling covers the base one, and each is cleared on its own", () => {
  const { core, after } = openCore();
  core.expr("sleepy", 0.5);
  core.expr("happy", 1, { holdMs: 1_000 });
  expect(after(900).lids.r).toMatchObject({ up: 0, lo: 0.34 });
  expect(after(900).lids.r).toMatchObject({ up: 0.29, lo: 0 });
  core.expr("happy", 1, { holdMs: 1_000 });
  // With a `holdMs`, neutral clears just the temporary feeling; without one, as below, just the
  // base.
  core.expr("neutral", 1, { holdMs: 1 });
  expect(core.state().feeling).toBe("sleepy");
  core.expr("neutral");
  expect(after(1_500)).toMatchObject({ active: false, lids: { l: null } });
});

test("a held stance stays within the limits, and costs no ticks once it has settled", () => {
  const { core, after } = openCore();
  core.own({ arms: true });
  // -170 is cut to the arm's limit of -112, `arm-l.sx` moves nothing, and `lid.up` reaches both
  // eyes. `hold` drops the NaN, which would otherwise stay in the head's spring and keep it from
  // settling.
  core.hold({ "arm-r.r": -170, "arm-l.sx": 2, "lid.up": 0.3, "head.r": NaN });
  const tick = after(2_000);
  expect([moved(tick), tick.parts["arm-r"].rot, tick.active]).toEqual([["arm-r"], -112, false]);
  expect([tick.lids.l?.up, tick.lids.r?.up]).toEqual([0.3, 0.3]);
  core.hold({});
  expect(moved(after(2_000))).toEqual([]);
});

test.each([
  { own: { arms: false }, moves: ["rig", "head", "eyes"] },
  { own: { body: false }, moves: ["head", "eyes"] },
  { own: { head: false }, moves: ["rig", "eyes", "arm-l"] },
])("giving up $own stops those parts at once", ({ own, moves }) => {
  const { core, after } = openCore();
  core.own({ arms: true });
  core.hold({ "arm-l.r": 40, "rig.r": 2, "head.r": 3, "eyes.tx": 1 });
  after(300);
  core.own(own);
  // One short wait is enough, since the mixer zeroes a part that is not owned instead of springing
  // it back. Arms also need the body, so giving up the body stops `arm-l` too.
  expect(moved(after(10))).toEqual(moves);
});

describe("listening", () => {
  /** Plays runs of speech and silence in turn. Returns when each nod began. */
  function nodsFor(runsMs: number[]): number[] {
    const { core, film } = openCore();
    core.mode("listen");
    const ticks = runsMs.flatMap((ms, i) => (core.user(i % 2 ? 0 : 0.6, i % 2 === 0), film(ms)));
    return ticks.filter((it, i) => it.gestures[0] && !ticks[i - 1]?.gestures[0]).map(({ t }) => t);
  }

  // In the third row the 200 ms gap does not break the run, so 300 ms more speech still earns a
  // nod, 270 ms after it ends at 1,300. In the fourth the second run ends at 1,700, but its nod
  // waits until 2,970, which is 2,000 ms after the first.
  test.each([
    { name: "once, 260 ms into the pause", runsMs: [700, 5_000], at: [970] },
    { name: "not after a short run", runsMs: [600, 2_000], at: [] },
    { name: "not in a short pause", runsMs: [800, 200, 300, 1_000], at: [1_570] },
    { name: "not again too soon", runsMs: [700, 300, 700, 2_000], at: [970, 2_970] },
  ])("nods $name", ({ runsMs, at }) => {
    expect(nodsFor(runsMs)).toEqual(at);
  });
});

test("thinking looks away, then to the other side, and reports a long think once", () => {
  const { core, film, after } = openCore();
  core.mode("think");
  const first = after(THINK.otherMs - 10).parts.eyes.tx;
  const later = film(8_000);
  expect(Math.abs(first)).toBeGreaterThan(1.5);
  expect(later.at(-1)?.parts.eyes.tx).toBeCloseTo(-first);
  expect(later.flatMap(({ events }) => events)).toEqual([{ type: "think-long", ms: THINK.handMs }]);
  // A timed look overrides the thinking gaze, which then returns to its second side, not its
  // first.
  core.look(0, 0, { holdMs: 600 });
  expect([after(590).parts.eyes.tx, after(1_000).parts.eyes.tx]).toEqual([0, -first]);
});

test("blinks only while life owns the blinks, and never twice at once", () => {
  const { core, film } = openCore();
  const blinks = (ms: number) => peaksOf(film(ms), ({ parts }) => 1 - parts["blink-l"].sy, 0.9);
  core.mode("attend");
  expect(blinks(10_000)).toEqual([]);
  core.own({ blinks: true });
  // Entering the current mode again does nothing, so each round passes through rest to make attend
  // ask for a blink. Two requests 100 ms apart must give one blink.
  for (const mode of ["rest", "attend"]) core.mode(mode);
  film(100);
  for (const mode of ["rest", "attend"]) core.mode(mode);
  expect(blinks(2_000)).toEqual([10_230]);
  expect(blinks(12_000).length).toBeGreaterThanOrEqual(2);
});

test("sleep rests at once and wake resumes, while release eases back for good", () => {
  const { core, after } = openCore();
  core.mode("listen");
  core.expr("happy");
  after(500);
  core.sleep();
  expect([moved(after(10)), core.active()]).toEqual([[], false]);
  // Mode and feeling outlive sleep, so no new command is needed to move again.
  core.wake();
  expect(moved(after(500))).toContain("head");
  core.release();
  expect(moved(after(10))).toContain("head");
  expect([moved(after(2_000)), core.active()]).toEqual([[], false]);
});

test("a lid's tilt lowers the outer corner of either eye", () => {
  const lid = { up: 0.5, lo: 0.2, bend: 1, tilt: 0.5 };
  // Percentages grow downward. The upper edge is mirrored between the eyes, at 63% on the outer
  // corner and 33% on the inner, while both share this lower edge, which tilt does not slant.
  const lower =
    "102.0% 82.0%, 86.4% 69.8%, 70.8% 63.2%, 50.0% 60.0%, 29.2% 63.2%, 13.6% 69.8%, -2.0% 82.0%";
  expect(lidPolygon("l", lid)).toBe(`polygon(-2.0% 63.0%, 102.0% 33.0%, ${lower}) fill-box`);
  expect(lidPolygon("r", lid)).toBe(`polygon(-2.0% 33.0%, 102.0% 63.0%, ${lower}) fill-box`);
  expect(lidPolygon("l", { bend: 1 })).toBe("");
});
