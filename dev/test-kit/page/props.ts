/**
 * NAME     props: builds what the 3D character holds or stands beside
 * PURPOSE  Tests pose a registered prop at a moment of its clip, and look at its parts.
 * SCOPE    held, standing, valuesAt, partOf
 */
import type { Object3D } from "three";
import { Moxel3DProps } from "#page/lib/moxel3d/props/index.ts";
import { sampleKeys } from "#page/lib/moxel3d/rig/sampling.ts";
import type { ItemEntry } from "#page/lib/moxel3d/rig/types.ts";
import * as T from "#page/lib/moxel3d/three.module.ts";

const { ITEMS, KINDS, makeKit } = Moxel3DProps;
const kit = makeKit(T);
const still = () => undefined;

export function held(kind: string): { object: Object3D; update: (t: number) => void } {
  const built = KINDS.get(kind)?.build(kit);
  if (!built) throw new Error(`${kind} is not registered.`);
  return "update" in built ? built : { object: built, update: still };
}

/** Parameters that an update leaves out are at rest. */
export function standing(model: string) {
  const entry = ITEMS.get(model);
  const built = entry?.build(kit);
  if (!entry || !built) throw new Error(`${model} is not registered.`);
  const { object, update: pose } = "update" in built ? built : { object: built, update: still };
  const rest = Object.fromEntries(
    Object.entries(entry.params).map(([name, row]) => [name, row[2]]),
  );
  return {
    object,
    update: (params: Readonly<Record<string, number>>, t = 0) => pose({ ...rest, ...params }, t),
  };
}

/** An item's parameters at a moment of its clip. */
export function valuesAt(keys: ItemEntry["keys"] = {}, t: number): Record<string, number> {
  return Object.fromEntries(
    Object.entries(keys).map(([name, list]) => [name, sampleKeys(list, t)]),
  );
}

export function partOf(object: Object3D, at: number): Object3D {
  const part = object.children.at(at);
  if (!part) throw new Error("The prop has no such part.");
  return part;
}
