/*
 * Builds the office props, sets them to chosen clip times and checks where their parts end up and
 * whether they show. Positions come out in the R palm's frame, so checks against the cup, the head
 * or the other hand first carry them through palmFrame into the common frame. Moving parts are
 * picked by their index in the group, and several times repeat the clips' loop bounds as plain
 * numbers, so reordering parts or retiming a clip means changing these tests as well.
 */
import { expect, test } from "vitest";
import { held, partOf } from "#dev/test-kit/page/props.ts";
import { office } from "../../clips/office.ts";
import { palmFrame, transform } from "../../clips/reach.ts";
import { restPose } from "../../rig/channels.ts";
import { DIM } from "../../rig/measures.ts";
import { computeNodes, invertRigid, mul } from "../../rig/nodes.ts";
import { sampleClip } from "../../rig/sampling.ts";
import type { Triple } from "../../rig/types.ts";
import * as T from "../../three.module.ts";

const keysOf = (id: string) => office.find((clip) => clip.id === id)?.keys ?? {};

test("the ball touches the bat at both strokes and is hidden outside the rally", () => {
  const { object, update } = held("office-bat");
  const ball = partOf(object, 4);
  for (const [t, side] of [
    [1.15, -1],
    [2.35, 1],
  ] as const) {
    update(t);
    // The slack is needed because the flight is blended between rows 1/60 s apart, which cuts the
    // corner where the ball turns round at the bat.
    expect(ball.position.distanceTo(new T.Vector3(side * 0.031, -0.13, 0.035))).toBeLessThan(0.02);
  }
  update(0.3);
  expect(ball.visible).toBe(false);
});

test("the coffee runs from the spout into the cup, and only while the pot is tilted", () => {
  const { object, update } = held("office-coffee-pot");
  const stream = object.children.at(-1);
  if (!(stream instanceof T.Mesh)) throw new Error("The pot has no stream.");
  const shown = [0.5, 2.8, 3.3].map((t) => (update(t), stream.visible));
  expect(shown).toEqual([false, true, false]);

  const points = stream.geometry.getAttribute("position");
  // The tube's vertices run ring by ring from the spout, so the last one lies on the rim of the
  // end in the cup. The draw range does not affect it.
  const last = new T.Vector3().fromBufferAttribute(points, points.count - 1);
  const end = transform(palmFrame(keysOf("coffeepour"), "R", 2.8), last.toArray() as Triple);
  const cup = transform(palmFrame(keysOf("coffeepour"), "L", 2.8), [0.11, 0.028, 0.1]);
  expect(Math.hypot(end[0] - cup[0], end[2] - cup[2])).toBeLessThan(0.03);
});

test("the coffee pot's spout stays out of the head", () => {
  const clip = office.find(({ id }) => id === "coffeepour");
  if (!clip?.cycle) throw new Error("The clip has no loop.");
  const spout: Triple = [-0.295, 0.1, 0.07];
  const { h, r } = DIM.head;
  for (let t = clip.cycle[0]; t < clip.cycle[1]; t += 0.1) {
    const { carrier, trunk, head, hc, root } = computeNodes(sampleClip(clip, t, restPose()));
    // Multiplies from the root outwards, parent before child, to get the head's place in the
    // common frame.
    const skull = [carrier, trunk, head, hc].reduce((world, local) => mul(world, local), root);
    const tip = transform(invertRigid(skull), transform(palmFrame(clip.keys, "R", t), spout));
    // The head is a box whose edges are rounded by `r`.
    const beyond = tip.map((v, axis) => Math.max(0, Math.abs(v) - (h[axis] ?? 0) + r));
    // `beyond` is measured from the box shrunk by `r`, so a length of `r` is the rounded surface
    // itself. The spout's tip may dip up to 0.02 below it.
    expect(Math.hypot(...beyond)).toBeGreaterThan(r - 0.02);
  }
});

test("the paper plane waits in the hand, flies off, and is folded anew", () => {
  const { object, update } = held("office-paper-plane");
  const plane = partOf(object, 0);
  // Shares of a loop that starts at 0.6 s and lasts 4 s: 0.85 means 4.0 s, in the gap between the
  // old plane and the new.
  const at = (share: number) => (update(0.6 + 4 * share), plane.visible);
  expect([0.3, 0.5, 0.85, 0.97].map(at)).toEqual([true, true, false, true]);
  update(0.6 + 4 * 0.3);
  // Cloned because update writes into the same vector.
  const inHand = plane.position.clone();
  update(0.6 + 4 * 0.6);
  expect(plane.position.distanceTo(inHand)).toBeGreaterThan(0.4);
});

test("each juggled ball passes through both hands", () => {
  const { object, update } = held("office-juggling-balls");
  for (const ball of object.children) {
    const closest = { L: 9, R: 9 };
    for (let t = 0.6; t < 4.2; t += 1 / 60) {
      update(t);
      const place = transform(
        palmFrame(keysOf("juggle"), "R", t),
        ball.position.toArray() as Triple,
      );
      for (const side of ["L", "R"] as const) {
        const palm = transform(palmFrame(keysOf("juggle"), side, t), [0, 0, 0]);
        const gap = new T.Vector3(...place).distanceTo(new T.Vector3(...palm));
        closest[side] = Math.min(closest[side], gap);
      }
    }
    // The larger of the two gaps must pass, so one hand is not enough. A resting ball lies about
    // 0.065 from the palm's origin, the length of BALL_ON_ARM, which leaves little room under
    // 0.07.
    expect(Math.max(closest.L, closest.R)).toBeLessThan(0.07);
  }
});

test("the trigger is squeezed three times a loop", () => {
  const { object, update } = held("office-spray-bottle");
  const trigger = partOf(object, 4);
  const turn = (share: number) => (update(0.6 + 3.6 * share), trigger.rotation.z);
  // At rest the angle comes out as -0, which closeTo accepts as 0.
  expect([0, 0.2, 0.33, 0.5, 0.65, 0.97].map(turn)).toEqual(
    [0, 0, -0.5, 0, -0.5, -0.5].map((angle) => expect.closeTo(angle, 3)),
  );
});
