/**
 * NAME     trace: reveals strokes under the nib
 * PURPOSE  A shape comes out of Moxel's pencil, one stroke after another.
 * SCOPE    armStrokesHidden, traceStrokes, layStroke, revealCompanions, foldMarkEdges
 * NOTES    An armed stroke has a path length of 1, so the dash pattern "f 1−f" draws the fraction f.
 */
import { clamp, type Point } from "#page/lib/common/geometry.ts";
import { run } from "#page/lib/moxel/ink/teach-play/index.ts";
import { armStroke, freshStrokes, strokeGroups, strokeLength, strokeMs } from "../paint/reveal.ts";
import type { SceneLayer } from "../scene/layer.ts";
import { layerTiming, sceneTiming } from "../scene/timing.ts";
import { placeCursor } from "./node.ts";

/** The pause before each stroke after the first. */
const STROKE_STAGGER_MS = 90;
const COMPANION_FADE_MS = 180;

export interface ArmedStroke {
  readonly el: SVGGeometryElement;
  readonly ms: number;
  /** Decorative second passes. They show whole once this stroke is drawn. */
  readonly companions: { el: SVGGeometryElement }[];
}

/** Hides the strokes that were never armed, and returns them in document order. */
export function armStrokesHidden({ svg, k }: SceneLayer): ArmedStroke[] {
  const armed: ArmedStroke[] = [];
  for (const group of strokeGroups(svg)) {
    for (const el of freshStrokes(group)) {
      const points = strokeLength(el) / k;
      armStroke(el);
      el.style.animation = "none";
      el.style.strokeDasharray = "0 1";
      el.style.visibility = "hidden"; // an empty dash would still paint its round cap
      const primary = el.closest('[data-pass="2"]') ? armed.at(-1) : undefined;
      // A very long stroke gets more time, so that it stays near the pen's speed.
      const longestMs = clamp(800 + (points - 1500) * 0.8, 800, 2400);
      if (primary) primary.companions.push({ el });
      else armed.push({ el, ms: strokeMs(points, longestMs), companions: [] });
    }
  }
  return armed;
}

/** Shows the fraction `f` of an armed stroke. */
export function layStroke(el: SVGElement, f: number): void {
  el.style.strokeDasharray = `${f} ${1 - f}`;
  if (f > 0) el.style.visibility = "visible";
}

export function revealCompanions({ companions }: ArmedStroke): void {
  const { reduceMotion } = sceneTiming(null);
  for (const { el } of companions) {
    layStroke(el, 1);
    // Fades in to the element's own opacity.
    if (!reduceMotion)
      el.animate([{ opacity: 0, offset: 0 }], { duration: COMPANION_FADE_MS, easing: "ease-out" });
  }
}

/** Resolves the nib's last place, or null if it never moved. */
export async function traceStrokes(
  strokes: readonly ArmedStroke[],
  node: SVGGElement,
  layer: SceneLayer,
): Promise<Point | null> {
  const timing = layerTiming(layer);
  let nib: Point | null = null;
  let waitMs = 0;
  for (const { stroke, edges } of foldMarkEdges(strokes)) {
    const length = strokeLength(stroke.el);
    const drawTo = (f: number) => {
      // Measured before the writes, which would otherwise force a layout in every frame.
      if (length > 0) {
        const { x, y } = stroke.el.getPointAtLength(f * length);
        nib = { x, y };
        placeCursor(node, x, y);
      }
      for (const { el } of [stroke, ...edges]) layStroke(el, f);
    };
    const delay = waitMs;
    const ending = await run({
      ...timing,
      total: timing.reduceMotion ? 0 : delay + stroke.ms,
      step: (ms) => drawTo(clamp((ms - delay) / stroke.ms, 0, 1)),
      end: () => drawTo(1),
    });
    if (ending !== "done") break;
    revealCompanions(stroke);
    waitMs = STROKE_STAGGER_MS;
  }
  return nib;
}

/** A mark's faint edge has the same path as its line, so the two are drawn together. */
export function foldMarkEdges(
  strokes: readonly ArmedStroke[],
): { stroke: ArmedStroke; edges: ArmedStroke[] }[] {
  const isEdge = ({ el }: ArmedStroke) => el.closest(".moxel-mark-edge") !== null;
  const lineOf = (edge: ArmedStroke, at: number) =>
    strokes.find(
      (line, i) =>
        i > at && !isEdge(line) && line.el.getAttribute("d") === edge.el.getAttribute("d"),
    );
  const lines = strokes.map((stroke, at) => (isEdge(stroke) ? lineOf(stroke, at) : undefined));
  return strokes
    .filter((_, at) => !lines[at])
    .map((stroke) => ({ stroke, edges: strokes.filter((_, at) => lines[at] === stroke) }));
}
