/**
 * NAME     registry: the functions that the overlay's modules offer each other
 * PURPOSE  A module can call one that starts later, or that imports it, and works without it.
 * SCOPE    pieces. Call an entry as `pieces.name?.()`.
 */
import type { MoxelSkin } from "#bridge/types/settings.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import type { TextBeat } from "#page/lib/moxel/script/beats/beat.ts";
import type { StyleContext } from "#page/lib/moxel/ink/teach-style.ts";
import type { LookLibrary, Resident3dLibrary } from "./resident/libraries.ts";
import type { WelcomePlayer, WelcomePlayer3d } from "./welcome/players.ts";
import type { InkBeat, PlacedPoint, PointScene, SceneLayer } from "./scene/layer.ts";

/** A module adds its entries when it starts, so a module that failed to start has none. */
export const pieces: Partial<Pieces> = {};

export interface Pieces {
  // ---- the resident, its welcome and its cues ----
  /** Brings Moxel out of the dock. */
  summonResident: () => void;
  /** Removes the live cue beside Moxel. */
  clearCue: () => void;
  teamWelcomeStop: (reason: "scene" | "interrupted") => void;
  /** While true, the end of a scene leaves the resident hidden. */
  teamWelcomePlaying: () => boolean;
  /** Offers a cursor node to the 3D body. */
  attachCursor3d: (node: SVGGElement) => unknown;

  // ---- libraries of the resident. Register them before `startResident` runs. ----
  /** Without these two, Moxel is drawn in 2D. */
  moxelLook: LookLibrary;
  resident3d: Resident3dLibrary;
  /** Without it, the welcome is refused as "unavailable" and Moxel waves instead. */
  teamWelcome: WelcomePlayer;
  teamWelcome3d: WelcomePlayer3d;

  // ---- the teach cursor ----
  /** Moxel's current box while flying or drawing, in window points. */
  characterAwayBox: () => Box | null;

  // ---- the pen: replaces the plain trace. Each adds its job with `queueTeachJob` and returns. ----
  penShape: (layer: SceneLayer, beat: InkBeat, context: StyleContext) => void;
  penText: (layer: SceneLayer, beat: TextBeat, context: StyleContext) => void;

  // ---- teaching with Moxel Life: used instead of the pen while `lifeTeachOn` returns true ----
  lifeTeachOn: () => boolean;
  lifeTeachPaint: (layer: SceneLayer, beat: InkBeat, context: StyleContext) => void;
  lifeTeachWrite: (layer: SceneLayer, beat: TextBeat, context: StyleContext) => void;
  /** Runs as a job of the teach queue, and ends with `cleanupPoint`. */
  lifePoint: (beat: PlacedPoint, scene: PointScene) => Promise<void>;
  /** Runs as a job of the teach queue. `cancelIf` turns true when more beats have arrived. */
  lifeParkAway: (layer: SceneLayer, cancelIf: () => boolean) => Promise<void>;
  /** Stops the lives of the cursor nodes inside `within`, or all of them. */
  lifeCursorsStop: (within?: Element) => void;
  /** True if the node's own life moves its face with the voice. */
  lifeSpeaks: (node: SVGGElement) => boolean;

  // ---- the teaching board ----
  boardHolds: () => boolean;
  boardSceneFaded: () => void;
  boardClose: (why: string) => void;

  // ---- computer-use runs and walkthroughs ----
  /** While true, the end of a scene leaves the resident hidden. */
  actLayerOut: () => boolean;
  /** The one 3D body for cursor nodes. Without it, a run is acted out in 2D. */
  cursor3d: {
    /** Returns false if the node stays in 2D. */
    attach: (node: SVGGElement, options: { want: () => boolean; skin: () => MoxelSkin }) => boolean;
    detach: (node: SVGGElement) => void;
    holder: () => Element | null;
    /** Builds the body ahead of use. */
    warm: () => unknown;
  };
  /** Drops the scene's walkthrough and reports that it is no longer live. */
  dropWalk: () => void;

  // ---- captions ----
  /** Keeps the subtitle off the cards. Call it when those have moved. */
  placeSubtitle: () => void;

  // ---- controls and selections ----
  /** Reports the positions of the page's controls to the main process. */
  reportControls: () => void;
}
