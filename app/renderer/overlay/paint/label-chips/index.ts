/**
 * NAME     label-chips: a few words beside a mark
 * PURPOSE  Names a mark with a small pill, joined to it by a leader when it had to stand farther off.
 * SCOPE    Exports paintLabelChip and chipAnchor.
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import { type Box, boxCenter, nearestPoint } from "#page/lib/common/geometry.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import { pointsToPath } from "#page/lib/moxel/ink/hand-drawn.ts";
import { apartOf, markLinePoints, wordHits } from "#page/lib/moxel/ink/ink-fit/index.ts";
import type { InkBeat, SceneLayer } from "../../scene/layer.ts";
import { textWidth } from "../../text/measure.ts";
import { inkTextColor } from "../ink-palette.ts";
import { measuredWords } from "../page-words.ts";
import { placeChip } from "./place.ts";

export { chipAnchor } from "./anchor.ts";

/** In points. */
const CHIP = { size: 13, height: 24, pad: 10 };
const LEADER = { from: 16, width: 1.5 };
const MAX_CHARS = 48;

/** `beat` is the shape as it was painted, `fill` its colour. */
export function paintLabelChip(layer: SceneLayer, beat: InkBeat, fill: string): void {
  const whole = beat.label.trim();
  const label = whole.length > MAX_CHARS ? `${cutText(whole, MAX_CHARS - 1).trimEnd()}…` : whole;
  if (!label) return;
  const { k } = layer;
  const width = textWidth(label, CHIP.size, 600) + 2 * CHIP.pad;
  const place = placeChip(layer, beat, { w: width * k, h: CHIP.height * k });
  if (!place) return;
  const { box, mark } = place;
  layer.chipBoxes.push(box);

  const { x, y, w, h } = box;
  const pill = makeSvg(document, "rect", { x, y, width: w, height: h, rx: h / 2, fill });
  const face = { "font-size": CHIP.size * k, dy: "0.35em", "text-anchor": "middle", fill: inkTextColor(fill) };
  const words = makeSvg(document, "text", { ...boxCenter(box), ...face }, label);
  const leader = leaderOf(box, mark, fill, k);
  layer.svg.append(makeSvg(document, "g", { class: "moxel-ink-chip" }, leader, pill, words));
}

/** Returns null for a label that is near its mark, or whose leader would strike through words. */
function leaderOf(chip: Box, mark: Box, stroke: string, k: number): SVGElement | null {
  if (apartOf(chip, mark) <= LEADER.from * k) return null;
  // It starts under the pill, on the line between the centres of its round ends.
  const spine = { x: chip.x + chip.h / 2, y: chip.y + chip.h / 2, w: chip.w - chip.h, h: 0 };
  const from = nearestPoint(spine, boxCenter(mark));
  const to = nearestPoint(mark, from);
  const coords = [[from.x, from.y] as const, [to.x, to.y] as const];
  const points = markLinePoints({ kind: "shape", shape: "line", coords, label: "" });
  if (wordHits(points.slice(0, -1), measuredWords() ?? [], 0).length > 0) return null;
  return makeSvg(document, "path", {
    d: pointsToPath(coords),
    class: "moxel-chip-leader",
    stroke,
    "stroke-width": LEADER.width * k,
    "stroke-linecap": "round",
  });
}
