/**
 * NAME     fonts: names the fonts of captions and titles, and measures text in them
 * SCOPE    cssFont, canvasMeasure, withStandIns
 */
import type { RenderSpec } from "../spec/types.ts";

/** By the face's name in lower case. */
export const WEIGHTS: ReadonlyMap<string, number> = new Map([
  ["regular", 400],
  ["medium", 500],
  ["demi bold", 600],
  ["semibold", 600],
  ["bold", 700],
  ["heavy", 800],
  ["black", 900],
]);

/** Returns the value of a canvas context's `font`. */
export function cssFont(family: string, face: string, size: number): string {
  const style = /italic/i.test(face) ? "italic" : "normal";
  const weight = WEIGHTS.get(face.toLowerCase()) ?? 400;
  const name = family.replaceAll(/["\\]/g, "");
  return `${style} ${weight} ${size}px "${name}", system-ui, sans-serif`;
}

export interface Measure {
  width(text: string, family: string, face: string, size: number): number;
  /** Of the font itself, whatever the text. */
  metrics(family: string, face: string, size: number): { ascent: number; descent: number };
}

/** A canvas's context. Spelled out, because the main process reads this file's types too. */
interface TextContext {
  font: string;
  textRendering: string;
  measureText(text: string): {
    width: number;
    fontBoundingBoxAscent: number;
    fontBoundingBoxDescent: number;
  };
}

/** Letters fitted to the pixel grid change their widths with the size, and some scripts' marks break. */
export const TEXT_RENDERING = "geometricPrecision";

export function canvasMeasure(context: TextContext): Measure {
  context.textRendering = TEXT_RENDERING;
  const known = new Map<string, { ascent: number; descent: number }>();
  return {
    width(text, family, face, size) {
      context.font = cssFont(family, face, size);
      return context.measureText(text).width;
    },
    metrics(family, face, size) {
      const font = cssFont(family, face, size);
      const found = known.get(font);
      if (found) return found;
      context.font = font;
      const { fontBoundingBoxAscent, fontBoundingBoxDescent } = context.measureText("Hg");
      const metrics = {
        ascent: fontBoundingBoxAscent ?? 0.8 * size,
        descent: fontBoundingBoxDescent ?? 0.2 * size,
      };
      known.set(font, metrics);
      return metrics;
    },
  };
}

export type StandIns = Readonly<Record<string, unknown>>;

/** Replaces the fonts that this computer lacks. Returns the same spec when there is nothing to replace. */
export function withStandIns<Spec extends Pick<RenderSpec, "captions" | "titles">>(
  spec: Spec,
  standIns: StandIns,
): Spec {
  const familyFor = (font: string): string => {
    const family = Object.hasOwn(standIns, font) ? standIns[font] : null;
    return typeof family === "string" && family ? family : font;
  };
  const replaced = <T extends { font: string }>(style: T): T => {
    const font = familyFor(style.font);
    return font === style.font ? style : { ...style, font };
  };
  const { captions, titles } = spec;
  const look = captions && replaced(captions.look);
  const styles = titles.map(({ style }) => replaced(style));
  const isUnchanged =
    look === (captions?.look ?? null) && styles.every((style, at) => style === titles[at]?.style);
  if (isUnchanged) return spec;
  return {
    ...spec,
    captions: captions && look && { ...captions, look },
    titles: titles.map((title, at) => ({ ...title, style: styles[at] ?? title.style })),
  };
}
