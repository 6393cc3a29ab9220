/**
 * NAME     typed-note: the layout and colour of a typed note
 * PURPOSE  On a clean page a note is typed in the brand teal, at a contrast of at least 4.5:1.
 * SCOPE    Exports typedLayout, typedNoteInk and TYPED_NOTE_PT. Native pixels.
 */
import { clamp } from "#page/lib/common/geometry.ts";
import { contrast, type Ink } from "#page/lib/moxel/ink/handwriting/index.ts";
import { textWidth } from "./measure.ts";
import type { NoteLayout } from "./note-layout.ts";

export const TYPED_NOTE_PT = 15;
const TYPED_NOTE_WEIGHT = 600;
const TYPED_NOTE_TEAL_DARK = "#3FBDAD";
const TYPED_NOTE_TEAL_LIGHT = "#2A9D8F";
const MIN_RATIO = 4.5;
const LINE_PITCH_EM = 1.3;
const MARGIN_EM = 0.15;

export interface TypedLayout extends NoteLayout {
  lines: string[];
  lineH: number;
}

interface Setting {
  /** The start of the first baseline. */
  x: number;
  y: number;
  size: number;
  maxWidth?: number;
}

/** A word wider than `maxWidth` stands alone on its line. */
export function typedLayout(text: string, setting: Setting): TypedLayout | null {
  const { x, y, size, maxWidth = Infinity } = setting;
  const words = text.split(/\s+/).filter(Boolean);
  if (words.length === 0 || !(size > 0)) return null;
  const widthOf = (line: string) => textWidth(line, size, TYPED_NOTE_WEIGHT);
  const lines: string[] = [];
  for (const word of words) {
    const longer = `${lines.at(-1)} ${word}`;
    if (lines.length > 0 && widthOf(longer) <= maxWidth) lines[lines.length - 1] = longer;
    else lines.push(word);
  }
  const [lineH, margin] = [LINE_PITCH_EM * size, MARGIN_EM * size];
  const lineBoxes = lines.map((line, i) => ({ x, base: y + i * lineH, w: widthOf(line) }));
  const box = {
    x: x - margin,
    y: y - 0.8 * size - margin,
    w: Math.max(...lineBoxes.map(({ w }) => w)) + 2 * margin,
    h: (lines.length - 1) * lineH + 1.05 * size + 2 * margin,
  };
  return { lines, size, lineH, box, lineBoxes, baseline: y };
}

/** Returns the teal nearest to the brand's that reads on the page, or else the most readable one. */
export function typedNoteInk(pageLum: number): Ink {
  const lum = clamp(pageLum || 0, 0, 1);
  const isLight = lum >= 0.5;
  const base = isLight ? TYPED_NOTE_TEAL_LIGHT : TYPED_NOTE_TEAL_DARK;
  const inks = (isLight ? [0, 255] : [255, 0]).flatMap((toward) =>
    Array.from({ length: 10 }, (_, tenths) => {
      const hex = mixed(base, toward, tenths);
      return { skin: "teal", hex, ratio: contrast(hex, lum) };
    }),
  );
  const readable = inks.find(({ ratio }) => ratio >= MIN_RATIO);
  return readable ?? inks.reduce((best, ink) => (ink.ratio > best.ratio ? ink : best));
}

function mixed(hex: string, toward: number, tenths: number): string {
  const channels = [1, 3, 5].map((at) => {
    const value = Number.parseInt(hex.slice(at, at + 2), 16);
    return Math.round(value + ((toward - value) * tenths) / 10);
  });
  return `#${channels.map((value) => value.toString(16).padStart(2, "0")).join("")}`.toUpperCase();
}
