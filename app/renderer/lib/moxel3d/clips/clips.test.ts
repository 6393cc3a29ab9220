/*
 * Checks the clip data by sampling it, with nothing drawn. A clip is sampled into a fresh rest
 * pose, and two helpers compare that pose with another one or with the channel defaults. They
 * return channel names, so a failed test says which channels are at fault. The tests that take
 * their cases from CLIPS cover a new clip as soon as Moxel3DClips holds it. Travel over the floor
 * is read from the gait tables instead of the pose.
 */
import { expect, test } from "vitest";
import { CLIP_IDS } from "../../moxel/character/activity-ids.ts";
import { CHANNEL_NAMES, CHANNELS, POSE_NAMES, restPose } from "../rig/channels.ts";
import { buildTables, tabAt } from "../rig/gait.ts";
import { wrapDeg } from "../rig/maths.ts";
import { sampleClip } from "../rig/sampling.ts";
import type { Clip, Key } from "../rig/types.ts";
import { personalityFor } from "../personalities.ts";
import { findClip, Moxel3DClips } from "./index.ts";

const CLIPS: readonly Clip[] = Object.values(Moxel3DClips).flat();
/**
 * Angles that may end a full turn away from where they began and still look the same. They are
 * wrapped before they are compared, so a spin of 360 degrees counts as no change.
 */
const TURNS = new Set(["root.yaw", "root.flip", "root.bank"]);

/** The channels that differ between two clip times. Whole turns do not count. */
function changes(clip: Clip, from: number, to: number): string[] {
  const [a, b] = [sampleClip(clip, from, restPose()), sampleClip(clip, to, restPose())];
  return CHANNEL_NAMES.filter((name) => {
    const change = b[name] - a[name];
    return Math.abs(TURNS.has(name) ? wrapDeg(change) : change) > 0.001;
  });
}

function awayFromRest(clip: Clip, t: number): string[] {
  const pose = sampleClip(clip, t, restPose());
  return POSE_NAMES.filter((name) => {
    const value = pose[name] - CHANNELS[name].def;
    return Math.abs(TURNS.has(name) ? wrapDeg(value) : value) > 0.001;
  });
}

test("gives every clip an id of its own", () => {
  expect(new Set(CLIPS.map(({ id }) => id)).size).toBe(CLIPS.length);
});

// The comparison minds the order, so moving a clip within the day or the week calls for the same
// move in CLIP_IDS.
test("has a clip for every activity of the day and the week, in their order", () => {
  const { day, week } = Moxel3DClips;
  expect([...day, ...week].map(({ id }) => id)).toEqual(CLIP_IDS);
});

test.each(CLIPS)("$id starts and ends at rest", (clip) => {
  expect(awayFromRest(clip, 0)).toEqual([]);
  expect(awayFromRest(clip, clip.duration)).toEqual([]);
});

// A clip with a cycle repeats only that part, so its two ends are compared. Without one, the whole
// clip is the loop.
test.each(CLIPS.filter(({ loop }) => loop))("$id repeats without a jump", (clip) => {
  const [start, end] = clip.cycle ?? [0, clip.duration];
  expect(changes(clip, start, end)).toEqual([]);
});

// Samples thirty times per unit of time and collects what lies beyond a limit, so one run lists
// all offenders of a clip. The key times are checked apart from that: two keys of a list at the
// same time fail too.
test.each(CLIPS)("$id keeps to the limits of the pose and to rising times", (clip) => {
  const beyond = new Set<string>();
  for (let t = 0; t <= clip.duration; t += 1 / 30) {
    const pose = sampleClip(clip, t, restPose());
    for (const name of CHANNEL_NAMES)
      if (pose[name] < CHANNELS[name].min - 0.0005 || pose[name] > CHANNELS[name].max + 0.0005)
        beyond.add(`${name} ${pose[name].toFixed(3)} at ${t.toFixed(2)}`);
  }
  expect([...beyond]).toEqual([]);
  const lists = [
    ...Object.values(clip.keys).map((spec) => ("osc" in spec ? spec.keys : spec) as readonly Key[]),
    ...(clip.items ?? []).flatMap(({ keys }) => Object.values(keys ?? {})),
  ];
  for (const keys of lists)
    for (const [i, [time]] of (keys ?? []).entries())
      if (i > 0) expect(time).toBeGreaterThan(keys[i - 1]?.[0] ?? 0);
});

test.each(CLIPS.filter(({ id }) => id !== "walk" && id !== "run"))(
  "$id ends on the spot where it began",
  (clip) => {
    const tables = buildTables(clip, personalityFor("turquoise"));
    expect(tabAt(tables, "gx", clip.duration)).toBeCloseTo(0, 2);
    expect(tabAt(tables, "gz", clip.duration)).toBeCloseTo(0, 2);
  },
);

test.each([...Moxel3DClips.day, ...Moxel3DClips.week])(
  "what is held in $id is put away before the clip ends",
  (clip) => {
    const held = (["propL.show", "propR.show", "propH.show"] as const).filter(
      (name) => name in clip.keys,
    );
    // Looks a little before the end, so a prop that vanishes only with the last key fails.
    // Channels that the clip does not key are left out.
    const last = sampleClip(clip, clip.duration - 0.05, restPose());
    expect(held.filter((name) => last[name] > 0.01)).toEqual([]);
  },
);

test("walking takes eight strides on the spot, one foot after the other", () => {
  const clip = findClip("walking");
  if (!clip) throw new Error("There is no walk.");
  const steps: string[] = [];
  for (let t = 0; t <= clip.duration; t += 1 / 60) {
    const pose = sampleClip(clip, t, restPose());
    const lifted = (["legL.lift", "legR.lift"] as const).filter((leg) => pose[leg] > 0.001);
    expect(lifted.length).toBeLessThan(2);
    expect(pose["root.yaw"]).toBe(0);
    const [foot] = lifted;
    // One lift spans many samples, so a foot is noted only when it differs from the last one
    // noted. Eight strides give sixteen entries, the right foot first.
    if (foot && steps.at(-1) !== foot) steps.push(foot);
  }
  expect(steps).toEqual(Array.from({ length: 8 }, () => ["legR.lift", "legL.lift"]).flat());
});

test.each([
  // The office loops these moves; a clip that does not loop would freeze there.
  ...["idle", "walk", "sleepy", "groove", "talk", "listen", "think"].map((id) => ({
    id,
    loop: true,
  })),
  ...["jump-soft", "notice", "bow", "wave-hello", "very-happy"].map((id) => ({
    id,
    loop: false,
  })),
])("$id loops: $loop", ({ id, loop }) => {
  expect(findClip(id)?.loop).toBe(loop);
});
