/**
 * NAME     label-chips: a few words beside a mark
 * PURPOSE  Names a mark with a small pill, joined to it by a leader when it had to stand farther off.
 * SCOPE    Exports paintLabelChip and chipAnchor.
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import { boxCenter } from "#page/lib/common/geometry.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import { pointsToPath } from "#page/lib/moxel/ink/hand-drawn.ts";
import { page } from "../../page-state.ts";
import type { InkBeat, SceneLayer } from "../../scene/layer.ts";
import { textDirection, textWidth } from "../../text/measure.ts";
import { inkTextColor } from "../ink-palette.ts";
import { placeChip } from "./place.ts";

export { chipAnchor } from "./anchor.ts";

/** In points. */
const CHIP = { size: 13, height: 24, pad: 10, leader: 1.5 };
const MAX_CHARS = 48;

/** `beat` is the shape as it was painted, `fill` its colour. */
export function paintLabelChip(layer: SceneLayer, beat: InkBeat, fill: string): void {
  const whole = beat.label.trim();
  const label = whole.length > MAX_CHARS ? `${cutText(whole, MAX_CHARS - 1).trimEnd()}…` : whole;
  // Without a page map a label could cover words. A guided step itself names its control.
  const isBlind = !page.occupancy && (page.guidedBy !== null || page.hasMoved);
  if (!label || isBlind) return;
  const { k } = layer;
  const width = textWidth(label, CHIP.size, 600) + 2 * CHIP.pad;
  const place = placeChip(layer, beat, { w: width * k, h: CHIP.height * k });
  if (!place) return;
  const { box } = place;
  layer.chipBoxes.push(box);

  const { x, y, w, h } = box;
  const pill = makeSvg(document, "rect", { x, y, width: w, height: h, rx: h / 2, fill });
  const face = {
    "font-size": CHIP.size * k,
    dy: "0.35em",
    "text-anchor": "middle",
    direction: textDirection(label),
    fill: inkTextColor(fill),
  };
  const words = makeSvg(document, "text", { ...boxCenter(box), ...face }, label);
  const line = { stroke: fill, "stroke-width": CHIP.leader * k, "stroke-linecap": "round" };
  const leader =
    place.leader && makeSvg(document, "path", { d: pointsToPath(place.leader), ...line });
  layer.svg.append(makeSvg(document, "g", { class: "moxel-ink-chip" }, leader, pill, words));
}
