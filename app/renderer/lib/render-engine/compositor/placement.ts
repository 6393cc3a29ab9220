/**
 * NAME     placement: where a picture lands in the movie's frame
 * SCOPE    Pure, for the compositor
 */
import type { Box, Point } from "#page/lib/common/geometry.ts";
import type { SpineLayer } from "../plan.ts";
import type { Layout, Place } from "../spec/types.ts";

/** Takes a pixel of the upright picture to one of the frame: scaled first, then moved. */
export interface Placement extends Point {
  scale: number;
}

export interface PlacedLayer {
  placement: Placement;
  /** In pixels of the upright picture. */
  crop: Box;
}

type Zoomed = Pick<SpineLayer, "scale" | "panX" | "panY">;

const WHOLE = { x: 0, y: 0, w: 1, h: 1 };
const NO_ZOOM: Zoomed = { scale: 1, panX: 0, panY: 0 };

export function layerMatrix(
  sourceWidth: number,
  sourceHeight: number,
  width: number,
  height: number,
  layout: Layout | null = null,
  { scale: zoom, panX, panY }: Zoomed = NO_ZOOM,
): PlacedLayer {
  const { x, y, w, h } = layout?.crop ?? WHOLE;
  const crop = {
    x: x * sourceWidth,
    y: y * sourceHeight,
    w: w * sourceWidth,
    h: h * sourceHeight,
  };
  const scales = [width / crop.w, height / crop.h];
  const fitted = (layout?.fit ?? "fill") === "fill" ? Math.max(...scales) : Math.min(...scales);
  // The crop's centre lands on the frame's, which the zoom leaves in place and the pan moves.
  const scale = fitted * zoom;
  const placement = {
    scale,
    x: width * (0.5 + panX) - (crop.x + crop.w / 2) * scale,
    y: height * (0.5 + panY) - (crop.y + crop.h / 2) * scale,
  };
  return { placement, crop };
}

/** Where the picture so far is drawn small over a cutaway. `x` and `y` place its top-left corner. */
export function pipPlacement(
  { x, y, scale }: Extract<Place, { kind: "pip" }>,
  width: number,
  height: number,
): Placement {
  return { scale, x: x * width, y: y * height };
}
