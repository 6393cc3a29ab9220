/**
 * NAME     place: where the resident's box stands
 * PURPOSE  Moxel keeps the spot that the user chose across restarts, and stays off the system's bars and the panel.
 * SCOPE    Every placement of the box goes through placeResident. Window points.
 * NOTES    The open panel only displaces Moxel. The kept place stays, so Moxel returns after it has closed.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { type Box, boxesOverlap, clamp, type Point } from "#page/lib/common/geometry.ts";
import { MOXEL_GLYPH_VB, MOXEL_RESIDENT_HOME, MOXEL_RIG } from "#page/lib/moxel/character/index.ts";
import { keepOut } from "#page/lib/moxel/say-card/index.ts";
import { field } from "#page/lib/moxel/say-card/sanitize.ts";
import { workArea } from "../coordinates.ts";
import { reducedMotion } from "../page-state.ts";
import { isAsking, stackElement } from "../say/stack.ts";
import { residentPaintedSync } from "./painted.ts";
import { resident, RESIDENT_MOVED, residentHome, residentSize } from "./state.ts";

const PLACE_KEY = "moxel:resident:place";
/** The soles' height as a fraction of the box. */
const FEET = MOXEL_RIG.feet.y / MOXEL_GLYPH_VB.h;
/** Matches the arm animation: `--settle`, `--spring`. */
const HOP = { duration: 300, easing: "cubic-bezier(0.3, 1.25, 0.5, 1)" };
const LANDING_MIN_PT = 0.5;

/** The place as fractions of the window. Held here too, in case the storage fails. */
let kept: { xF: number; yF: number } | null = null;

export function loadKeptPlace(): void {
  const stored: unknown = attempt(() => JSON.parse(localStorage.getItem(PLACE_KEY) ?? "null"));
  const [xF, yF] = [field(stored, "xF"), field(stored, "yF")];
  kept = typeof xF === "number" && typeof yF === "number" ? { xF, yF } : null;
}

export function keepPlace({ x, y }: Point): void {
  kept = { xF: x / window.innerWidth, yF: y / window.innerHeight };
  attempt(() => localStorage.setItem(PLACE_KEY, JSON.stringify(kept)));
}

/** Returns the nearest top-left at which the box is on the window and Moxel is between the system's bars. */
export function residentClampPx(x: number, y: number): Point {
  const { w, h } = residentSize();
  const area = workArea();
  const lowest = Math.max(0, Math.min(window.innerHeight - h, area.bottom - FEET * h));
  return {
    x: clamp(x, 0, Math.max(0, area.right - w)),
    y: clamp(y, Math.min(area.top, lowest), lowest),
  };
}

export function homeSpot(): Point {
  if (kept) return residentClampPx(kept.xF * window.innerWidth, kept.yF * window.innerHeight);
  const { w, h } = residentSize();
  const { right, bottom } = MOXEL_RESIDENT_HOME; // a taller system bar raises Moxel above it
  return residentClampPx(workArea().right - right - w, window.innerHeight - bottom - h);
}

/**
 * Returns the top at which the box clears the screen-control pill, and the notch and the taskbar panel,
 * where the status band shows: above each if there is room, else below.
 */
export function topClearOfBand(box: Box, gap = 0): number {
  const { top } = workArea();
  const notch = keepOut({ w: window.innerWidth, h: window.innerHeight }, top);
  let { y } = box;
  for (const band of [notch, resident.pill, resident.panel]) {
    if (!band || !boxesOverlap({ ...box, y }, band)) continue;
    const above = band.y - gap - box.h;
    y = above >= top ? above : band.y + band.h + gap;
  }
  return y;
}

/** Returns the top-left that was used. */
export function placeResident(wanted: Point): Point {
  const { w, h } = residentSize();
  const spot = residentClampPx(wanted.x, wanted.y);
  const top = topClearOfBand({ ...spot, w, h: FEET * h });
  const at = { x: Math.round(spot.x), y: Math.round(top) };
  resident.element?.style.setProperty("left", `${at.x}px`);
  resident.element?.style.setProperty("top", `${at.y}px`);
  notifyMoved();
  return at;
}

export function notifyMoved(): void {
  (resident.element ?? document).dispatchEvent(new Event(RESIDENT_MOVED, { bubbles: true }));
}

export function goHome(): void {
  if (!resident.element || resident.held) return;
  placeResident(homeSpot());
  residentPaintedSync();
}

type Band = "panel" | "pill";
/** Bands that have closed while Moxel had to stay. */
const closed = new Set<Band>();

/** Hops onto the panel or the screen-control pill when it opens, and back down when it closes. */
export function makeRoomFor(band: Band, at: Box | null): void {
  if (!at) {
    closed.add(band);
    return returnOnceFree();
  }
  closed.delete(band);
  resident[band] = at;
  hopHome();
}

/**
 * The cards move with Moxel, and a click on one that has just moved is refused. So Moxel stays while a card asks
 * something or is under the pointer. Call it whenever that may have changed.
 */
export function returnOnceFree(): void {
  // An emptied stack still matches :hover until the pointer moves.
  if (closed.size === 0 || isAsking() || stackElement()?.matches(":hover:not([hidden])")) return;
  for (const band of closed) resident[band] = null;
  closed.clear();
  hopHome();
}

function hopHome(): void {
  const before = resident.element?.offsetTop ?? 0;
  goHome();
  const way = before - (resident.element?.offsetTop ?? 0);
  if (!resident.element || way === 0 || reducedMotion()) return;
  const hop = resident.element.animate({ translate: [`0 ${way}px`, "0 0"] }, HOP);
  hop.finished.then(goHome, () => undefined);
}

/** Moves the box under the 3D body, which lands `dx` points from it after a drop. */
export function residentLanded3d(dx: number): void {
  const box = residentHome();
  if (!box || !Number.isFinite(dx) || Math.abs(dx) < LANDING_MIN_PT) return;
  keepPlace(placeResident({ x: box.x + dx, y: box.y }));
  residentPaintedSync();
}
