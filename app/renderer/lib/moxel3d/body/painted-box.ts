/**
 * NAME     painted-box: where on its canvas the figure is drawn
 * PURPOSE  The overlay knows which pixels are Moxel's.
 * SCOPE    Exports createPaintedBox. Cheap enough for every frame.
 */
import type { Box3, Mesh, OrthographicCamera } from "three";
import type { Box, Size } from "../../common/geometry.ts";
import type { Library } from "../library.ts";

export interface Disc {
  x: number;
  y: number;
  z: number;
  r: number;
}

export type PaintedBox = ReturnType<typeof createPaintedBox>;

export function createPaintedBox(T: Library, camera: OrthographicCamera) {
  const all = new T.Box3();
  const one = new T.Box3();
  const point = new T.Vector3();
  const ray = new T.Raycaster();

  const worldBox = (mesh: Mesh): Box3 => {
    if (!mesh.geometry.boundingBox) mesh.geometry.computeBoundingBox();
    return one.copy(mesh.geometry.boundingBox ?? all).applyMatrix4(mesh.matrixWorld);
  };

  return {
    /** The union of meshes and discs in canvas pixels, or null if there are none. */
    bounds(meshes: readonly Mesh[], discs: readonly Disc[], canvas: Size, ppu: number): Box | null {
      all.makeEmpty();
      for (const mesh of meshes) all.union(worldBox(mesh));
      let [x0, y0, x1, y1] = [Infinity, Infinity, -Infinity, -Infinity];
      const include = (x: number, y: number, z: number, r: number) => {
        point.set(x, y, z).project(camera);
        const px = ((point.x + 1) / 2) * canvas.w;
        const py = ((1 - point.y) / 2) * canvas.h;
        x0 = Math.min(x0, px - r);
        x1 = Math.max(x1, px + r);
        y0 = Math.min(y0, py - r);
        y1 = Math.max(y1, py + r);
      };
      if (!all.isEmpty())
        for (const x of [all.min.x, all.max.x])
          for (const y of [all.min.y, all.max.y])
            for (const z of [all.min.z, all.max.z]) include(x, y, z, 0);
      for (const { x, y, z, r } of discs) include(x, y, z, r * ppu);
      return x0 > x1 ? null : { x: x0, y: y0, w: x1 - x0, h: y1 - y0 };
    },

    /** True if the canvas point lies on one of the meshes. */
    hit(meshes: Mesh[], x: number, y: number, canvas: Size): boolean {
      const at = new T.Vector2((2 * x) / canvas.w - 1, 1 - (2 * y) / canvas.h);
      ray.setFromCamera(at, camera);
      return ray.intersectObjects(meshes, false).length > 0;
    },
  };
}
