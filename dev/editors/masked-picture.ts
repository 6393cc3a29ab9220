/**
 * NAME     masked-picture: what the simulated Final Cut Pro's effects do inside a mask
 * SCOPE    touchesOf a clip's masked effects, and drawMask for the part of the picture that they change
 * NOTES    All effects of a clip share its first mask. A colour that the user picked doesn't narrow it here.
 */
import type { MaskedEffect } from "./final-cut-effects.ts";

export interface Touch {
  /** For ffmpeg. */
  filter: string;
  shapes: readonly Shape[];
}
/** An ellipse, in pixels from the middle of the picture, to the right and up. */
interface Shape {
  x: number;
  y: number;
  rx: number;
  ry: number;
  feather: number;
  /** Taken out of the others. */
  isOut: boolean;
}

export const touchesOf = (effects: readonly MaskedEffect[]): Touch[] =>
  effects.map(({ effect, values, masks }) => ({
    filter: filterOf(effect, values),
    shapes: masks.map(shapeIn),
  }));

function filterOf(effect: string, values: ReadonlyMap<string, string>): string {
  if (effect === "Noise Reduction") {
    const level = parseInt(values.get("Amount") ?? "", 10); // of "4 (High)"
    return `gblur=sigma=${level / 2}`;
  }
  if (effect === "Color Curves") {
    const points = pointsIn(values.get("Luma")).map((point) => point.join("/"));
    return `curves=master='${points.join(" ")}'`;
  }
  if (effect === "Hue/Saturation Curves") {
    // Skin has nearly one hue, so the curve's deepest point counts for all of it.
    const lowest = Math.min(...pointsIn(values.get("Hue vs. Saturation")).map(([, y = 0.5]) => y));
    return `hue=s=${2 * lowest}`;
  }
  throw new Error(`"${effect}" is not known inside a mask here`);
}

const pointsIn = (curve = ""): number[][] =>
  curve.split(" ").map((point) => point.split(",").map(Number));

function shapeIn(mask: string): Shape {
  const valueAt = (key: string) =>
    new RegExp(`key="${key}" value="([^"]*)"`).exec(mask)?.[1]?.split(" ").map(Number) ?? [];
  const [rx = 0, ry = 0] = valueAt("160");
  const [x = 0, y = 0] = valueAt("201");
  const [feather = 0] = valueAt("102");
  return { x, y, rx, ry, feather, isOut: mask.includes('blendMode="subtract"') };
}

/** A grey picture, as a PGM file: white where the effects work. */
export function drawMask(shapes: readonly Shape[], size: string): Buffer {
  const [width = 0, height = 0] = size.split(":").map(Number);
  const pixels = Buffer.alloc(width * height);
  for (let at = 0; at < pixels.length; at += 1) {
    const [x, y] = [(at % width) - width / 2, height / 2 - Math.floor(at / width)];
    const most = (isOut: boolean) =>
      Math.max(0, ...shapes.filter((one) => one.isOut === isOut).map((one) => weight(one, x, y)));
    pixels[at] = Math.round(255 * most(false) * (1 - most(true)));
  }
  return Buffer.concat([Buffer.from(`P5 ${width} ${height} 255\n`), pixels]);
}

function weight({ x, y, rx, ry, feather }: Shape, atX: number, atY: number): number {
  const beyond = (Math.hypot((atX - x) / rx, (atY - y) / ry) - 1) * Math.min(rx, ry);
  return Math.min(1, Math.max(0, 0.5 - beyond / Math.max(1, feather)));
}
