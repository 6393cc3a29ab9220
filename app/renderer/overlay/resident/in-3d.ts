/**
 * NAME     in-3d: joins the 3D character to the overlay
 * PURPOSE  The 3D code is loaded when Moxel is first drawn in 3D, and never in the 2D look.
 * SCOPE    Exports startIn3d. It runs before the resident starts.
 */
import { play } from "#page/lib/moxel/team-welcome/team-welcome3d/index.ts";
import { loadMoxel3d, type Moxel3d } from "#page/lib/moxel3d/load.ts";
import { MoxelLook } from "#page/lib/moxel3d/look.ts";
import { pieces } from "../registry.ts";
import { page } from "../page-state.ts";
import { resident } from "./state.ts";

export function startIn3d(): void {
  let loaded: Moxel3d | null = null;
  pieces.moxelLook = MoxelLook;
  pieces.resident3d = {
    get MOMENTS() {
      return loaded?.Moxel3DMind.MOMENTS ?? [];
    },
    async load() {
      loaded = await loadMoxel3d();
      joinCursor(loaded);
      joinWelcome(loaded);
    },
    create(options) {
      if (!loaded) throw new Error("not loaded");
      return loaded.MoxelResident3D.create({ ...options, lib: loaded.T });
    },
  };
}

/** Moxel flies in 3D only while the resident is drawn in 3D, so the library is there by then. */
function joinCursor({ T, MoxelCursor3D }: Moxel3d): void {
  if (pieces.cursor3d) return;
  const cursor = MoxelCursor3D.create({
    load: () => Promise.resolve(T),
    want: () => resident.body3d !== null,
    skin: () => page.residentSkin,
  });
  pieces.cursor3d = cursor;
  pieces.attachCursor3d = (node) => cursor.attach(node);
}

function joinWelcome(moxel3d: Moxel3d): void {
  pieces.teamWelcome3d = { play: (options) => play({ ...options, moxel3d }) };
}
