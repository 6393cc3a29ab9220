/**
 * NAME     reveal: animates a scene's strokes
 * PURPOSE  Each line grows along its own length, one mark after another, as a person draws.
 * SCOPE    armReveal, showWhole
 * NOTES    The style sheet runs the animation. Each stroke is armed once and gets its timing here.
 */
import type { SceneLayer } from "../scene/layer.ts";

const STROKES = "path, circle, polygon";
const SPEED_PT_PER_S = 520;
const BETWEEN_MS = 80;
const HEAD_DELAY_MS = 300;

/** Arms the strokes painted since the last call. Returns their total drawing time in ms. */
export function armReveal({ svg, k }: SceneLayer): number {
  let start = 0;
  for (const group of svg.children) {
    if (!(group instanceof SVGElement)) continue;
    if (group.matches(".moxel-ink-chip:not([data-armed])")) {
      group.dataset["armed"] = "1";
      group.style.animationDelay = `${Math.max(0, start - BETWEEN_MS)}ms`;
      continue;
    }
    const fresh = strokesOf(group);
    if (fresh.length === 0) continue;
    let longest = 0;
    for (const stroke of fresh) {
      const isHead = stroke.matches(".moxel-mark-head");
      const duration = durationOf(stroke, k);
      stroke.dataset["armed"] = "1";
      stroke.setAttribute("pathLength", "1");
      stroke.style.animationDuration = `${duration}ms`;
      stroke.style.animationDelay = `${start + (isHead ? HEAD_DELAY_MS : 0)}ms`;
      longest = Math.max(longest, duration);
    }
    start += longest + BETWEEN_MS;
  }
  return start;
}

/** Shows all strokes immediately, for content that was already on screen. */
export function showWhole({ svg }: SceneLayer): void {
  for (const group of svg.children) {
    if (!(group instanceof SVGElement)) continue;
    for (const part of [group, ...strokesOf(group)]) {
      part.dataset["armed"] = "1";
      part.style.animation = "none";
    }
  }
}

function strokesOf(group: SVGElement): SVGGeometryElement[] {
  return [...group.querySelectorAll<SVGGeometryElement>(STROKES)].filter(
    (stroke) => stroke.matches(".moxel-target-shape") && !stroke.dataset["armed"],
  );
}

function durationOf(stroke: SVGGeometryElement, k: number): number {
  let length = 0;
  try {
    length = stroke.getTotalLength() / k;
  } catch {
    // the path cannot be measured
  }
  return length > 0 ? Math.min(800, Math.max(320, ((1.2 * length) / SPEED_PT_PER_S) * 1000)) : 520;
}
