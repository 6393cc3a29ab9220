/**
 * NAME     libraries: what the resident needs from the libraries that animate Moxel
 * PURPOSE  The 2D and the 3D body supply the same day and life, so the host treats them alike.
 * SCOPE    Types only. The optional libraries are entries of `pieces`.
 */
import type { MoxelSkin } from "#bridge/types/settings.ts";
import type { Box, Size } from "#page/lib/common/geometry.ts";
import type { LifeHandle } from "#page/lib/moxel/character/life/index.ts";
import type { Stage } from "#page/lib/moxel/character/perform/stage.ts";

export interface DayState {
  readonly id: string;
}

/** The idle day. */
export interface World {
  start: () => void;
  pause: () => void;
  resume: () => void;
  /** Eases Moxel to rest. Returns the length of the blend in ms. */
  settle: () => number;
  sleep: (on: boolean) => void;
  current: () => DayState | null;
  setNext?: (next?: (lastId: string | null) => DayState) => void;
}

export interface WorldLibrary {
  readonly STATES: readonly DayState[];
  stateById(id: string): DayState | undefined;
  createWorld(
    box: HTMLElement,
    drawing: SVGSVGElement,
    options: { rest: boolean; onIdle: (idle: boolean) => void; skin: () => MoxelSkin },
  ): World;
}

export interface WeekLibrary {
  readonly STATES: readonly DayState[];
  install(world: WorldLibrary): unknown;
  nextFor(lastId: string | null, now: Date, stateById: WorldLibrary["stateById"]): DayState;
}

export interface PerformLibrary {
  install(world: WorldLibrary): unknown;
  createStage(options: {
    world: World;
    life: LifeHandle;
    notchSide: () => "left" | "right";
    cardBelow: boolean;
  }): Stage;
}

/** Moxel drawn on a canvas inside the resident's box. */
export interface Body3d {
  readonly canvas: HTMLElement;
  readonly world: World;
  readonly life: LifeHandle;
  readonly mind: { playOnce(clip: string): boolean };
  /** True if the window point lies on a painted pixel. */
  hit: (x: number, y: number) => boolean;
  /** The figure's padded bounds in window points. */
  painted: () => Box | null;
  grab: (x: number) => void;
  drag: (dx: number) => void;
  drop: () => void;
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
