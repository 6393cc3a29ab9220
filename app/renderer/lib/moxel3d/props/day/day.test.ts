/*
 * Checks the timing of the day props by sampling them at chosen moments and comparing the results
 * with known poses. Some tests call a motion function directly; others build a prop, update it and
 * read its object tree. Where a prop must meet the body or another thing, the palm's frame from
 * the clip's keys carries points into the clip's space. Several tests find parts by their position
 * or number among the children, so the order in which a prop lists its parts matters here.
 */
import { expect, test } from "vitest";
import { held, partOf, standing } from "#dev/test-kit/page/props.ts";
import { findClip } from "../../clips/index.ts";
import { palmFrame, transform } from "../../clips/reach.ts";
import { sampleChannel } from "../../rig/sampling.ts";
import type { Triple } from "../../rig/types.ts";
import * as T from "../../three.module.ts";
import { eggAt, pageTurn } from "./motions.ts";
import { skipAngle } from "./rope.ts";
import { scopeTurn } from "./stargazing.ts";
import { noodleLength } from "./supper.ts";

test("the page turns over once, without a jump", () => {
  // The 182 is a small overshoot at 5.93 before the page settles at 180.
  expect([4.5, 5.07, 5.68, 5.93, 6.19, 8].map((u) => Math.round(pageTurn(u)))).toEqual([
    0, 22, 90, 182, 180, 180,
  ]);
});

// At 4.275 the egg is half turned at a height of 0.16. By 4.699 it is almost down, at 4.8 it is
// squashed, and by 5.2 it equals the pose before the loop.
test("the egg turns over in the air and lands where it lay", () => {
  expect(eggAt(4.275)).toMatchObject({ y: expect.closeTo(0.16), spin: expect.closeTo(180) });
  expect(eggAt(4.699).y).toBeLessThan(0.001);
  expect(eggAt(4.8).sy).toBeLessThan(0.75);
  expect(eggAt(5.2)).toEqual(eggAt(-1));
});

test("the flower appears stroke by stroke, and leaves with its sheet", () => {
  const clipboard = held("sketching-clipboard");
  const drawn = (loopS: number) => {
    clipboard.update(0.8 + loopS);
    let count = 0;
    clipboard.object.traverse(({ children }) => {
      // The hinge is recognised by its 26 children: the sheet and 25 strokes. The sheet stays
      // visible, hence the minus one. If the number of strokes changes, no group matches and the
      // count stays 0.
      if (children.length === 26) count = children.filter(({ visible }) => visible).length - 1;
    });
    return count;
  };
  expect([-0.5, 0.55, 3.4, 5.1, 5.37].map(drawn)).toEqual([0, 1, 25, 25, 0]);
});

test("the flipper lies on the alarm clock that it silences", () => {
  const waking = findClip("waking");
  const clock = waking?.items?.[0];
  const [x, y, z] = transform(palmFrame(waking?.keys ?? {}, "L", 2.9), [0, 0, 0]);
  // The 0.28 repeats the height in the alarm clock's box, so the two must change together.
  const top = 0.28 * (clock?.scale ?? 1);
  expect(Math.hypot(x - (clock?.x ?? 0), y - top, z - (clock?.z ?? 0))).toBeLessThan(0.12);
});

// The last angle, 510, is a full turn and 150 degrees more: angles are not wrapped at 360.
test.each([
  { at: "the start", t: 0, angle: 230 },
  { at: "the first turn", t: 0.78, angle: 0 },
  { at: "half a turn", t: 1.18, angle: 180 },
  { at: "the end", t: 7.8, angle: 510 },
])("the rope's loop at $at", ({ t, angle }) => {
  expect(skipAngle(t)).toBeCloseTo(angle);
});

test("the rope passes between the feet and the floor, and over the head", () => {
  const { object, update } = held("day-skip-rope-half");
  const exercise = findClip("exercise")?.keys ?? {};
  const heights = (t: number) => {
    update(t);
    const palm = palmFrame(exercise, "R", t);
    // The joints are the last children. Each is the end of a link.
    return object.children
      .slice(-16)
      .map(({ position }) => transform(palm, position.toArray() as Triple)[1]);
  };
  // The rope must clear the floor by 0.013 and stay as far below the root's height at the same
  // moment. The sample at 3.18 is 0.4 s earlier, half a turn, as between 0.78 and 1.18 in the
  // table above.
  const under = Math.min(...heights(3.58));
  expect(under).toBeGreaterThan(0.013);
  expect(under).toBeLessThan(sampleChannel(exercise["root.y"], 3.58, 0) - 0.013);
  expect(Math.max(...heights(3.18))).toBeGreaterThan(1.35);
});

test("the water runs only while the can is tipped, and falls into the pot", () => {
  const { object, update } = held("day-watering-can");
  const hand = new T.Group();
  const mirrored = new T.Group().add(object);
  mirrored.scale.x = -1;
  hand.add(mirrored);
  // The matrix is written directly below. With automatic updates on, three.js would rebuild it
  // from position, rotation and scale and lose the palm's frame.
  hand.matrixAutoUpdate = false;
  const drops = (share: number) => {
    const t = 0.7 + 5 * share;
    hand.matrix.fromArray(palmFrame(findClip("watering")?.keys ?? {}, "L", t));
    // World matrices must be current before the update, because the can works out which way is
    // down from its own world matrix.
    hand.updateMatrixWorld(true);
    update(t);
    hand.updateMatrixWorld(true);
    const shown = object.children.slice(-5).filter(({ visible }) => visible);
    return shown.map((drop) => drop.getWorldPosition(new T.Vector3()));
  };
  expect([-0.05, 0.2, 0.8].map((share) => drops(share).length)).toEqual([0, 0, 0]);
  const [lowest] = drops(0.5).toSorted((a, b) => a.y - b.y);
  // A missing drop counts as 9, far from the pot, so the test fails when no water is shown.
  expect(Math.hypot((lowest?.x ?? 9) - 0.31, (lowest?.z ?? 9) - 0.47)).toBeLessThan(0.06);
});

test("the noodles are slurped up, and picked anew", () => {
  expect([0, 39, 43.33, 47.5, 60, 75].map((percent) => noodleLength(percent))).toEqual(
    [1, 1, 0.55, 0.5, 0.05, 1].map((length) => expect.closeTo(length)),
  );
});

test("the telescope is adjusted and comes to rest", () => {
  // The turn swings past its rest with shrinking size, 2.2, -1.3, 0.5, and then stays at 0.
  const turns = [-1, 42, 45, 48, 60].map((percent) => scopeTurn(0.8 + 0.09 * percent));
  expect(turns).toEqual([0, 2.2, -1.3, 0.5, 0].map((turn) => expect.closeTo(turn)));
});

test("the television shows one channel, or none", () => {
  const { object, update } = standing("day-tv-set");
  const screen = partOf(object, -1);
  const shown = (channel: number) => {
    update({ channel }, 1);
    // Children 1 to 3 are the pictures. The channel is rounded, so 0.5 and 1.4 both show picture
    // 1, while 2.6 and -0.6 match none and give -1.
    return screen.children.slice(1, 4).findIndex(({ visible }) => visible);
  };
  expect([0, 0.5, 1.4, 2, 2.6, -0.6].map(shown)).toEqual([0, 1, 1, 2, -1, -1]);
});
