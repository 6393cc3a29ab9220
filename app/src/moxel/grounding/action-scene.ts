/**
 * NAME     action-scene: converts global coordinates to an overlay's local pixels
 * PURPOSE  Marks, targets and the agent's clicks use the same conversion, so that they always
 *          agree.
 * SCOPE    displayForPoint, dipToSceneLocal, dipBoundsToSceneLocal
 * NOTES    Pure, and nothing is rounded.
 */
import type { Display, Point } from "#main/shell/contract.ts";
import type { Box } from "#page/lib/common/geometry.ts";

type Placed = Pick<Display, "bounds" | "scaleFactor">;

/**
 * Returns the display that contains the point, or else the nearest. A shared edge belongs to the
 * display that starts there.
 */
export function displayForPoint<D extends Pick<Display, "bounds">>(
  displays: readonly D[],
  x: number,
  y: number,
): D | null {
  const holds = ({ bounds: b }: D) =>
    x >= b.x && x < b.x + b.width && y >= b.y && y < b.y + b.height;
  const away = ({ bounds: b }: D) => (b.x + b.width / 2 - x) ** 2 + (b.y + b.height / 2 - y) ** 2;
  return displays.find(holds) ?? [...displays].sort((a, b) => away(a) - away(b))[0] ?? null;
}

export function dipToSceneLocal(point: Point, { bounds, scaleFactor }: Placed): Point {
  const by = scaleFactor || 1;
  return { x: (point.x - bounds.x) * by, y: (point.y - bounds.y) * by };
}

export function dipBoundsToSceneLocal({ x, y, w, h }: Box, display: Placed): Box {
  const by = display.scaleFactor || 1;
  return { ...dipToSceneLocal({ x, y }, display), w: w * by, h: h * by };
}
