/**
 * NAME     state: the resident character's element, size, position and presence
 * PURPOSE  Cards and ink can keep clear of Moxel without importing the modules that move the character.
 * SCOPE    Only this folder writes `resident`.
 */
import type { Box, Point, Size } from "#page/lib/common/geometry.ts";
import { MOXEL_GLYPH_VB, MOXEL_RESIDENT_SIZES } from "#page/lib/moxel/character/index.ts";
import type { Director } from "#page/lib/moxel/character/director/index.ts";
import type { World } from "#page/lib/moxel/character/world/index.ts";
import type { Body3d, ResidentDay, ResidentLife } from "./libraries.ts";

export const AWAY = "moxel-resident-away";
/** Bubbles from the box whenever Moxel moves, leaves or returns. */
export const RESIDENT_MOVED = "moxel-resident-moved";

export const resident = {
  /** Null on an overlay that does not host Moxel. */
  element: null as HTMLElement | null,
  /** The box's width in points. */
  size: MOXEL_RESIDENT_SIZES.medium as number,
  /** The open taskbar panel, in window points. */
  panel: null as Box | null,
  /** The screen-control pill, whose Stop must stay in view. */
  pill: null as Box | null,

  /** Moxel was with the user just now, so the idle day doesn't begin with waking up. */
  awake: false,
  docked: false,
  flyingHome: false,
  /** True from a press on Moxel to its release. */
  held: false,
  /** The screen is locked or off, or the overlay is hidden. */
  asleep: false,
  /** A task works on this display. */
  inTask: false,

  /** The Moxel Life setting. */
  lifeWanted: false,
  /** The idle day. In 3D, the body supplies it. */
  world: null as ResidentDay | null,
  /** The same day while Moxel is drawn in 2D, where it also plays the week and the jobs. */
  world2d: null as World | null,
  life: null as ResidentLife | null,
  director: null as Director | null,
  body3d: null as Body3d | null,
};

/** True while a scene, the act layer or the welcome stands for Moxel. */
export function residentIsAway(): boolean {
  return resident.element?.classList.contains(AWAY) ?? false;
}
/** False while Moxel is away, docked or flying into the dock. */
export function residentIsPresent(): boolean {
  return resident.element !== null && !residentIsAway() && !resident.docked && !resident.flyingHome;
}

/** Moxel's box in window points; null on other displays, and while away or docked. */
export function residentBox(): Box | null {
  return residentIsAway() || resident.docked ? null : residentHome();
}
/** The box's layout position, even while Moxel is away or docked. */
export function residentHome(): Box | null {
  const { element } = resident;
  return element && { x: element.offsetLeft, y: element.offsetTop, ...residentSize() };
}
export function residentElement(): HTMLElement | null {
  return resident.element;
}
/** Null in 3D. */
export function residentDrawing(): SVGSVGElement | null {
  return resident.element?.querySelector<SVGSVGElement>(":scope > svg") ?? null;
}
export function residentSize(): Size {
  return { w: resident.size, h: (resident.size * MOXEL_GLYPH_VB.h) / MOXEL_GLYPH_VB.w };
}

/** The centre of Moxel's home in native pixels, where a flight starts. Null on other displays. */
export function residentSeedNativePx(viewBox: Size): Point | null {
  const home = residentHome();
  if (!home || !(viewBox.w > 0 && window.innerWidth > 0)) return null;
  const k = viewBox.w / window.innerWidth;
  return { x: (home.x + home.w / 2) * k, y: (home.y + home.h / 2) * k };
}
