/**
 * NAME     container-guard: rejects a loose match on a window-sized element
 * PURPOSE  A page is named after its content, and its centre is not a useful place to point at.
 * SCOPE    isContainerSizedForGrounding, displayFrameFor, containerSizedInRead
 * NOTES    Does not apply when there is no frame to compare with, or when the name matches exactly.
 */
import { attempt } from "#main/shared/errors.ts";
import type { Bounds, Displays } from "#main/shell/contract.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import type { GroundRead } from "./rank-targets.ts";

const FUZZY_MAX_WINDOW_FRACTION = 0.5;
const FUZZY_MAX_DISPLAY_FRACTION = 0.4;

export type DisplayLookup = Pick<Displays, "getDisplayMatching">;
type Sized = Partial<Box & Bounds> | null | undefined;

export function isContainerSizedForGrounding(
  bounds: Sized,
  windowBounds?: Sized,
  displayFrame?: Sized,
): boolean {
  const area = areaOf(bounds);
  const windowArea = areaOf(windowBounds);
  if (windowArea > 0) return area > FUZZY_MAX_WINDOW_FRACTION * windowArea;
  const displayArea = areaOf(displayFrame);
  return displayArea > 0 && area > FUZZY_MAX_DISPLAY_FRACTION * displayArea;
}

/** The display that the element is on. */
export function displayFrameFor(
  bounds: Box,
  screen: DisplayLookup | null | undefined,
): Bounds | null {
  const side = (length: number): number => Math.max(1, Math.round(length));
  const rounded = {
    x: Math.round(bounds.x),
    y: Math.round(bounds.y),
    width: side(bounds.w),
    height: side(bounds.h),
  };
  return attempt(() => screen?.getDisplayMatching(rounded).bounds) ?? null;
}

export function containerSizedInRead(
  bounds: Box,
  { windowBounds }: Pick<GroundRead, "windowBounds">,
  screen?: DisplayLookup | null,
): boolean {
  const frame = windowBounds ? null : displayFrameFor(bounds, screen);
  return isContainerSizedForGrounding(bounds, windowBounds, frame);
}

function areaOf(rect: Sized): number {
  const side = (length = 0): number => (Number.isFinite(length) && length > 0 ? length : 0);
  return side(rect?.w ?? rect?.width) * side(rect?.h ?? rect?.height);
}
