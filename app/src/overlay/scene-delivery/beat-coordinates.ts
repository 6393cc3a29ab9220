/**
 * NAME     beat-coordinates: converts a scene's coordinates from the model's picture to the overlay's pixels
 * PURPOSE  Ink lands where the model meant it, and a lesson's squares sit on the page's own lines.
 * SCOPE    Exports scaleBeatCoords, squaresOnInk, groundedInPixels, hasOpenTarget and targetsInPixels. Pure.
 * NOTES    Fit the squares first: that works in the picture's own pixels.
 */
import type {
  GroundedPoint,
  GroundedTarget,
  Grounding,
  OverlayShow,
  SceneBeat,
  SceneTarget,
} from "#bridge/types/overlay.ts";
import { dipBoundsToSceneLocal } from "#main/moxel/grounding/action-scene.ts";
import { boxesIntersect } from "#page/lib/common/geometry.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Display } from "#main/shell/contract.ts";
import type { Point as PagePoint } from "#page/lib/moxel/script/beats/beat.ts";

type Scene = Pick<OverlayShow, "beats">;
type Placed = Pick<Display, "bounds" | "scaleFactor">;

/** `k`: native pixels per pixel of the picture. */
export function scaleBeatCoords<S extends Scene>(scene: S, k: number): S {
  if (!Number.isFinite(k) || k <= 0 || k === 1) return scene;
  const up = (value: number) => Math.round(value * k);
  return {
    ...scene,
    beats: scene.beats.map((beat): SceneBeat => {
      if (isGrounded(beat)) return beat;
      if (beat.kind === "shape")
        return { ...beat, coords: beat.coords.map(([x, y]) => [up(x), up(y)] as const) };
      if ((beat.kind === "text" || beat.kind === "point") && "x" in beat)
        return { ...beat, x: up(beat.x), y: up(beat.y) };
      return beat;
    }),
  };
}

/** Converts positions found on the live screen, which are in global points. */
export function groundedInPixels<S extends Scene>(scene: S, display: Placed): S {
  return {
    ...scene,
    beats: scene.beats.map((beat): SceneBeat => {
      if (!isGrounded(beat)) return beat;
      const lifted = { ...beat, bounds: rounded(dipBoundsToSceneLocal(beat.bounds, display)) };
      if (lifted.kind !== "point") return lifted;
      const { x, y } = dipBoundsToSceneLocal({ x: lifted.x, y: lifted.y, w: 0, h: 0 }, display);
      return { ...lifted, x: Math.round(x), y: Math.round(y) };
    }),
  };
}

function isGrounded(beat: SceneBeat): beat is GroundedTarget | (GroundedPoint & Grounding) {
  return "grounded" in beat && beat.grounded === true;
}

function rounded({ x, y, w, h }: SceneTarget["bounds"]): SceneTarget["bounds"] {
  return { x: Math.round(x), y: Math.round(y), w: Math.round(w), h: Math.round(h) };
}

// ---- targets ----------------------------------------------------------------------------------------------------------

/** An element of the app in front, in global points. */
export interface ReadTarget {
  token?: string;
  role?: string;
  label?: string;
  enabled?: boolean;
  bounds?: SceneTarget["bounds"] | null;
}

/** How many elements are sent for the ink to avoid. A long table reports thousands of cells. */
const AVOIDED_MAX = 400;

/** Whether a mark still has to be placed by its element's token or name. */
export function hasOpenTarget({ beats }: Scene): boolean {
  return beats.some((beat) => beat.kind === "target" && !("withheld" in beat) && !isGrounded(beat));
}

/**
 * Returns the elements of the app in front by token, or null if it could not be read. Marks are
 * placed by them, and other ink avoids them; for that, those on the display suffice.
 */
export function targetsInPixels(
  scene: Scene,
  read: { targets: readonly ReadTarget[] } | null,
  display: Placed,
): Record<string, SceneTarget> | null {
  if (!read) return null;
  const found = read.targets.flatMap(
    ({ token, role = "", label = "", enabled, bounds }): [string, SceneTarget][] => {
      if (!token || !bounds) return [];
      const target = { bounds: dipBoundsToSceneLocal(bounds, display), role, label };
      return [[token, enabled === undefined ? target : { ...target, enabled }]];
    },
  );
  if (hasOpenTarget(scene)) return Object.fromEntries(found);
  const { width, height } = display.bounds;
  const screen = dipBoundsToSceneLocal({ ...display.bounds, w: width, h: height }, display);
  const seen = found.filter(([, { bounds }]) => boxesIntersect(bounds, screen));
  return Object.fromEntries(seen.slice(0, AVOIDED_MAX));
}

// ---- squares ----------------------------------------------------------------------------------------------------------

/** The BGRA pixels of the picture that the model saw in this turn. */
export interface TurnFrame {
  bmp: Uint8Array;
  width: number;
  height: number;
}
interface InkBase {
  p1: PagePoint;
  p2: PagePoint;
  /** The base was moved onto the page's own line. */
  moved: boolean;
  /** The side of that line on which the figure lies; 0 if it cannot be told. */
  inside: -1 | 0 | 1;
}
/** Looks for the page's own line under a square's base. */
export type SquareOnInk = (
  bmp: Uint8Array,
  width: number,
  height: number,
  p1: PagePoint,
  p2: PagePoint,
) => InkBase | null;

/** Snaps squares to the figure's real side, which the model misses slightly in the downscaled picture. */
export function squaresOnInk<S extends Scene>(
  scene: S,
  frame: TurnFrame | null,
  squareOnInk: SquareOnInk | null,
): S {
  const isSquare = (beat: SceneBeat) => beat.kind === "shape" && beat.square === true;
  if (!frame || !squareOnInk || !scene.beats.some(isSquare)) return scene;
  const baseOf = (p1: PagePoint, p2: PagePoint) =>
    attempt(() => squareOnInk(frame.bmp, frame.width, frame.height, p1, p2)) ?? null;
  return { ...scene, beats: scene.beats.map((beat) => stand(beat, baseOf)) };
}

function stand(
  beat: SceneBeat,
  baseOf: (p1: PagePoint, p2: PagePoint) => InkBase | null,
): SceneBeat {
  if (beat.kind !== "shape" || beat.square !== true || beat.coords.length !== 4) return beat;
  const [p1, c1, , p2] = beat.coords;
  const base = p1 && p2 ? baseOf(p1, p2) : null;
  if (!p1 || !c1 || !p2 || !base || (!base.moved && base.inside === 0)) return beat;
  const { p1: q1, p2: q2, inside } = base;
  const along = [q2[0] - q1[0], q2[1] - q1[1]] as const;
  if (Math.hypot(...along) === 0) return beat;

  const sent = Math.sign((p2[0] - p1[0]) * (c1[1] - p1[1]) - (p2[1] - p1[1]) * (c1[0] - p1[0]));
  const side = inside === 0 ? sent || 1 : -inside; // away from the figure
  const out = [side * -along[1], side * along[0]] as const; // as long as the base
  const corners = [q1, plus(q1, out), plus(q2, out), q2];
  return {
    ...beat,
    coords: corners.map(([x, y]) => [Math.round(x), Math.round(y)] as const),
    __onInk: base.moved,
    __pageSide: inside !== 0,
  };
}

function plus([x, y]: PagePoint, [dx, dy]: PagePoint): PagePoint {
  return [x + dx, y + dy];
}
