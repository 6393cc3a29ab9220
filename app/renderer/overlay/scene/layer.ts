/**
 * NAME     layer: the full-window drawings of a scene
 * PURPOSE  Holds a scene's ink together with the areas that later ink must avoid.
 * SCOPE    mountScene, mountCursorLayer, liveLayers, SceneLayer, InkBeat; the painters add to a layer's lists
 * NOTES    Native pixels throughout: a drawing's view box is the display's own size.
 */
import type { GroundedPoint } from "#bridge/types/overlay.ts";
import type { Box, Point, Size } from "#page/lib/common/geometry.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import type { MarkBeat } from "#page/lib/moxel/ink/mark-kit/index.ts";
import type { TextBeat } from "#page/lib/moxel/script/beats/beat.ts";
import { inkScale } from "../coordinates.ts";
import type { AreaRegion } from "../geometry/regions.ts";
import type { StrokeBox } from "../geometry/shape-boxes.ts";
import { isLiveScene, sceneRoot } from "../page-state.ts";

/** A shape as the page paints it. */
export type InkBeat = MarkBeat;
/** A point beat that has a position. */
export type PlacedPoint = GroundedPoint;

export interface SceneLayer {
  readonly id: number;
  readonly svg: SVGSVGElement;
  readonly viewBox: Size;
  /** Native pixels per point. */
  readonly k: number;
  /** Boxes along its strokes. */
  readonly strokeBoxes: StrokeBox[];
  /** Its labels and notes. */
  readonly chipBoxes: Box[];
  /** The things it marks. */
  readonly markAreas: Box[];
  /** Its marks, oldest first. Later marks avoid them. */
  readonly marks: MarkBeat[];
  /** The areas that its shapes enclose. */
  readonly regions: AreaRegion[];
  /** The notes painted so far, oldest first. */
  readonly inkTexts: { beat: TextBeat; box: Box }[];
  /** How its shapes are drawn. Written by `decideInkClean`. */
  readonly look: InkLook;
}

export interface InkLook {
  /** Drawn with the pen, where the model placed it. */
  lesson: boolean;
  /** Marks are exact instead of hand-drawn. */
  cleanInk: boolean;
  /** Free rings keep their radius, however small. */
  ownRadius: boolean;
}

/** What a point beat needs of its scene. */
export interface PointScene {
  readonly layer: SceneLayer;
  /** The pointer when the show was built, for when the live one cannot be read. */
  readonly cursorPos: Point | null;
  /** The point closes a lesson. */
  readonly afterTeach: boolean;
}

/** Weak, so that a layer's lists go with its element. */
const layers = new WeakMap<Element, SceneLayer>();

export function mountScene(root: HTMLElement, id: number, viewBox: Size): SceneLayer {
  return mountLayer(root, "moxel-overlay-svg", id, viewBox);
}

/** A layer above the ink, for a cursor node. */
export function mountCursorLayer(id: number, viewBox: Size): SceneLayer {
  return mountLayer(sceneRoot(), "moxel-point-svg", id, viewBox);
}

export function mountLayer(
  root: HTMLElement,
  className: string,
  id: number,
  viewBox: Size,
): SceneLayer {
  const svg = makeSvg(document, "svg", {
    class: className,
    viewBox: `0 0 ${viewBox.w} ${viewBox.h}`,
    preserveAspectRatio: "none",
  });
  root.append(svg);
  const k = inkScale(viewBox);
  svg.style.setProperty("--ink-scale", String(k));
  const layer = {
    id,
    svg,
    viewBox,
    k,
    strokeBoxes: [],
    chipBoxes: [],
    markAreas: [],
    marks: [],
    regions: [],
    inkTexts: [],
    look: { lesson: false, cleanInk: false, ownRadius: false },
  };
  layers.set(svg, layer);
  return layer;
}

/** The scene on the screen now. */
export function mountedScene(): SceneLayer | null {
  return layersOf(".moxel-overlay-svg").at(-1) ?? null;
}

/** Every scene and cursor layer on the page. */
export function liveLayers(): SceneLayer[] {
  return layersOf(".moxel-overlay-svg, .moxel-point-svg");
}

function layersOf(selector: string): SceneLayer[] {
  return [...document.querySelectorAll(selector)].flatMap((svg) => layers.get(svg) ?? []);
}

/** False once the scene was cleared, or its next step has replaced this layer. */
export function isLiveLayer({ id, svg }: SceneLayer): boolean {
  return isLiveScene(id) && svg.isConnected;
}

/** Everything the scene drew, for what is placed later. */
export function inkOf({ strokeBoxes, chipBoxes, markAreas }: SceneLayer): Box[] {
  return [...strokeBoxes, ...chipBoxes, ...markAreas];
}
