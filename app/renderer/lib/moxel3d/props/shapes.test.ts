/*
 * Pins setRod's early return: coinciding ends give no direction to aim at, so the quaternion from
 * the previous call has to survive.
 */
import { expect, test } from "vitest";
import * as T from "../three.module.ts";
import { makeKit } from "./kit.ts";
import { setRod, unitRod } from "./shapes.ts";

test("a rod keeps its direction when its ends meet", () => {
  const kit = makeKit(T);
  const rod = unitRod(kit, 0.01, "#123456");
  setRod(kit, rod, [0, 0, 0], [1, 0, 0]);
  const direction = rod.quaternion.clone();
  setRod(kit, rod, [1, 0, 0], [1, 0, 0]);
  expect(rod.quaternion.equals(direction)).toBe(true);
});
