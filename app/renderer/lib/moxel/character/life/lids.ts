/**
 * NAME     lids: the clip path of an eye's lids
 * PURPOSE  Moxel has no mouth or brows, so the lids carry most of a feeling.
 * SCOPE    Exports lidPolygon and isOpen. Pure.
 */
import { clamp } from "#page/lib/common/geometry.ts";
import type { Side } from "../glyph-spec.ts";

export interface Lid {
  /** The shares of the eye that the upper and the lower lid cover. */
  up: number;
  lo: number;
  /** How far the lower lid's middle rises. */
  bend: number;
  /** Positive lowers the outer corner, on either eye. */
  tilt: number;
}

const LOWER_LID_XS = [1, 0.85, 0.7, 0.5, 0.3, 0.15, 0];

export function isOpen({ up = 0, lo = 0, tilt = 0 }: Partial<Lid>): boolean {
  return up < 0.005 && lo < 0.005 && Math.abs(tilt) < 0.015;
}

/** Always has nine points, so that any two settings interpolate. Empty for an open eye. */
export function lidPolygon(side: Side, lid: Partial<Lid> | null | undefined): string {
  if (!lid || isOpen(lid)) return "";
  const up = clamp(lid.up ?? 0, 0, 0.9);
  const lo = clamp(lid.lo ?? 0, 0, 0.9);
  const bend = clamp(lid.bend ?? 0, 0, 1.2);
  const droop = 0.3 * clamp(lid.tilt ?? 0, -1, 1) * (side === "l" ? 1 : -1);
  const lower = LOWER_LID_XS.map((x) => {
    const y = clamp(1 - lo - bend * lo * (1 - (2 * x - 1) ** 2), 0, 1);
    return point(x * 104 - 2, y * 100 + (x === 0 || x === 1 ? 2 : 0));
  });
  const topLeft = point(-2, clamp(up + droop, 0, 0.95) * 100 - 2);
  const topRight = point(102, clamp(up - droop, 0, 0.95) * 100 - 2);
  return `polygon(${[topLeft, topRight, ...lower].join(", ")}) fill-box`;
}

function point(x: number, y: number): string {
  const percent = (value: number) => `${(Math.round(value * 10) / 10).toFixed(1)}%`;
  return `${percent(x)} ${percent(y)}`;
}
