/**
 * NAME     measure: how wide words will be
 * PURPOSE  A pill or a note gets its place before it is painted.
 * SCOPE    textWidth, textDirection, loadFace
 */
const FACE = `Urbanist, -apple-system, "Segoe UI", system-ui, sans-serif`;

let context: CanvasRenderingContext2D | null = null;

/** In the unit of `size`; a guess where nothing can be measured. */
export function textWidth(text: string, size: number, weight: number): number {
  context ??= document.createElement("canvas").getContext("2d");
  if (context) context.font = `${weight} ${size}px ${FACE}`;
  return context?.measureText(text).width || 0.55 * size * text.length;
}

const FROM_RIGHT = /^\P{L}*[\p{sc=Hebrew}\p{sc=Arabic}\p{sc=Syriac}\p{sc=Thaana}]/u;

/** Arabic and Hebrew run from the right. The first letter decides for the whole text. */
export function textDirection(text: string): "rtl" | "ltr" {
  return FROM_RIGHT.test(text) ? "rtl" : "ltr";
}

/** Loads the font at start-up, so that the first text is measured with it. */
export async function loadFace(): Promise<void> {
  await Promise.all(
    [500, 600, 700].map((weight) => document.fonts.load(`${weight} 15px Urbanist`)),
  );
}
