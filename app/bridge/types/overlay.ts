/**
 * NAME     overlay: what the main process and an overlay's page tell each other
 * PURPOSE  a scene, a page's words and the page's own address mean the same on both sides
 * SCOPE    types only; of the pages' libraries it takes the beats alone, whose file imports nothing
 * NOTES    every place and length is in native pixels of the overlay's display, from its top left corner
 */
import type { Box } from "#page/lib/common/geometry.ts";
import type { Beat, PointBeat, ShapeBeat, TargetBeat } from "#page/lib/moxel/script/beats/beat.ts";
import type { MoxelLook, MoxelSize, MoxelSkin } from "./settings.ts";

/**
 * What stands in the query of an overlay page's address. A change of skin, look, size or life reaches a page that stands
 * already by a push; one built later reads it here.
 */
export interface OverlayAddress {
  moxelSkin: MoxelSkin;
  moxelLook: MoxelLook;
  moxelSize: MoxelSize;
  /** "0" when he should hold still. */
  moxelLife: "1" | "0";
  /** He lives on this overlay. Where he moves in later, `overlay:resident` says so. */
  resident?: "1";
  /** His home is the panel at the clock; without it, the notch. */
  dock?: "corner";
}

// ---- a scene --------------------------------------------------------------------------------------------------------

/** The element on the screen that a beat was found to mean. */
export interface Grounding {
  grounded: true;
  bounds: Box;
  /** Finds the element again. */
  key?: string;
  /** An element, an entry of an open menu, or the title of the shut menu that holds the entry. */
  ledgerKind?: "ax" | "menu" | "menu-title";
  role?: string;
}
export type GroundedTarget = TargetBeat &
  Grounding & {
    /** A guide's first step, shown before the answer; the scene's first ink takes its place. */
    provisional?: true;
  };
/** A mark that could not be trusted. Nobody draws it. */
export interface WithheldTarget {
  kind: "target";
  withheld: string;
}
export type GroundedPoint = Extract<PointBeat, { x: number }> &
  Partial<Grounding> & {
    groundLabel?: string;
    groundMatch?: "exact" | "fuzzy";
    groundRole?: string;
  };
/** A constructed square that was moved onto the page's own line. */
export type StoodSquare = ShapeBeat & {
  __onInk: boolean;
  /** The page showed on which side of the line its figure lies. */
  __pageSide: boolean;
};
export type SceneBeat = Beat | GroundedTarget | WithheldTarget | GroundedPoint | StoodSquare;

/** Where a captured page is busy, light and written on. */
export interface PageMap {
  cols: number;
  rows: number;
  /** A cell's side. */
  cellPx: number;
  /** Row by row: 1 busy, 0 free. */
  cells: ArrayLike<number>;
  /** Each cell's mean luminance, 0 to 255. */
  luma: ArrayLike<number>;
  /** The edges of the page's surfaces, and its words: null until they are read, and when they could not be. */
  edges: Box[] | null;
  vedges: Box[] | null;
  cedges: Box[] | null;
  words: Box[] | null;
}

/** An element of the app in front, by the token that a script names it by. */
export interface SceneTarget {
  bounds: Box;
  role: string;
  label: string;
  enabled?: boolean;
}

export interface OverlayShow {
  beats: readonly SceneBeat[];
  /** Joins the live scene; without it the scene is replaced. */
  append?: boolean;
  /** How many of the first scene's beats stand on the screen already, and are not drawn or said again. */
  paintedCount?: number;
  /** The turn's lane: a lesson is drawn with his pen, an app is marked with the kit. */
  lane?: string;
  /** The mark that the user's words asked for. */
  asked?: string;
  /** Whether its lines will be heard; lines that won't are captioned. */
  spoken?: boolean;
  /** Whether the page beneath is light; null when nobody could tell. */
  lightBg?: boolean | null;
  /** It holds the stage until the turn ends. */
  holdForTurn?: boolean;
  /** It follows the live pointer: no captured picture pins it to a display. */
  livePointer?: boolean;
  /** Native pixels per pixel of the picture the beats were placed on; they have been lifted already. */
  coordScale?: number;
  occupancy?: PageMap;
  /** The display's size. */
  viewBox: { w: number; h: number };
  /** The pointer as the scene was made, when it is on this display. */
  cursorPos?: { x: number; y: number };
  axTargets?: Record<string, SceneTarget> | null;
  /** The guided session it belongs to: it stands until the next step, or the session's end. */
  session?: GuidedSession | null;
}

/** A guided session, as the chip on the screen tells of it. */
export interface GuidedSession {
  id: string;
  /** In the user's words. */
  goal: string;
  status: "active" | "paused" | "done";
}
