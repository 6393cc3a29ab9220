/**
 * NAME     page-state: state shared by the overlay page's modules
 * PURPOSE  State that several modules write lives on one typed object.
 * NOTES    The scene id only increases. Async work remembers the id that it started under and stops
 *          when that changes.
 */
import type { PageMap } from "#bridge/types/overlay.ts";
import type { MoxelSkin } from "#bridge/types/settings.ts";
import type { Box, Point } from "#page/lib/common/geometry.ts";

export interface SpeechState {
  /** The voice is speaking. */
  active: boolean;
  /** Speech has ended since the last scene was shown. */
  endedSinceShow: boolean;
}

/** The live scene's own copy of the page map. */
export interface ScenePageMap extends PageMap {
  /** The working grid: painted ink is stamped into it. */
  cells: Uint8Array;
  /** The cells as captured, never stamped. */
  page: ArrayLike<number>;
  /** Where Moxel stood when the map arrived. The capture shows the character as page content. */
  moxel: readonly Box[];
}

/** The small Moxel that flies over the screen to draw a scene. */
export interface TeachCursor {
  /** Its own layer, above the ink. */
  readonly svg: SVGSVGElement;
  readonly cursorNode: SVGGElement;
  /** The nib, in native pixels. Every move updates it when it ends. */
  pos: Point;
}

/** No scene has this id. The first id, 0, is live until the first show or clear. */
export const NO_SCENE = -1;

export const page = {
  activeSceneId: 0,
  /** The scene whose end timer is running. */
  sceneEndArmed: NO_SCENE,
  /** The scene whose point beat is playing. */
  pointBeatActive: NO_SCENE,
  /** The scene that a mark is still being searched for. */
  searchActive: NO_SCENE,

  /** The page beneath the live scene. */
  occupancy: null as ScenePageMap | null,
  /** The controls beneath the scene, as reported by the app. */
  controls: [] as readonly Box[],
  /** The window beneath the scene has moved, so nothing is known of the page any more. */
  hasMoved: false,
  showLane: "",
  showAsked: "",
  /** The scene's lines are spoken. */
  spokenTurn: false,
  lightBg: null as boolean | null,
  holdForTurn: false,
  /** The guided session whose step is showing; null for any other scene. */
  guidedBy: null as string | null,
  speechState: { active: false, endedSinceShow: false } as SpeechState,

  teach: null as TeachCursor | null,
  /** Settles when the scene's last drawing job has run. Add jobs with `queueTeachJob`. */
  teachQueue: Promise.resolve(),
  /** Incremented when a drawing begins, so that a delayed pencil stow can see that it is stale. */
  teachDrawGen: 0,

  /** The last reported pointer position, in window points. `lastCursorTick` also checks its age. */
  pointer: null as Point | null,
  residentSkin: "turquoise" as MoxelSkin,
};

/** Everything of a scene lies in here; clearing a scene empties it. */
export function sceneRoot(): HTMLElement {
  const root = document.getElementById("overlay-root");
  if (!root) throw new Error("the page has no scene root");
  return root;
}

export function isLiveScene(sceneId: number): boolean {
  return sceneId === page.activeSceneId;
}

export function reducedMotion(): boolean {
  return matchMedia("(prefers-reduced-motion: reduce)").matches;
}
