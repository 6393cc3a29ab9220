/**
 * NAME     masks: weighs a picture's pixels by the shapes that the video engine drew around a face
 * SCOPE    Pure. Shapes are in pixels of the recording, regions in pixels of the picture.
 */
import { type SkinRange, lumaOf, ramp, rgbToHsv, skinWeight } from "./colour-mirrors.ts";
import type { SampledFrame, Size } from "./sample-frames.ts";

export interface MaskEllipse {
  cx: number;
  cy: number;
  rx: number;
  ry: number;
  /** In degrees. */
  rot: number;
  /** The width of the soft band across the edge. */
  feather?: number;
}

export interface Region extends Size {
  x: number;
  y: number;
}

/** Returns 1 inside, 0 outside, and eases across the edge. */
export function ellipseWeight(ellipse: MaskEllipse, x: number, y: number): number {
  const { cx, cy, rx, ry, rot, feather = 0 } = ellipse;
  if (!(rx > 0 && ry > 0)) return 0;
  const angle = (rot * Math.PI) / 180;
  const dx = (x - cx) * Math.cos(angle) + (y - cy) * Math.sin(angle);
  const dy = (y - cy) * Math.cos(angle) - (x - cx) * Math.sin(angle);
  const q = Math.hypot(dx / rx, dy / ry);
  const beyondEdge = q === 0 ? -Math.min(rx, ry) : Math.hypot(dx, dy) * (1 - 1 / q);
  if (!(feather > 0)) return beyondEdge < 0 ? 1 : 0;
  return 1 - ramp((beyondEdge + feather / 2) / feather);
}

/** Returns the part of the picture that holds the face. It is empty when the face lies outside. */
export function faceRoi(frame: SampledFrame, { face }: { face: MaskEllipse }, margin = 0): Region {
  const { cx, cy, rx, ry, rot, feather = 0 } = inPicture(face, frame);
  const angle = (rot * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const more = feather / 2 + 2 + margin;
  const halfWidth = Math.hypot(rx * cos, ry * sin) + more;
  const halfHeight = Math.hypot(rx * sin, ry * cos) + more;
  const [x, y] = [
    Math.max(0, Math.floor(cx - halfWidth)),
    Math.max(0, Math.floor(cy - halfHeight)),
  ];
  const right = Math.min(frame.width, Math.ceil(cx + halfWidth));
  const bottom = Math.min(frame.height, Math.ceil(cy + halfHeight));
  return { x, y, width: Math.max(0, right - x), height: Math.max(0, bottom - y) };
}

/** Where shapes overlap, the heavier one counts. With a colour range, `weight` holds only skin. */
export function maskWeights(
  frame: SampledFrame,
  roi: Region,
  shapes: readonly MaskEllipse[],
  colour: SkinRange | null,
): { shape: Float32Array; weight: Float32Array } {
  const placed = shapes.map((ellipse) => inPicture(ellipse, frame));
  const shape = overRegion(frame, roi, (_r, _g, _b, x, y) =>
    Math.max(0, ...placed.map((ellipse) => ellipseWeight(ellipse, x + 0.5, y + 0.5))),
  );
  if (!colour) return { shape, weight: shape.slice() };
  const skin = overRegion(frame, roi, (r, g, b) => {
    const { h, s } = rgbToHsv(r, g, b);
    return skinWeight(colour, h, s, lumaOf(r, g, b));
  });
  return { shape, weight: shape.map((weight, i) => weight * (skin[i] ?? 0)) };
}

/** Splits a region into luma and the two colour differences of Rec. 709. */
export function planes(frame: SampledFrame, roi: Region) {
  return {
    Y: overRegion(frame, roi, lumaOf),
    Cb: overRegion(frame, roi, (r, g, b) => (b - lumaOf(r, g, b)) / 1.8556),
    Cr: overRegion(frame, roi, (r, g, b) => (r - lumaOf(r, g, b)) / 1.5748),
  };
}

function overRegion(
  { data, width }: SampledFrame,
  roi: Region,
  value: (r: number, g: number, b: number, x: number, y: number) => number,
): Float32Array {
  return Float32Array.from({ length: roi.width * roi.height }, (_, i) => {
    const [x, y] = [roi.x + (i % roi.width), roi.y + Math.floor(i / roi.width)];
    const at = (y * width + x) * 4;
    return value(data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0, x, y);
  });
}

function inPicture(ellipse: MaskEllipse, { k, x0, y0 }: SampledFrame): MaskEllipse {
  return {
    cx: ellipse.cx * k - x0,
    cy: ellipse.cy * k - y0,
    rx: ellipse.rx * k,
    ry: ellipse.ry * k,
    rot: ellipse.rot,
    feather: (ellipse.feather ?? 0) * k,
  };
}
