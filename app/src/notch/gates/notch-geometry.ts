/**
 * NAME     notch-geometry: computes where the notch's pill is on a display
 * PURPOSE  An agent must never click there.
 * SCOPE    Exports computeNotchGeometry. Pure; in points.
 * NOTES    Nothing is drawn from these numbers: the notch helper measures the real cutout itself.
 */
import type { Rect } from "#page/lib/common/geometry.ts";

/** A menu bar this tall means that the display has a notch. */
export const NOTCH_THRESHOLD_DIP = 32;
const NOTCH_PHYSICAL_WIDTH_DIP = 196;
const NOTCH_PHYSICAL_HEIGHT_DIP = 50;
export const PILL_WIDTH_DIP = 210;
export const FALLBACK_HEIGHT_DIP = 28;

export function computeNotchGeometry(
  display: { bounds?: Rect; workArea?: Rect; size?: Pick<Rect, "width" | "height"> } | null,
): (Rect & { hasNotch: boolean }) | null {
  if (typeof display !== "object" || display === null) return null;
  const {
    bounds = { x: 0, y: 0, width: 0, height: 0 },
    workArea = bounds,
    size = bounds,
  } = display;
  const menuBar = Math.max(0, workArea.y - bounds.y);
  const hasNotch = menuBar >= NOTCH_THRESHOLD_DIP;
  const width = hasNotch ? NOTCH_PHYSICAL_WIDTH_DIP : PILL_WIDTH_DIP;
  const height = hasNotch ? NOTCH_PHYSICAL_HEIGHT_DIP : FALLBACK_HEIGHT_DIP;
  const down = hasNotch ? 0 : Math.max(0, Math.round((menuBar - height) / 2));
  const x = Math.round(bounds.x + size.width / 2 - width / 2);
  return { x, y: bounds.y + down, width, height, hasNotch };
}
