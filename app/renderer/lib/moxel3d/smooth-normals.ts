/**
 * NAME     smooth-normals: shades a solid smoothly across its rounded edges
 * PURPOSE  The 3D library gives extruded solids one normal per triangle, which shows every facet.
 * SCOPE    Exports smoothNormals.
 */
import type { BufferGeometry } from "three";
import type { Library } from "./library.ts";

/** Faces that meet at more than this angle keep a sharp edge. */
const CREASE_COS = Math.cos((58 * Math.PI) / 180);
/** Points closer than this are one corner. */
const GRID = 1e5;

/** Weights each face by its area, so that a large flat face stays flat up to its bevel. */
export function smoothNormals(T: Library, geometry: BufferGeometry): BufferGeometry {
  const flat = geometry.index ? geometry.toNonIndexed() : geometry;
  const position = flat.getAttribute("position");
  const corners = new Map<string, number[]>();
  const faces: { area: number; x: number; y: number; z: number }[] = [];
  const keys: string[] = [];
  const [a, b, c] = [new T.Vector3(), new T.Vector3(), new T.Vector3()];
  for (let i = 0; i < position.count; i += 3) {
    [a, b, c].forEach((point, k) => {
      point.fromBufferAttribute(position, i + k);
      const key = point
        .toArray()
        .map((value) => Math.round(value * GRID))
        .join();
      keys.push(key);
      const sharing = corners.get(key);
      if (sharing) sharing.push(i / 3);
      else corners.set(key, [i / 3]);
    });
    const normal = c.sub(b).cross(a.sub(b));
    const area = normal.length();
    if (area > 0) normal.divideScalar(area);
    faces.push({ area, x: normal.x, y: normal.y, z: normal.z });
  }
  const normals = new Float32Array(position.count * 3);
  keys.forEach((key, corner) => {
    const own = faces[Math.floor(corner / 3)];
    if (!own) return;
    a.set(0, 0, 0);
    for (const index of corners.get(key) ?? []) {
      const face = faces[index];
      if (!face || face.x * own.x + face.y * own.y + face.z * own.z < CREASE_COS) continue;
      a.x += face.x * face.area;
      a.y += face.y * face.area;
      a.z += face.z * face.area;
    }
    a.normalize().toArray(normals, corner * 3);
  });
  flat.setAttribute("normal", new T.BufferAttribute(normals, 3));
  return flat;
}
