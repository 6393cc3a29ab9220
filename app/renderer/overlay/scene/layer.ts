/**
 * NAME     layer: one mounted scene
 * PURPOSE  Holds a scene's ink together with the areas that later ink must avoid.
 * SCOPE    mountScene, SceneLayer, InkBeat; the painters add to its lists
 * NOTES    Native pixels throughout: the drawing's view box is the display's own size.
 */
import type { Box, Size } from "#page/lib/common/geometry.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import type { MarkBeat } from "#page/lib/moxel/ink/mark-kit/index.ts";
import { inkScale } from "../coordinates.ts";

/** A shape as the page paints it. */
export type InkBeat = MarkBeat;

export interface SceneLayer {
  readonly id: number;
  readonly svg: SVGSVGElement;
  readonly viewBox: Size;
  /** Native pixels per point. */
  readonly k: number;
  /** Boxes along its strokes. */
  readonly strokeBoxes: Box[];
  /** Its labels and notes. */
  readonly chipBoxes: Box[];
  /** The things it marks. */
  readonly markAreas: Box[];
  /** Its marks, oldest first. Later marks avoid them. */
  readonly marks: MarkBeat[];
}

let mounted: SceneLayer | null = null;
/** The scene on the screen now. */
export function mountedScene(): SceneLayer | null {
  return mounted?.svg.isConnected ? mounted : null;
}

export function mountScene(root: HTMLElement, id: number, viewBox: Size): SceneLayer {
  const { w, h } = viewBox;
  const svg = makeSvg(document, "svg", {
    class: "moxel-overlay-svg",
    viewBox: `0 0 ${w} ${h}`,
    preserveAspectRatio: "none",
  });
  root.append(svg);
  const k = inkScale(viewBox);
  mounted = { id, svg, viewBox, k, strokeBoxes: [], chipBoxes: [], markAreas: [], marks: [] };
  return mounted;
}

/** Everything the scene drew, for what is placed later. */
export function inkOf({ strokeBoxes, chipBoxes, markAreas }: SceneLayer): Box[] {
  return [...strokeBoxes, ...chipBoxes, ...markAreas];
}
