/**
 * NAME     clean-marks: paints a kit mark as its exact geometry
 * PURPOSE  On a real page a mark is precise, in the one of two inks that reads best there.
 * SCOPE    Exports paintClean.
 */
import { unionOf } from "#page/lib/common/geometry.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import { MOXEL_SKINS } from "#page/lib/moxel/character/index.ts";
import { CLEAN, cleanGeometry } from "#page/lib/moxel/ink/ink-fit/index.ts";
import { type InkPart, markInk } from "#page/lib/moxel/ink/mark-kit/index.ts";
import type { InkBeat, SceneLayer } from "../scene/layer.ts";
import { partElement } from "./strokes.ts";
import { CLEAN_INK_DARK, CLEAN_INK_LIGHT, cleanSurfaceLight } from "./surface-light.ts";

const EDGE_PT = 1;

/** Returns false, and paints nothing, for a mark that has no clean form. */
export function paintClean({ svg, k, viewBox }: SceneLayer, beat: InkBeat): boolean {
  const leaves = leavesOf(beat).map((leaf) => ({ leaf, geometry: cleanGeometry(leaf, k) }));
  const box = unionOf(leaves.flatMap(({ geometry }) => geometry?.box ?? []));
  if (!box) return false;

  // One decision for the whole mark, so that a ring and its badge share their ink.
  const isLight = !beat.__onNewSurface && cleanSurfaceLight(box, beat.box);
  const color = isLight ? CLEAN_INK_LIGHT : CLEAN_INK_DARK;
  const exact = leaves.flatMap(({ geometry }) => geometry?.parts ?? []);
  const fills = exact
    .filter((part) => "fill" in part)
    .map(({ d }): InkPart => ({
      is: "fill",
      d,
      color: MOXEL_SKINS.yellow,
      opacity: isLight ? CLEAN.hiAlphaLight : CLEAN.hiAlpha,
      className: "moxel-mark-highlight",
    }));
  const lines = exact
    .filter((part) => "width" in part)
    .map((part): InkPart => ({
      ...part,
      is: "line",
      color,
      className: "moxel-mark-line moxel-mark-clean-line",
    }));
  const badges = leaves
    .filter(({ geometry }) => !geometry)
    .flatMap(
      ({ leaf }) => markInk(leaf, { seed: 1, k, color, viewBox, isLight: () => false }).parts,
    );

  const elements = [...fills, ...lines, ...badges].map((part) => partElement(part, color));
  const mark = makeSvg(document, "g", { class: "moxel-mark moxel-mark-clean" }, ...elements);
  if (fills.length === 0) {
    // Seen only where the surface is not what it was taken for, or changes under the mark. It would dull a highlight.
    const edge = `drop-shadow(0 0 ${EDGE_PT * k}px ${isLight ? CLEAN_INK_DARK : CLEAN_INK_LIGHT}) `;
    mark.style.filter = edge.repeat(3);
  }
  svg.append(mark);
  return true;
}

function leavesOf(beat: InkBeat): InkBeat[] {
  return beat.parts?.flatMap(leavesOf) ?? [beat];
}
