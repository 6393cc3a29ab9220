/**
 * NAME     libraries: what the resident needs from the libraries that draw Moxel in 3D
 * PURPOSE  The 2D and the 3D body supply the same day and life, so the host treats them alike.
 * SCOPE    Types only. The libraries are optional entries of `pieces`.
 */
import type { MoxelSkin } from "#bridge/types/settings.ts";
import type { Box, Size } from "#page/lib/common/geometry.ts";
import type { LifeControls, LifeHandle } from "#page/lib/moxel/character/life/index.ts";
import type { World } from "#page/lib/moxel/character/world/index.ts";

/** The part of the idle day that both bodies supply. */
export type ResidentDay = Pick<
  World,
  "start" | "pause" | "resume" | "settle" | "sleep" | "setNext"
> & { current(): { id: string } | null };

/** The part of Moxel's life that both bodies supply. */
export type ResidentLife = LifeControls & Pick<LifeHandle, "inert">;

/** Moxel drawn on a canvas inside the resident's box. */
export interface Body3d {
  readonly canvas: HTMLElement;
  readonly world: ResidentDay;
  readonly life: ResidentLife;
  readonly mind: { playOnce(clip: string): boolean };
  /** True if the window point lies on a painted pixel. */
  hit: (x: number, y: number) => boolean;
  /** The figure's padded bounds in window points. */
  painted: () => Box | null;
  grab: (x: number) => void;
  drag: (dx: number) => void;
  /** Moxel's box then ends left of `right`, a window point, however hard the throw. */
  drop: (right: number) => void;
  setSkin: (skin: MoxelSkin) => void;
  setSize: (dims: Size) => void;
  setAway: (on: boolean) => void;
  stop: () => void;
}

export interface Body3dOptions {
  /** The result of `load`. */
  lib: unknown;
  host: HTMLElement;
  dims: Size;
  skin: MoxelSkin;
  reduce: () => boolean;
  onIdle: (idle: boolean) => void;
  onFail: (reason: string) => void;
  onLanded: (dx: number) => void;
  onPainted: () => void;
}

export interface Resident3dLibrary {
  /** The short activities of the 3D day. */
  readonly MOMENTS: readonly string[];
  /** Loads the 3D drawing library, once per page. */
  load(): Promise<unknown>;
  create(options: Body3dOptions): Body3d;
}

/** Decides whether this computer can draw in 3D. */
export interface LookLibrary {
  probe(doc: Document): { webgl: boolean; gpu: string };
  choose(facts: { setting: string; webgl: boolean; gpu: string }): { look: string; reason: string };
}
