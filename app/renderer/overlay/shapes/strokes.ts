/**
 * NAME     strokes: the SVG elements that shapes are made of
 * PURPOSE  Every painter's lines carry the classes that the reveal and the pen look for.
 * SCOPE    Exports strokeElement, partElement and nextSeed, for the painters of this folder.
 */
import { makeSvg } from "#page/lib/dom/make.ts";
import type { InkPart } from "#page/lib/moxel/ink/mark-kit/index.ts";
import { inkTextColor } from "../paint/ink-palette.ts";

let shapeSeed = 0;

/** No two shapes of a scene wobble alike. */
export function nextSeed(): number {
  return ++shapeSeed;
}

/** Makes a scene that is painted again get the same ink. */
export function restartSeeds(): void {
  shapeSeed = 0;
}

export interface Stroke {
  d: string;
  color: string;
  width: number;
  className: string;
  opacity?: number;
}

export function strokeElement({ d, color, width, className, opacity }: Stroke): SVGPathElement {
  return makeSvg(document, "path", {
    d,
    class: `moxel-target-shape ${className}`,
    fill: "none",
    stroke: color,
    "stroke-width": width,
    "stroke-opacity": opacity,
    "stroke-linecap": "round",
    "stroke-linejoin": "round",
  });
}

/** `markColor` is the fill that a badge's number stands on. */
export function partElement(part: InkPart, markColor: string): SVGElement {
  switch (part.is) {
    case "line":
      return strokeElement(part);
    case "fill": {
      const { d, color: fill, opacity = 1, className } = part;
      return makeSvg(document, "path", { d, fill, "fill-opacity": opacity, class: className });
    }
    case "number": {
      const [x, y] = part.at;
      const look = { x, y, dy: "0.35em", "text-anchor": "middle", "font-size": part.size };
      const words = { ...look, fill: inkTextColor(markColor), class: "moxel-mark-number" };
      return makeSvg(document, "text", words, part.text);
    }
  }
}
