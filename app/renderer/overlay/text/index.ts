/**
 * NAME     text: the written words of a scene
 * PURPOSE  Text is handwritten where the alphabet allows, and otherwise set in a font at the same
 *          size.
 * SCOPE    paintText
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import type { TextBeat } from "#page/lib/moxel/script/beats/beat.ts";
import { inkFor } from "#page/lib/moxel/ink/handwriting/index.ts";
import { NOTE_FONT_PT, NOTE_MAX_CHARS } from "../geometry/own-ink.ts";
import { skinOfColor } from "../paint/ink-palette.ts";
import { pageLumUnder } from "../paint/page-words.ts";
import type { SceneLayer } from "../scene/layer.ts";
import { paintHandText, place } from "./hand-note.ts";
import { textWidth } from "./measure.ts";

export interface PaintedText {
  /** Native pixels. */
  readonly box: Box;
  /** Resolves when the last stroke is down. */
  show(at: "once" | "pace"): Promise<void>;
}

export function paintText(scene: SceneLayer, beat: TextBeat): PaintedText | null {
  const text = cutText(beat.text.trim(), NOTE_MAX_CHARS);
  if (!text || !Number.isFinite(beat.x) || !Number.isFinite(beat.y)) return null;
  const note = paintHandText(scene, { ...beat, text }) ?? paintGlyphRun(scene, { ...beat, text });
  scene.inkTexts.push({ beat, box: note.box });
  return note;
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
