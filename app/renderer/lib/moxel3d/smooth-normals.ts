/**
 * NAME     smooth-normals: shades a solid smoothly across its rounded edges
 * PURPOSE  The 3D library gives extruded solids one normal per triangle, which shows every facet.
 * SCOPE    Exports smoothNormals.
 */
import type { BufferGeometry, Vector3 } from "three";
import type { Library } from "./library.ts";

/** Faces that meet at more than this angle keep a sharp edge. */
const CREASE_COS = Math.cos((58 * Math.PI) / 180);
/** Points closer than this are one corner. */
const GRID = 1e5;

/** Weights each face by the area of its whole plane, so that a flat side stays flat up to its bevel. */
export function smoothNormals(T: Library, geometry: BufferGeometry): BufferGeometry {
  const solid = geometry.index ? geometry.toNonIndexed() : geometry;
  const position = solid.getAttribute("position");
  const planes = new Map<string, number>();
  const corners = new Map<string, Face[]>();
  const cornerKeys: string[] = [];
  const faces: Face[] = [];
  const [a, b, c] = [new T.Vector3(), new T.Vector3(), new T.Vector3()];
  for (let i = 0; i < position.count; i += 3) {
    a.fromBufferAttribute(position, i);
    b.fromBufferAttribute(position, i + 1);
    c.fromBufferAttribute(position, i + 2);
    const keys = [a, b, c].map((corner) => keyOf(corner));
    const normal = new T.Vector3().subVectors(c, b).cross(a.sub(b));
    const area = normal.length();
    normal.normalize();
    const plane = `${keyOf(normal, 100)},${Math.round(b.dot(normal) * 1000)}`;
    planes.set(plane, (planes.get(plane) ?? 0) + area);
    const face = { normal, plane };
    faces.push(face);
    for (const key of keys) {
      cornerKeys.push(key);
      corners.set(key, [...(corners.get(key) ?? []), face]);
    }
  }
  const normals = new Float32Array(position.count * 3);
  cornerKeys.forEach((key, corner) => {
    const own = faces[Math.floor(corner / 3)];
    a.set(0, 0, 0);
    for (const { normal, plane } of corners.get(key) ?? [])
      if (own && own.normal.dot(normal) > CREASE_COS)
        a.addScaledVector(normal, planes.get(plane) ?? 0);
    a.normalize().toArray(normals, corner * 3);
  });
  solid.setAttribute("normal", new T.BufferAttribute(normals, 3));
  return solid;
}

interface Face {
  normal: Vector3;
  plane: string;
}

function keyOf({ x, y, z }: Vector3, grid = GRID): string {
  return `${Math.round(x * grid)},${Math.round(y * grid)},${Math.round(z * grid)}`;
}
