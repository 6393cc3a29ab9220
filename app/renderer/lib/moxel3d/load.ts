/**
 * NAME     load: loads the 3D character and the 3D library
 * PURPOSE  Every page that draws Moxel in 3D loads them once, on first use.
 * SCOPE    Exports loadMoxel3d.
 */
import type * as figure from "./figure.module.ts";
import type { Library } from "./library.ts";

export type Moxel3d = typeof figure & {
  /** The 3D library, which the other exports take as a parameter. */
  readonly T: Library;
};

let loading: Promise<Moxel3d> | null = null;

/** A failure is not kept: the next call tries again. */
export function loadMoxel3d(): Promise<Moxel3d> {
  loading ??= Promise.all([import("./three.module.ts"), import("./figure.module.ts")]).then(
    ([T, code]) => ({ T, ...code }),
    (error: unknown) => {
      loading = null;
      throw new Error("the 3D library did not load", { cause: error });
    },
  );
  return loading;
}
