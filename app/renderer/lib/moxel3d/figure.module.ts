/**
 * NAME     figure: everything that draws and moves Moxel in 3D
 * PURPOSE  Built as one file of its own, so that a page in the 2D look never loads it.
 * SCOPE    Pages reach it through `load.ts`, and import its modules only as types.
 */
export { Moxel3DBody } from "./body/index.ts";
export { Moxel3DClips } from "./clips/index.ts";
export { MoxelCursor3D } from "./cursor3d/index.ts";
export { Moxel3DMind } from "./mind/index.ts";
export { Moxel3DPersonalities } from "./personalities.ts";
export { Moxel3DProps } from "./props/index.ts";
export { MoxelResident3D } from "./resident3d/index.ts";
export { MoxelRig3D } from "./rig/index.ts";
