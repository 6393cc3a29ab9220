/**
 * NAME     build-cache: keeps the props and items that were built
 * PURPOSE  A clip that plays again soon needs no build, and old builds give their memory back.
 * SCOPE    Exports BuildCache and KEEP. Used by the prop layer.
 */
import type { Group, Material, Object3D } from "three";
import { attempt } from "../../common/attempt.ts";
import type { Library } from "../library.ts";
import type { Kit } from "./kit.ts";

/** Built props and items kept for later clips. */
export const KEEP = 8;

export type Update = (tau: number, params: Readonly<Record<string, number>>) => void;

export interface Build {
  root: Group;
  update: Update | undefined;
  /** Counts up; the lowest is the least recently used. */
  used: number;
}

export class BuildCache {
  readonly #T: Library;
  readonly #kit: Kit;
  readonly #builds = new Map<string, Build>();
  #uses = 0;

  constructor(T: Library, kit: Kit) {
    this.#T = T;
    this.#kit = kit;
  }

  get size(): number {
    return this.#builds.size;
  }

  get(key: string, make: () => { object: Object3D; update?: Update }): Build {
    let build = this.#builds.get(key);
    if (!build) {
      const { object, update } = make();
      build = { root: new this.#T.Group().add(object), update, used: 0 };
      this.#builds.set(key, build);
    }
    build.used = ++this.#uses;
    return build;
  }

  /** Frees the least recently used builds beyond KEEP, except those in use. */
  evict(inUse: ReadonlySet<Build>): void {
    const unused = [...this.#builds].filter(([, build]) => !inUse.has(build));
    unused.sort(([, a], [, b]) => a.used - b.used);
    for (const [key, build] of unused.slice(0, Math.max(0, this.size - KEEP))) {
      this.#builds.delete(key);
      this.#free(build.root);
    }
  }

  dispose(): void {
    for (const { root } of this.#builds.values()) {
      root.removeFromParent();
      this.#free(root);
    }
    this.#builds.clear();
    for (const material of this.#kit.materials()) disposeMaterial(material);
  }

  /** Leaves the materials that other builds or the body use. */
  #free(root: Object3D): void {
    const shared = new Set<Material | null>([...this.#kit.materials(), this.#kit.limb]);
    root.traverse((object) => {
      if (!(object instanceof this.#T.Mesh)) return;
      attempt(() => object.geometry.dispose());
      const materials: Material[] = [object.material].flat();
      for (const material of materials) if (!shared.has(material)) disposeMaterial(material);
    });
  }
}

/** The GPU context may be gone already. */
function disposeMaterial(material: Material & { map?: { dispose(): void } | null }): void {
  attempt(() => {
    material.map?.dispose();
    material.dispose();
  });
}
