/*
 * Builds one rounded solid and walks its vertices, comparing the normals of those that share a
 * position.
 */
import * as T from "three";
import { expect, test } from "vitest";
import { clay, roundedShape } from "./body/shapes.ts";

test("facets of a rounded edge share one normal where they meet, and the flat front stays flat", () => {
  const solid = clay(T, roundedShape(T, 0.5, 0.4, 0.1), 0.2, 0.05);
  const [position, normal] = [solid.getAttribute("position"), solid.getAttribute("normal")];
  const shades = new Map<string, T.Vector3>();
  let widest = 0;
  for (let i = 0; i < position.count; i++) {
    const point = new T.Vector3().fromBufferAttribute(position, i);
    const shade = new T.Vector3().fromBufferAttribute(normal, i);
    // Depth is 0.2, so z near 0.1 selects the front face.
    if (point.z > 0.0999) expect(shade.z).toBeGreaterThan(0.99);
    const key = String(point.toArray().map((value) => Math.round(value * 10_000)));
    // A first visit compares the normal with itself and adds 0; later ones compare with the
    // previous normal there.
    widest = Math.max(widest, shade.distanceTo(shades.get(key) ?? shade));
    shades.set(key, shade);
  }
  expect(widest).toBeLessThan(0.01);
});
