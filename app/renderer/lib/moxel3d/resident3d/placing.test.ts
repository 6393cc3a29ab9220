/*
 * Checks which clips need the wide window: those that bring items along or move the root along x
 * or z, but not those that only move it up.
 */
import { expect, test } from "vitest";
import type { Clip } from "../rig/index.ts";
import { needsWide } from "./placing.ts";

const CLIP: Clip = {
  id: "",
  name: "",
  category: "",
  duration: 1,
  loop: false,
  layers: {},
  keys: {},
};

// The keys appear both as a bare list and as an object with a list inside, since needsWide has to
// read both forms.
test.each<{ name: string; clip: Partial<Clip>; isWide: boolean }>([
  { name: "a jump on the spot", clip: { keys: { "root.y": [[0, 1]] } }, isWide: false },
  { name: "a step aside", clip: { keys: { "root.x": [[0, 0.2]] } }, isWide: true },
  { name: "a sway forward", clip: { keys: { "root.z": { keys: [[0, 0.2]] } } }, isWide: true },
  { name: "a thing beside the feet", clip: { items: [{ model: "", x: 0, z: 0 }] }, isWide: true },
])("$name: wide $isWide", ({ clip, isWide }) => {
  // The spread makes a new clip for each row. needsWide remembers its answers by object, so a
  // shared clip would keep the first one.
  expect(needsWide({ ...CLIP, ...clip })).toBe(isWide);
});
