/**
 * NAME     own-ink: marks that a reply draws around the scene's own writing
 * PURPOSE  The model only guesses where written lines will land, so its mark is fitted to the real ink.
 * SCOPE    Exports ownInkMarks, ownInkMarkTargets, fitMarkToInk, markOutlineBox and estInkTextBoxes.
 *          Pure; native pixels.
 */
import {
  type Box,
  boxCenter,
  containsPoint,
  growBox,
  intersectBoxes,
  unionOf,
  usablePoints,
} from "#page/lib/common/geometry.ts";
import type { MarkBeat } from "#page/lib/moxel/ink/mark-kit/index.ts";
import type { ShownBeat } from "#page/lib/moxel/ink/teach-style.ts";
import type { ShapeKind, TextBeat } from "#page/lib/moxel/script/beats/beat.ts";
import { hasArea, isFinitePoint, positiveOr } from "./boxes.ts";
import { beatBox, ringRadius } from "./shape-boxes.ts";

export const OWN_MARK_SHAPES: readonly ShapeKind[] = ["rect", "ellipse", "circle"];
export const NOTE_FONT_PT = 22;
/** The text painter cuts a note at this length. */
export const NOTE_MAX_CHARS = 80;
const CHAR_WIDTH_EM = 0.55;
/** A note's y is read as its baseline, then as its top. In font sizes. */
const READINGS = [
  { top: -0.85, height: 1.1 },
  { top: 0, height: 1.05 },
];

/** Returns the outline of a box, oval or ring. `asWritten` leaves a small ring below the ring floor. */
export function markOutlineBox(beat: MarkBeat, asWritten = false): Box | null {
  const [centre, second] = usablePoints(beat.coords);
  if (!OWN_MARK_SHAPES.includes(beat.shape) || !centre || !second) return null;
  if (beat.shape === "rect") return beatBox(beat);
  const r = ringRadius(beat, { ownRadius: asWritten });
  const [rx, ry] = beat.shape === "circle" ? [r, r] : second;
  return rx > 0 && ry > 0 ? growBox({ x: centre[0], y: centre[1], w: 0, h: 0 }, rx, ry) : null;
}

/** Returns the indices of the lines that a mark hugs: it covers them closely and is centred on them. */
export function ownInkMarkTargets(
  mark: MarkBeat,
  texts: readonly TextBeat[],
  fontPx = NOTE_FONT_PT,
): number[] {
  const outline = markOutlineBox(mark, true);
  if (mark.__grounded || !hasArea(outline)) return [];
  const f = positiveOr(fontPx, NOTE_FONT_PT);
  const centre = boxCenter(outline);
  const readings = READINGS.flatMap(({ top, height }) => {
    const lines = texts.flatMap((text, index) => {
      const box = { x: text.x, y: text.y + top * f, w: estimatedWidth(text, f), h: height * f };
      const shared = hasArea(box) ? intersectBoxes(box, outline) : null;
      return shared && shared.w >= 0.6 * box.w && shared.h >= 0.75 * box.h ? [{ index, box }] : [];
    });
    const union = unionOf(lines.map(({ box }) => box));
    if (!union || outline.h > union.h + 2 * f || outline.w > 1.5 * union.w + 2 * f) return [];
    if (!containsPoint(growBox(union, 0.5 * f), centre)) return [];
    return [{ lines, offset: Math.abs(centre.y - boxCenter(union).y) }];
  });
  const [best] = readings.toSorted((a, b) => a.offset - b.offset);
  return best?.lines.map(({ index }) => index) ?? [];
}

/** Returns the marks that hug a note written before them. */
export function ownInkMarks(beats: readonly ShownBeat[], fontPx = NOTE_FONT_PT): Set<MarkBeat> {
  const marks = new Set<MarkBeat>();
  const texts: TextBeat[] = [];
  for (const beat of beats) {
    if (isNote(beat)) texts.push(beat);
    if (beat.kind === "shape" && ownInkMarkTargets(beat, texts, fontPx).length > 0) marks.add(beat);
  }
  return marks;
}

/** Returns a copy of the mark drawn around the painted boxes of its lines. */
export function fitMarkToInk(
  mark: MarkBeat,
  inks: readonly Box[],
  fontPx = NOTE_FONT_PT,
): MarkBeat {
  const union = unionOf(inks.filter(hasArea));
  if (!union || !OWN_MARK_SHAPES.includes(mark.shape)) return mark;
  const f = positiveOr(fontPx, NOTE_FONT_PT);
  const halfStroke = (2.5 * f) / NOTE_FONT_PT;
  const box = growBox(union, 0.25 * f + halfStroke, 0.1 * f + halfStroke);
  const { x, y } = boxCenter(box);
  const fitted = (...coords: [number, number][]) => ({ ...mark, coords });
  if (mark.shape === "rect") return fitted([box.x, box.y], [box.x + box.w, box.y + box.h]);
  // An oval and a ring pass through the box's corners.
  if (mark.shape === "ellipse") return fitted([x, y], [box.w / Math.SQRT2, box.h / Math.SQRT2]);
  return fitted([x, y], [x + Math.hypot(box.w, box.h) / 2, y]);
}

/** Estimates where the notes will land, for what is placed before they are measured. */
export function estInkTextBoxes(beats: readonly ShownBeat[], k = 1): Box[] {
  const f = NOTE_FONT_PT * positiveOr(k, 1);
  return beats
    .filter(isNote)
    .map((note) => ({ x: note.x, y: note.y - f, w: estimatedWidth(note, f), h: 1.2 * f }))
    .filter((box) => isFinitePoint(box) && box.w > 0);
}

function isNote(beat: ShownBeat): beat is TextBeat {
  return beat.kind === "text" && "text" in beat;
}

function estimatedWidth({ text }: TextBeat, fontPx: number): number {
  return Math.min(NOTE_MAX_CHARS, text.trim().length) * fontPx * CHAR_WIDTH_EM;
}
