/**
 * NAME     hand-marks: paints a kit mark in Moxel's thin hand-drawn line
 * PURPOSE  A mark on the screen is one soft stroke in a skin colour, with a faint edge where the page is light.
 * SCOPE    Exports paintCrisp, which leaves a clean page's marks to paintClean. The kit makes the runs.
 */
import type { Pair } from "#page/lib/common/geometry.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import { MOXEL_SKINS } from "#page/lib/moxel/character/index.ts";
import { markInk } from "#page/lib/moxel/ink/mark-kit/index.ts";
import { boxesAlong } from "../geometry/shape-boxes.ts";
import { MARK_SKIN } from "../paint/ink-palette.ts";
import { pageLumUnder } from "../paint/page-words.ts";
import type { InkBeat, SceneLayer } from "../scene/layer.ts";
import { paintClean } from "./clean-marks.ts";
import { nextSeed, partElement } from "./strokes.ts";

/** Returns the mark's skin colour, or null if nothing could be painted. */
export function paintCrisp(layer: SceneLayer, beat: InkBeat): string | null {
  const { k, viewBox, svg, look } = layer;
  const color = MARK_SKIN.get(beat.color ?? "") ?? MOXEL_SKINS.turquoise;
  if (look.cleanInk && paintClean(layer, beat)) return color;
  const { parts } = markInk(beat, { seed: nextSeed(), k, color, viewBox, isLight: isLightAlong });
  if (parts.length === 0) return null;
  const elements = parts.map((part) => partElement(part, color));
  svg.append(makeSvg(document, "g", { class: "moxel-mark" }, ...elements));
  return color;
}

/** Samples the page along the line itself, since the ringed element may be dark on a light page. */
function isLightAlong(runs: readonly Pair[][]): boolean {
  const pieces = runs.flatMap((run) => boxesAlong(run, 0));
  return pieces.reduce((sum, piece) => sum + pageLumUnder(piece), 0) >= 0.5 * pieces.length;
}
