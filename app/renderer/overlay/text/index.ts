/**
 * NAME     text: the written words of a scene
 * PURPOSE  Text is handwritten where the alphabet allows, and otherwise set in a font at the same
 *          size.
 * SCOPE    paintText
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import { type Box, boxCenter, growBox, nearestPoint } from "#page/lib/common/geometry.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import type { TextBeat } from "#page/lib/moxel/script/beats/beat.ts";
import { inkFor } from "#page/lib/moxel/ink/handwriting/index.ts";
import { apartOf } from "#page/lib/moxel/ink/ink-fit/index.ts";
import { NOTE_FONT_PT, NOTE_MAX_CHARS } from "../geometry/own-ink.ts";
import { skinOfColor } from "../paint/ink-palette.ts";
import { pageLumUnder } from "../paint/page-words.ts";
import { paintedBy, showWhole } from "../paint/reveal.ts";
import type { SceneLayer } from "../scene/layer.ts";
import { paintHandText, place } from "./hand-note.ts";
import { textWidth } from "./measure.ts";
import { noteLeader } from "./note-leader.ts";

export interface PaintedText {
  /** Native pixels. */
  readonly box: Box;
  /** Resolves when the last stroke is down. */
  show(at: "once" | "pace"): Promise<void>;
}

const REACH_PT = 40;

export function paintText(scene: SceneLayer, beat: TextBeat): PaintedText | null {
  const text = cutText(beat.text.trim(), NOTE_MAX_CHARS);
  if (!text || !Number.isFinite(beat.x) || !Number.isFinite(beat.y)) return null;
  const note = paintHandText(scene, { ...beat, text }) ?? paintGlyphRun(scene, { ...beat, text });
  scene.inkTexts.push({ beat, box: note.box });
  leadBack(scene, beat, note.box);
  return note;
}

/** Joins a note to the marked thing that it was written beside, if it had to move out of reach. */
function leadBack(scene: SceneLayer, beat: TextBeat, note: Box): void {
  const reach = REACH_PT * scene.k;
  const asked = { ...note, x: beat.x, y: beat.y - note.h };
  const [subject] = scene.markAreas.toSorted((a, b) => apartOf(a, asked) - apartOf(b, asked));
  if (!subject || apartOf(subject, asked) > reach || apartOf(subject, note) <= reach) return;
  const anchor = nearestPoint(growBox(subject, 4 * scene.k), boxCenter(note));
  showWhole(
    paintedBy(scene, () => noteLeader(scene, growBox(note, 3 * scene.k), anchor, beat.color)),
  );
}

function paintGlyphRun(scene: SceneLayer, { x, y, text, color }: TextBeat): PaintedText {
  const size = NOTE_FONT_PT * scene.k;
  const wanted = { x, y: y - 0.85 * size, w: textWidth(text, size, 500), h: 1.15 * size };
  const { dx, dy } = place(scene, wanted);
  const box = { ...wanted, x: wanted.x + dx, y: wanted.y + dy };
  const fill = inkFor(skinOfColor(color), pageLumUnder(box)).hex;
  const words = { x: x + dx, y: y + dy, "font-size": size, fill, class: "moxel-glyph-run" };
  scene.svg.append(makeSvg(document, "text", words, text));
  scene.chipBoxes.push(box);
  return { box, show: async () => undefined };
}
