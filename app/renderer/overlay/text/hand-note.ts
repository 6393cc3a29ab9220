/**
 * NAME     hand-note: lays out and paints a note in Moxel's handwriting
 * PURPOSE  One path per stroke, whole at once or left empty for the pen to write.
 * SCOPE    Exports paintHandText and HandNote. Native pixels.
 */
import { type Box, unionOf } from "#page/lib/common/geometry.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import { MOXEL_WRITE_RIG } from "#page/lib/moxel/character/index.ts";
import {
  inkFor,
  inkPath,
  inkWidths,
  layout,
  sizeFor,
} from "#page/lib/moxel/ink/handwriting/index.ts";
import { glyphScale } from "#page/lib/moxel/ink/teach-style.ts";
import { BODY_EXT, type PenLayout, type PenStroke } from "#page/lib/moxel/ink/writer/index.ts";
import type { TextBeat } from "#page/lib/moxel/script/beats/beat.ts";
import { hasArea } from "../geometry/boxes.ts";
import { penRoom } from "../geometry/pointing.ts";
import { skinOfColor } from "../paint/ink-palette.ts";
import { pageLumUnder } from "../paint/page-words.ts";
import type { SceneLayer } from "../scene/layer.ts";
import { leadToSubject, noteBounds, placeLayout } from "./note-place.ts";

/** How wide a note may grow before it wraps, in writing sizes. */
const WIDEST_EM = 16;
const NARROWEST_EM = 8;
/** From baseline to baseline. Moxel's face then passes below the line that was written before. */
const LINE_PITCH_PT = 41;

export interface HandNote {
  kind: "hand";
  el: SVGGElement;
  box: Box;
  layout: PenLayout<PenStroke & { widths: readonly number[]; path: SVGPathElement }>;
}

/** Returns null when the alphabet lacks one of the characters. */
export function paintHandText(
  layer: SceneLayer,
  beat: TextBeat,
  text: string,
  isForPen: boolean,
): HandNote | null {
  const { k, viewBox } = layer;
  const { x, y, color } = beat;
  const figure = unionOf(layer.strokeBoxes.filter(hasArea));
  const size = sizeFor({ k, vbW: viewBox.w, figure });
  const layOut = (maxWidth: number) => {
    const laid = layout(text, { x, y, size, maxWidth, minLineGap: LINE_PITCH_PT * k });
    return laid.ok ? laid : null;
  };
  const screen = noteBounds(layer);
  const room = screen.x + screen.w - x;
  const inRoom = layOut(Math.max(NARROWEST_EM * size, Math.min(WIDEST_EM * size, room)));
  // A note that would shrink or lose words at the screen's edge moves away from the edge instead.
  const isSqueezed = inRoom && (inRoom.truncated || inRoom.size < size);
  const first = isSqueezed ? layOut(WIDEST_EM * size) : inRoom;
  if (!first) return null;

  const { bounds } = penRoom(writingSpan(first.box, k), first.box, viewBox, screen);
  // A narrower wrap must not drop words.
  const wrap = (maxWidth: number) => {
    const laid = layOut(maxWidth);
    return laid?.truncated ? null : laid;
  };
  const placed = placeLayout(layer, { beat, first, layOut: wrap, bounds, isTyped: false });
  const { box, pen, lines } = placed.layout;
  const strokes = placed.layout.strokes.map((stroke) => {
    const widths = inkWidths(stroke.pts, pen, k);
    const path = makeSvg(document, "path", { d: isForPen ? "" : inkPath(stroke.pts, widths) });
    return { ...stroke, widths, path };
  });
  const look = {
    class: "moxel-hand-note",
    fill: inkFor(skinOfColor(color), pageLumUnder(box)).hex,
  };
  const el = makeSvg(document, "g", look, ...strokes.map(({ path }) => path));
  layer.svg.append(el);
  leadToSubject(layer, box, placed.subject, color);
  return { kind: "hand", el, box, layout: { strokes, lines, pen } };
}

/** The most that Moxel's body can cover while the pencil is anywhere in the box. */
function writingSpan({ x, y, w, h }: Box, k: number) {
  const { shoulder, reachMax } = MOXEL_WRITE_RIG;
  const scale = glyphScale(k);
  return {
    x0: x + (BODY_EXT.x0 - shoulder.x - reachMax) * scale,
    y0: y + (BODY_EXT.y0 - shoulder.y - reachMax) * scale,
    x1: x + w + (BODY_EXT.x1 - shoulder.x + reachMax) * scale,
    y1: y + h + (BODY_EXT.y1 - shoulder.y + reachMax) * scale,
  };
}
