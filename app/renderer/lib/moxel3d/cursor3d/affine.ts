/**
 * NAME     affine: 2D affine maps, as SVG and CSS write them
 * PURPOSE  The 3D figure follows the parts of the 2D drawing by their maps.
 * SCOPE    Pure functions. x' = a x + c y + e, y' = b x + d y + f.
 */
import type { Point } from "../../common/geometry.ts";

export interface Affine {
  readonly a: number;
  readonly b: number;
  readonly c: number;
  readonly d: number;
  readonly e: number;
  readonly f: number;
}

/** Applies `n` first. */
export function mul(m: Affine, n: Affine): Affine {
  return {
    a: m.a * n.a + m.c * n.b,
    b: m.b * n.a + m.d * n.b,
    c: m.a * n.c + m.c * n.d,
    d: m.b * n.c + m.d * n.d,
    e: m.a * n.e + m.c * n.f + m.e,
    f: m.b * n.e + m.d * n.f + m.f,
  };
}

function inv({ a, b, c, d, e, f }: Affine): Affine | null {
  const det = a * d - b * c;
  if (det === 0 || !Number.isFinite(det)) return null;
  return {
    a: d / det,
    b: -b / det,
    c: -c / det,
    d: a / det,
    e: (c * f - d * e) / det,
    f: (b * e - a * f) / det,
  };
}

/** The child's map in its parent's own frame. */
export function rel(parent: Affine | null, child: Affine | null): Affine | null {
  const back = parent && inv(parent);
  return back && child && mul(back, child);
}

/** The map's turn in degrees, clockwise on screen. */
export function angle({ a, b }: Affine): number {
  return (Math.atan2(b, a) * 180) / Math.PI;
}

export function apply({ a, b, c, d, e, f }: Affine, { x, y }: Point): Point {
  return { x: a * x + c * y + e, y: b * x + d * y + f };
}
