/**
 * NAME     page-state: state shared by the overlay page's modules
 * PURPOSE  State that several modules write lives on one typed object.
 * SCOPE    page; pieces holds what one piece offers the others
 * NOTES    The scene id only increases. Async work remembers the id that it started under and stops
 *          when that changes.
 */
import type { OverlayShow, PageMap } from "#bridge/types/overlay.ts";
import type { MoxelSkin } from "#bridge/types/settings.ts";
import type { Box } from "#page/lib/common/geometry.ts";

export interface SpeechState {
  /** The voice is speaking. */
  active: boolean;
  /** Speech has ended since the last scene was shown. */
  endedSinceShow: boolean;
}

export const page = {
  activeSceneId: 0,
  /** The page beneath the live scene. */
  occupancy: null as PageMap | null,
  /** The controls beneath the scene, as reported by the app. */
  controls: [] as readonly Box[],
  showLane: "",
  showAsked: "",
  /** The scene's lines are spoken. */
  spokenTurn: false,
  lightBg: null as boolean | null,
  holdForTurn: false,
  /** The guided session whose step is showing; null for any other scene. */
  guidedBy: null as string | null,
  speechState: { active: false, endedSinceShow: false } as SpeechState,
  /** The last reported pointer position, in window points. */
  pointer: null as { x: number; y: number } | null,
  residentSkin: "turquoise" as MoxelSkin,
};

/** Functions that modules offer each other. Each is absent until its module has started. */
export interface Pieces {
  /** Removes the live cue beside Moxel. */
  clearCue: () => void;
  /** Brings Moxel out of the dock. */
  summonResident: () => void;
  /** Reports the positions of the page's controls to the main process. */
  reportControls: () => void;
  /** Removes the scene and its walkthrough. */
  dropWalk: () => void;
  /** Moxel's current box while flying or drawing, in window points. */
  characterAwayBox: () => { x: number; y: number; w: number; h: number } | null;
}
export const pieces: Partial<Pieces> = {};

/** Everything of a scene lies in here; clearing a scene empties it. */
export function sceneRoot(): HTMLElement {
  const root = document.getElementById("overlay-root");
  if (!root) throw new Error("the page has no scene root");
  return root;
}

/**
 * A replacing show sets all of the turn's state; an appending one updates only the fields that it
 * has.
 */
export function noteShow(show: OverlayShow): void {
  if (!show.append) {
    page.showLane = show.lane ?? "";
    page.showAsked = show.asked ?? "";
    page.spokenTurn = show.spoken === true;
    page.lightBg = show.lightBg ?? null;
    page.occupancy = null;
    page.controls = [];
    page.guidedBy = show.session?.id ?? null;
    page.speechState.endedSinceShow = false;
  }
  if (show.axTargets) page.controls = controlsIn(show);
  page.holdForTurn = show.holdForTurn === true;
  if (show.occupancy) page.occupancy = show.occupancy;
}

/** As a fraction of the screen. Anything larger is a container. */
const LARGEST_CONTROL = 0.02;

function controlsIn({ axTargets, viewBox: { w, h } }: OverlayShow): Box[] {
  const boxes = Object.values(axTargets ?? {}).map(({ bounds }) => bounds);
  return boxes.filter((box) => box.w * box.h <= LARGEST_CONTROL * w * h);
}

export function reducedMotion(): boolean {
  return matchMedia("(prefers-reduced-motion: reduce)").matches;
}
