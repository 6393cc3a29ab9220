/**
 * NAME     reveal: draws a scene's strokes on, without the cursor
 * PURPOSE  Each line grows along its own length, one group after another, as a person draws.
 * SCOPE    armReveal, showWhole; the stroke helpers are shared with the trace under the nib
 * NOTES    The style sheet runs the animation. A stroke is armed only once, or it would be drawn again.
 */
import { clamp } from "#page/lib/common/geometry.ts";
import type { SceneLayer } from "../scene/layer.ts";

const GROUPS = ".moxel-target-shape, .moxel-cursor-arrow";
const STROKES = "path, circle, polygon";
const SPEED_PT_PER_S = 520;
const UNMEASURED_MS = 520;
const BETWEEN_MS = 80;
/** Within a group, every path after the first is an arrowhead or a barb. */
const HEAD_DELAY_MS = 300;

/** Arms the strokes painted since the last call. Returns their total drawing time in ms. */
export function armReveal({ svg, k }: SceneLayer): number {
  let [start, next] = [0, 0];
  for (const group of strokeGroups(svg)) {
    const fresh = freshStrokes(group);
    if (fresh.length === 0) continue;
    const isSecondPass = group.matches('[data-pass="2"]');
    if (!isSecondPass) start = next;
    let longest = 0;
    for (const stroke of fresh) {
      const duration = strokeMs(strokeLength(stroke) / k);
      const isHead = stroke !== group && stroke.matches("path ~ path");
      armStroke(stroke);
      stroke.style.animationDuration = `${duration}ms`;
      stroke.style.animationDelay = `${start + (isHead ? HEAD_DELAY_MS : 0)}ms`;
      longest = Math.max(longest, duration);
    }
    // A faint edge is drawn together with the line that follows it.
    if (!isSecondPass && !group.matches(".moxel-mark-edge")) next = start + longest + BETWEEN_MS;
  }
  return next;
}

/** Shows freshly painted nodes at once, for content that was already on screen. */
export function showWhole(nodes: Iterable<Element>): void {
  for (const node of nodes) {
    for (const part of [node, ...node.querySelectorAll("*")]) {
      if (!(part instanceof SVGElement)) continue;
      part.style.animation = "none";
      if (!(part instanceof SVGGeometryElement)) continue;
      part.dataset["armed"] = "1";
      part.style.visibility = "visible";
    }
  }
}

/** Returns the elements that `paint` appended to the layer. */
export function paintedBy({ svg }: SceneLayer, paint: () => void): Element[] {
  const before = new Set(svg.children);
  paint();
  return [...svg.children].filter((node) => !before.has(node));
}

export function strokeGroups(svg: SVGElement): SVGElement[] {
  return [...svg.querySelectorAll<SVGElement>(GROUPS)];
}

/** The group's strokes that were never armed. A stroke can be its own group. */
export function freshStrokes(group: SVGElement): SVGGeometryElement[] {
  const strokes = group.matches(STROKES) ? [group] : [...group.querySelectorAll(STROKES)];
  return strokes
    .filter((stroke) => stroke instanceof SVGGeometryElement)
    .filter((stroke) => !stroke.dataset["armed"]);
}

export function armStroke(stroke: SVGGeometryElement): void {
  stroke.setAttribute("pathLength", "1");
  stroke.dataset["armed"] = "1";
}

/** In native pixels; 0 when it cannot be measured. */
export function strokeLength(stroke: SVGGeometryElement): number {
  try {
    return stroke.getTotalLength();
  } catch {
    return 0; // the element is not rendered
  }
}

export function strokeMs(points: number, longestMs = 800): number {
  return points > 0 ? clamp((1200 * points) / SPEED_PT_PER_S, 320, longestMs) : UNMEASURED_MS;
}
