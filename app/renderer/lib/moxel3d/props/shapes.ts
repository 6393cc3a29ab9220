/**
 * NAME     shapes: helpers that several prop sets build with
 * PURPOSE  Bars that follow two moving points, things that grow, and boxes of an exact size.
 * SCOPE    Exports exactBox, grow, unitRod and setRod.
 */
import type { Mesh, Object3D } from "three";
import type { Triple } from "../rig/types.ts";
import type { Kit, PartOptions } from "./kit.ts";

/** The kit adds the rounding to a box's width and height; this box measures what is asked. */
export function exactBox(
  kit: Kit,
  w: number,
  h: number,
  d: number,
  color: string,
  options: PartOptions = {},
): Mesh {
  const edge = 0.0002;
  const asked = options.r ?? 0.12 * Math.min(w, h, d);
  const r = Math.min(asked, w / 4 - edge, h / 4 - edge, d / 2 - edge);
  return kit.box(w - 2 * r, h - 2 * r, d, color, { ...options, r });
}

/** Never scales to 0, which would make the matrix singular. */
export function grow(object: Object3D, scale: number): void {
  object.scale.setScalar(Math.max(0.001, scale));
}

/** A bar of length 1 along y, to be laid with setRod. */
export function unitRod(kit: Kit, r: number, color: string, options: PartOptions = {}): Mesh {
  return kit.cyl(r, r, 1, color, { seg: 10, ...options });
}

/** Lays a unit rod between two points. When they coincide, the rod keeps its direction. */
export function setRod({ T }: Kit, rod: Mesh, a: Triple, b: Triple): void {
  const [from, to] = [new T.Vector3(...a), new T.Vector3(...b)];
  const distance = from.distanceTo(to);
  rod.position.copy(from).lerp(to, 0.5);
  rod.scale.set(1, Math.max(0.0001, distance), 1);
  if (distance < 0.000001) return;
  rod.quaternion.setFromUnitVectors(new T.Vector3(0, 1, 0), to.sub(from).divideScalar(distance));
}
