/**
 * NAME     page-state: what the pieces of an overlay's page share
 * PURPOSE  state that several pieces write stands on one typed object
 * SCOPE    page; pieces holds what one piece offers the others
 * NOTES    the scene's number only ever rises. Whatever waits for something keeps the number it began under, and stops
 *          when another is live
 */
import type { OverlayShow, PageMap } from "#bridge/types/overlay.ts";
import type { MoxelSkin } from "#bridge/types/settings.ts";
import type { Box } from "#page/lib/common/geometry.ts";

export interface SpeechState {
  /** The voice is speaking. */
  active: boolean;
  /** It has ended since the last show. */
  endedSinceShow: boolean;
}

export const page = {
  activeSceneId: 0,
  /** The page beneath the live scene. */
  occupancy: null as PageMap | null,
  /** The controls beneath it, as far as the app told of them. */
  controls: [] as readonly Box[],
  showLane: "",
  showAsked: "",
  /** The scene's lines will be heard. */
  spokenTurn: false,
  lightBg: null as boolean | null,
  holdForTurn: false,
  /** The guided session whose step stands; null for any other scene. */
  guidedBy: null as string | null,
  speechState: { active: false, endedSinceShow: false } as SpeechState,
  /** The pointer, in window points, as it was last told. */
  pointer: null as { x: number; y: number } | null,
  residentSkin: "turquoise" as MoxelSkin,
};

/** Absent until its piece has started: its feature is off, and nobody else notices. */
export interface Pieces {
  /** Takes the live cue beside him away. */
  clearCue: () => void;
  /** Brings him out of the dock. */
  summonResident: () => void;
  /** Tells the main process where the page's controls are. */
  reportControls: () => void;
  /** The scene goes, and the walkthrough that plays in it. */
  dropWalk: () => void;
  /** He flies or draws: the box that he covers now, in window points. */
  himElsewhere: () => { x: number; y: number; w: number; h: number } | null;
}
export const pieces: Partial<Pieces> = {};

/** Everything of a scene lies in here; clearing a scene empties it. */
export function sceneRoot(): HTMLElement {
  const root = document.getElementById("overlay-root");
  if (!root) throw new Error("the page has no scene root");
  return root;
}

/** A replacing show brings all of its turn's facts, a joining one only what it knows better. */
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

/** Of the screen: a larger thing holds others. */
const LARGEST_CONTROL = 0.02;

function controlsIn({ axTargets, viewBox: { w, h } }: OverlayShow): Box[] {
  const boxes = Object.values(axTargets ?? {}).map(({ bounds }) => bounds);
  return boxes.filter((box) => box.w * box.h <= LARGEST_CONTROL * w * h);
}

export function reducedMotion(): boolean {
  return matchMedia("(prefers-reduced-motion: reduce)").matches;
}
