/*
 * Runs the guide's 3D figure with the real mind and clips over a body that only counts its
 * drawings. Page time is faked, so a test sends a beat, lets time pass and compares the gestures
 * started and the pictures drawn. The flags are read through functions at each use, which lets a
 * test change Moxel Life, reduced motion or a failing body halfway.
 */
import { beforeEach, expect, test } from "vitest";
import { elapse, useFakePageTime } from "#dev/test-kit/page/page-time.ts";
import * as figure from "../moxel3d/figure.module.ts";
import type { Moxel3d } from "../moxel3d/load.ts";
import * as T from "../moxel3d/three.module.ts";
import { createStills } from "../moxel3d-stills/index.ts";
import { FirstRunGuide3D } from "./guide-3d.ts";
import type { Beat } from "./guide/figure.ts";

useFakePageTime();

let isLifeOn: boolean;
let isReduced: boolean;
let isBroken: boolean;
let draws: number;
let played: string[];
let failures: number;

/** The real mind over a body without a GPU. */
const library: Moxel3d = {
  T,
  ...figure,
  Moxel3DBody: {
    ...figure.Moxel3DBody,
    create: () =>
      ({
        // Throwing here stands for a failing GPU. A picture that throws isn't counted.
        draw() {
          if (isBroken) throw new Error("no picture");
          draws++;
        },
        render() {},
        feet: () => ({ x: 0, y: 0 }),
        warm: () => Promise.resolve(),
        dispose() {},
        setSkin() {},
        context: { getExtension: () => null },
      }) as unknown as ReturnType<Moxel3d["Moxel3DBody"]["create"]>,
  },
  Moxel3DMind: {
    ...figure.Moxel3DMind,
    create(options) {
      // Each mind made through this library is recorded, also the short-lived one that the guide
      // poses for a still picture. That is why reduced motion adds a "point-l" to the list for
      // each picture.
      const mind = figure.Moxel3DMind.create(options);
      const gesture = mind.life.gesture.bind(mind.life);
      mind.life.gesture = (id, more) => {
        played.push(id);
        return gesture(id, more);
      };
      return mind;
    },
  },
};

const beat = (more: Partial<Beat>): Beat => ({
  shown: true,
  firstTime: false,
  walked: false,
  fresh: true,
  cheer: false,
  mood: "point",
  ...more,
});

/**
 * Each call gets fresh stills unless a test passes its own, so one test's failure doesn't keep 3D
 * from the next.
 */
async function attach(
  look = "3d",
  stills = createStills({ probe: () => ({ webgl: true, gpu: "" }) }),
) {
  const request = {
    doc: document,
    skin: "coral",
    look: () => look,
    reduceMotion: () => isReduced,
    life: () => isLifeOn,
    walkMs: 450,
    isOn: () => true,
    onFail: () => failures++,
  };
  const body = await FirstRunGuide3D.attach(request, { stills, load: async () => library });
  return { body, stills };
}

beforeEach(() => {
  isBroken = false;
  [isLifeOn, isReduced, draws, played, failures] = [true, false, 0, [], 0];
});

test("waves once it has walked in, then points, then draws no more frames", async () => {
  const { body } = await attach();
  body?.beat(beat({ firstTime: true, walked: true }));
  body?.beat(beat({ fresh: false })); // the window is resized meanwhile
  // The walk takes 450 ms: at 400 the wave isn't due yet, and at 600 it has begun. The second beat
  // is neither new nor the first, so it leaves the queue alone.
  await elapse(400);
  expect(played).toEqual([]);
  await elapse(200);
  expect(played).toEqual(["wave"]);
  await elapse(12_000);
  expect(played).toEqual(["wave", "point-l"]);
  const before = draws;
  body?.beat(beat({ fresh: false }));
  await elapse(1000);
  expect(draws).toBe(before);
  body?.stop();
});

test.each([
  {
    name: "without Moxel Life it only points",
    life: false,
    more: { firstTime: true },
    expected: ["point-l"],
  },
  {
    name: "hops when something worked",
    life: true,
    more: { cheer: true },
    expected: ["hop", "point-l"],
  },
])("$name", async ({ life, more, expected }) => {
  isLifeOn = life;
  const { body } = await attach();
  body?.beat(beat(more));
  await elapse(8000);
  expect(played).toEqual(expected);
  body?.stop();
});

test("points at the next control while the arm is still out to the one before", async () => {
  const { body } = await attach();
  // This beat neither greets nor cheers, so its pointing doesn't wait for the one still playing.
  for (const expected of [["point-l"], ["point-l", "point-l"]]) {
    body?.beat(beat({}));
    await elapse(500);
    expect(played).toEqual(expected);
  }
  body?.stop();
});

test("under reduced motion it stands pointing", async () => {
  isReduced = true;
  const { body } = await attach();
  body?.beat(beat({ firstTime: true }));
  const before = draws;
  // The still picture is already up, so this beat draws nothing.
  body?.beat(beat({ fresh: false }));
  await elapse(3000);
  expect([draws, played]).toEqual([before, ["point-l"]]);
  body?.stop();

  const next = await attach();
  isBroken = true;
  // Under reduced motion the picture is drawn within the beat itself, so the failure is reported
  // before it returns.
  next.body?.beat(beat({}));
  expect(failures).toBe(1);
});

test("stands still, pointing, as soon as motion is reduced", async () => {
  const { body } = await attach();
  body?.beat(beat({ firstTime: true }));
  await elapse(500);
  isReduced = true;
  await elapse(50);
  const before = draws;
  body?.setSkin("yellow"); // one more picture, and no more frames
  await elapse(3000);
  // The wave had begun and its pointing was still queued, and that is dropped. The first "point-l"
  // poses the still picture, the second poses it again in the new skin.
  expect([draws, played]).toEqual([before + 1, ["wave", "point-l", "point-l"]]);
  body?.stop();
});

test("stays in 2D when that is chosen, and after 3D has failed on the page", async () => {
  expect((await attach("2d")).body).toBeNull();
  const { body, stills } = await attach();
  isBroken = true;
  body?.beat(beat({}));
  // A failing frame is tried again until the budget gives its verdict, which takes less than this
  // second.
  await elapse(1000);
  expect([failures, stills.failed()]).toEqual([1, "errors"]);
  // The same stills remember the failure, so a new figure is refused though 3D is asked for.
  expect((await attach("3d", stills)).body).toBeNull();
});
