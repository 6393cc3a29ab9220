/**
 * NAME     pill: where the overlay shows that Moxel is using an app
 * PURPOSE  The model is told the pill's exact place, so that it never clicks it.
 * SCOPE    CU_PILL, pillRectDip, pillInsets, setPillInsets
 * NOTES    The overlay draws the pill with the same numbers. The insets are the only state here.
 */
import { type Box, clamp, type Size } from "#page/lib/common/geometry.ts";

/** In device-independent points. */
export const CU_PILL = { width: 320, height: 64, margin: 24 } as const;

export type PillCorner = "br" | "bl";

/** What the system's bar takes of each edge, in device-independent points. */
export interface PillInsets {
  bottom: number;
  left: number;
  right: number;
}

const NONE: PillInsets = { bottom: 0, left: 0, right: 0 };
/** Share of the display's side that an inset may take. A taskbar is far thinner. */
const INSET_MAX = 0.5;

const byDisplay = new Map<string, PillInsets>();
const keyOf = ({ x, y, w, h }: Box): string => [x, y, w, h].join(":");

/** Null removes the display's insets. */
export function setPillInsets(displayBounds: Box, insets: PillInsets | null): void {
  if (insets) byDisplay.set(keyOf(displayBounds), insets);
  else byDisplay.delete(keyOf(displayBounds));
}

export function pillInsets(
  insets: Partial<PillInsets> | null | undefined,
  { w, h }: Size,
): PillInsets {
  const held = (inset = 0, side: number) =>
    Number.isFinite(inset) ? clamp(inset, 0, Math.max(0, side * INSET_MAX)) : 0;
  return {
    bottom: held(insets?.bottom, h),
    left: held(insets?.left, w),
    right: held(insets?.right, w),
  };
}

/** Returns the pill's rectangle in global device-independent points. */
export function pillRectDip(displayBounds: Box | null | undefined, corner: PillCorner): Box {
  const bounds = displayBounds ?? { x: 0, y: 0, w: 0, h: 0 };
  const { bottom, left, right } = byDisplay.get(keyOf(bounds)) ?? NONE;
  const { width: w, height: h, margin } = CU_PILL;
  return {
    x: corner === "bl" ? bounds.x + left + margin : bounds.x + bounds.w - right - margin - w,
    y: bounds.y + bounds.h - bottom - margin - h,
    w,
    h,
  };
}
