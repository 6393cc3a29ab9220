/*
 * Plays each clip that has props or items through the registered things. Steps of 0.1 s drive the
 * updates, key values are held against the declared ranges, and at the end each part must have a
 * finite world matrix.
 */
import type { Object3D } from "three";
import { expect, test } from "vitest";
import { held, standing, valuesAt } from "#dev/test-kit/page/props.ts";
import { Moxel3DClips } from "../clips/index.ts";
import type { Clip } from "../rig/types.ts";
import { Moxel3DProps } from "./index.ts";

const { ISSUES, ITEMS } = Moxel3DProps;
const CLIPS: readonly Clip[] = Object.values(Moxel3DClips).flat();

test("registers every set without an issue", () => {
  expect(ISSUES).toEqual([]);
});

test.each(CLIPS.filter(({ props, items }) => props ?? items))(
  "$id names registered things, keys their parameters in range, and moves them",
  ({ props = [], items = [], duration }) => {
    const isPlaced = (object: Object3D) => {
      object.updateMatrixWorld(true);
      object.traverse((part) =>
        expect(part.matrixWorld.elements.every(Number.isFinite)).toBe(true),
      );
    };
    for (const { kind } of props) {
      const { object, update } = held(kind);
      // One object gets all the times in order, so a prop that remembers earlier frames is tested
      // as in playback.
      for (let t = 0; t <= duration; t += 0.1) update(t);
      isPlaced(object);
    }
    for (const { model, keys } of items) {
      const params = ITEMS.get(model)?.params ?? {};
      const { object, update } = standing(model);
      for (let t = 0; t <= duration; t += 0.1) {
        const values = valuesAt(keys, t);
        for (const [name, value] of Object.entries(values)) {
          // A key without a declared parameter gets NaN limits, and each comparison with NaN
          // fails, so a misspelt name fails the test.
          const [min, max] = params[name] ?? [NaN, NaN];
          // An overshooting ease may pass the range a little.
          expect(value, name).toBeGreaterThanOrEqual(min - 0.11);
          expect(value, name).toBeLessThanOrEqual(max + 0.11);
        }
        update(values, t);
      }
      isPlaced(object);
    }
  },
);
