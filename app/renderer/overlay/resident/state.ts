/**
 * NAME     state: the resident character's element, size and position
 * PURPOSE  Cards and ink can keep clear of Moxel without importing the module that moves the character and them.
 * SCOPE    Only `resident/index.ts` writes `resident`; everything else uses the functions.
 */
import type { Box, Point, Size } from "#page/lib/common/geometry.ts";
import { MOXEL_GLYPH_VB, MOXEL_RESIDENT_SIZES } from "#page/lib/moxel/character/index.ts";

export const resident: { element: HTMLElement | null; size: number } = {
  element: null,
  size: MOXEL_RESIDENT_SIZES.medium,
};

/** Moxel's box in window points; null on other displays and while away. */
export function residentBox(): Box | null {
  if (!resident.element || resident.element.matches(".moxel-resident-away")) return null;
  return boxAt();
}
/** Moxel's home box, even while away. */
export function residentHome(): Box | null {
  return resident.element && boxAt();
}
export function residentElement(): HTMLElement | null {
  return resident.element;
}
/** Moxel's box in native pixels, which notes avoid. */
export function characterBoundsPx(k: number): Box | null {
  const at = residentBox();
  return at && { x: at.x * k, y: at.y * k, w: at.w * k, h: at.h * k };
}

/** The centre of Moxel's home in native pixels, where a flight starts. Null on other displays. */
export function residentSeedNativePx(viewBox: Size): Point | null {
  const home = residentHome();
  if (!home) return null;
  return {
    x: ((home.x + home.w / 2) * viewBox.w) / window.innerWidth,
    y: ((home.y + home.h / 2) * viewBox.h) / window.innerHeight,
  };
}

function boxAt(): Box {
  const { w, h } = residentSize();
  return { x: resident.element?.offsetLeft ?? 0, y: resident.element?.offsetTop ?? 0, w, h };
}
export function residentSize(): { w: number; h: number } {
  return { w: resident.size, h: (resident.size * MOXEL_GLYPH_VB.h) / MOXEL_GLYPH_VB.w };
}
