/*
 * Checks that the week's clips and their props agree in space and time. A clip's things are built
 * into one scene, posed at chosen times, and their world positions are compared with each other or
 * with the feet and palms worked out from the rig. The scene is shared between the calls for one
 * clip, so what a call returns has to be read before the next one moves it. The walking pole is
 * checked from the palm's frame alone, without a scene.
 */
import type { Object3D } from "three";
import { expect, test } from "vitest";
import { held, standing, valuesAt } from "#dev/test-kit/page/props.ts";
import { findClip, Moxel3DClips } from "../../clips/index.ts";
import { palmFrame, transform } from "../../clips/reach.ts";
import { restPose } from "../../rig/channels.ts";
import { DIM } from "../../rig/measures.ts";
import { computeNodes, mul } from "../../rig/nodes.ts";
import { sampleClip } from "../../rig/sampling.ts";
import type { Clip } from "../../rig/types.ts";
import * as T from "../../three.module.ts";

function clipOf(id: string): Clip {
  // An unknown id fails here by name and not later on a missing field.
  const clip = findClip(id);
  if (!clip) throw new Error(`There is no clip ${id}.`);
  return clip;
}

/** Builds what Moxel holds and what stands nearby, and returns the visible parts at a time. */
function stage({ items = [], props = [] }: Clip): (t: number) => Object3D[] {
  const scene = new T.Group();
  const updates: ((t: number) => void)[] = [];
  for (const { kind } of props) {
    const { object, update } = held(kind);
    scene.add(object);
    updates.push(update);
  }
  for (const { model, keys } of items) {
    const { object, update } = standing(model);
    scene.add(object);
    // A standing item gets the values of its keys at t as well as the time; a held prop gets the
    // time alone.
    updates.push((t) => update(valuesAt(keys, t), t));
  }
  return (t) => {
    for (const update of updates) update(t);
    // The updates change only local transforms, so the world matrices must be renewed before a
    // test reads them. Hidden parts and all below them are then skipped.
    scene.updateMatrixWorld(true);
    const parts: Object3D[] = [];
    scene.traverseVisible((part) => {
      if (part instanceof T.Mesh) parts.push(part);
    });
    return parts;
  };
}

/** Parts that look alike may have changed places. */
function picture(parts: readonly Object3D[]): string[] {
  return parts
    .map(({ matrixWorld }) => {
      const [place, size] = [new T.Vector3(), new T.Vector3()];
      matrixWorld.decompose(place, new T.Quaternion(), size);
      // Place and overall size are compared in hundredths of a unit, so 0.606 and 0.614 count as
      // equal. Rotation is left out.
      return [...place, size.length()].map((value) => Math.round(value * 100) + 0).join(" ");
    })
    .toSorted();
}

/** The yo-yo's spin runs on from loop to loop. */
const OWN = Moxel3DClips.week.filter(({ props = [], items = [] }) =>
  [...props.map(({ kind }) => kind), ...items.map(({ model }) => model)].some((name) =>
    /^wk[13]-(?!yoyo)/.test(name),
  ),
);

test.each(OWN.map(({ id }) => id))(
  "the things of %s look the same at both ends of the loop",
  (id) => {
    const clip = clipOf(id);
    const partsAt = stage(clip);
    const [start, end] = clip.cycle ?? [0, 0];
    // The start has to be turned into text before the end is posed. Both calls return the same
    // meshes, so a later reading would compare the end with itself.
    const first = picture(partsAt(start));
    expect(picture(partsAt(end))).toEqual(first);
  },
);

test("the feet stay on the pedals", () => {
  const clip = clipOf("wk-bike");
  const partsAt = stage(clip);
  const [start = 0, end = 0] = clip.cycle ?? [];
  for (let t = start; t < end; t += 0.07) {
    const nodes = computeNodes(sampleClip(clip, t, restPose()));
    const places = partsAt(t).map((part) => part.getWorldPosition(new T.Vector3()));
    for (const side of ["legL", "legR"] as const) {
      const leg = mul(mul(nodes.root, nodes.carrier), nodes[side]);
      const { c, h } = DIM.foot;
      // Half the pedal lies between the sole and its middle.
      const sole = new T.Vector3(...transform(leg, [c[0], c[1] - h[1] - 0.011, c[2]]));
      // The pedals are not looked up by name: the nearest visible part must have its origin within
      // 0.004 of the point below the sole.
      expect(Math.min(...places.map((place) => place.distanceTo(sole)))).toBeLessThan(0.004);
    }
  }
});

test.each([
  { id: "wk-bike", sides: ["L", "R"], from: 1.5, to: 4 },
  { id: "wk-moto", sides: ["R"], from: 1.5, to: 6 },
  // The cup, from the catch to the throw.
  { id: "wk-marathon", sides: ["R"], from: 2.55, to: 4.05 },
] as const)("the hands of $id stay on what they hold", ({ id, sides, from, to }) => {
  const clip = clipOf(id);
  // Held props are left out, so that only a standing item can be what the palm is near.
  const partsAt = stage({ ...clip, props: [] });
  for (let t = from; t < to; t += 0.07) {
    const places = partsAt(t).map((part) => part.getWorldPosition(new T.Vector3()));
    for (const side of sides) {
      const palm = new T.Vector3(...transform(palmFrame(clip.keys, side, t), [0, 0, 0]));
      expect(Math.min(...places.map((place) => place.distanceTo(palm)))).toBeLessThan(0.06);
    }
  }
});

test("the walking pole touches the ground at every stride and never enters it", () => {
  const { keys } = clipOf("wk-trek");
  const tip = (t: number) => transform(palmFrame(keys, "R", t), [0, -0.305, 0.02])[1];
  for (const stride of [0, 1, 2, 3]) {
    // The 24 samples, 0.05 seconds apart, span one stride of 1.2 seconds. At least nine of them
    // must find the tip lower than 0.02.
    const heights = Array.from({ length: 24 }, (_, i) => tip(1 + 1.2 * stride + 0.05 * i));
    expect(Math.min(...heights)).toBeGreaterThan(-0.015);
    expect(heights.filter((height) => height < 0.02).length).toBeGreaterThan(8);
  }
});
