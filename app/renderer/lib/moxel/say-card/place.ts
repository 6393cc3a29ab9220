/**
 * NAME     place: where cards stand beside Moxel
 * PURPOSE  Their tail reaches Moxel's head, and they keep off the menu bar, the notch and, when
 *          asked, the page's words.
 * SCOPE    place for the stack, detailPlace for the full words behind an info mark
 * NOTES    Window points. Nothing is measured here.
 */
import { boxesOverlap, overlapArea, type Box } from "#page/lib/common/geometry.ts";

export interface Viewport {
  w: number;
  h: number;
}
/**
 * The corner that the tail leaves from: bottom or top, right or left. None when the stack is not
 * next to Moxel.
 */
export type Tail = "br" | "bl" | "tr" | "tl" | "";

export interface PlaceInput {
  viewport: Viewport;
  /** Moxel's box; zero-sized on other displays. */
  moxel: Box;
  w: number;
  h: number;
  menuBar?: number;
  avoid?: readonly Box[];
}
export interface Placed {
  x: number;
  y: number;
  tail: Tail;
}

export const PLACE = Object.freeze({
  /** Free space between cards and the window's edges. */
  gutter: 12,
  /** From Moxel's ear to the card: the tail and a little air. */
  gap: 14,
  /** Moxel's head within its box, as shares of its sides. */
  ear: 0.14,
  chin: 0.455,
  brow: 0.36,
});
const DETAIL = Object.freeze({ gap: 6, minH: 96, maxH: 320 });
/** A place farther than this no longer counts as beside Moxel. */
const REACH = 480;
const STEP = 16;

/** Where the notch's own balloon opens, below the middle of the menu bar. */
export function keepOut(viewport: Viewport, menuBar: number): Box | null {
  if (menuBar <= 0) return null;
  const w = Math.min(380, viewport.w);
  return { x: (viewport.w - w) / 2, y: 0, w, h: menuBar + 40 };
}

export function place({ viewport, moxel, w, h, menuBar = 0, avoid = [] }: PlaceInput): Placed {
  const { gutter, gap, ear, chin, brow } = PLACE;
  const notch = keepOut(viewport, menuBar);
  const room = {
    left: gutter,
    top: menuBar + gutter,
    right: viewport.w - gutter - w,
    bottom: viewport.h - gutter - h,
  };
  const isInside = ({ x, y }: { x: number; y: number }) =>
    x >= room.left && x <= room.right && y >= room.top && y <= room.bottom;
  const isFree = (at: { x: number; y: number }) =>
    isInside(at) && !(notch && boxesOverlap({ ...at, w, h }, notch));

  const left = moxel.x + moxel.w * ear - gap - w;
  const right = moxel.x + moxel.w * (1 - ear) + gap;
  const above = moxel.y + moxel.h * chin - h;
  const below = moxel.y + moxel.h * brow;
  const beside: Placed[] = [
    { x: left, y: above, tail: "br" },
    { x: right, y: above, tail: "bl" },
    { x: left, y: below, tail: "tr" },
    { x: right, y: below, tail: "tl" },
  ];
  const free = beside.filter(isFree);
  const covers = ({ x, y }: Placed) =>
    avoid.reduce((sum, box) => sum + overlapArea({ x, y, w, h }, box), 0);
  const clear = free.find((at) => covers(at) === 0);
  if (clear) return rounded(clear);

  // not beside Moxel's head: as near as can be, first where it covers least
  const near = moxel.x + moxel.w / 2 > viewport.w / 2 ? beside[0] : beside[1];
  const want = { x: near?.x ?? left, y: near?.y ?? above };
  let best: (Placed & { covered: number; far: number }) | null = null;
  const consider = (at: Placed) => {
    const far = Math.hypot(at.x - want.x, at.y - want.y);
    if (best?.covered === 0 && far >= best.far) return;
    if (far > REACH && avoid.length > 0) return;
    if (!isFree(at) || (moxel.w > 0 && boxesOverlap({ ...at, w, h }, moxel))) return;
    const covered = covers(at);
    if (!best || covered < best.covered || (covered === best.covered && far < best.far))
      best = { ...at, covered, far };
  };
  for (const at of free) consider(at);
  for (let y = room.top; y <= room.bottom; y += STEP)
    for (let x = room.left; x <= room.right; x += STEP) consider({ x, y, tail: "" });
  const found: Placed | null = best;
  if (found) return rounded(found);
  return rounded({
    x: Math.max(room.left, Math.min(want.x, room.right)),
    y: Math.max(notch ? notch.h : room.top, Math.min(want.y, room.bottom)),
    tail: "",
  });
}

export interface DetailInput {
  viewport: Viewport;
  card: Partial<Box>;
  menuBar?: number;
  /** The stack hangs down from Moxel's corner. */
  hangs?: boolean;
  moxel?: Box | null;
  /** The visible part of a scrolling stack. */
  view?: { y: number; h: number } | null;
}

/** The full text opens outside the card, so that its buttons do not move. */
export function detailPlace(input: DetailInput): { side: "up" | "down"; maxH: number } {
  const { viewport, hangs = false, moxel, view } = input;
  const [x, y] = [number(input.card.x), number(input.card.y)];
  const [w, h] = [Math.max(0, number(input.card.w)), Math.max(0, number(input.card.h))];
  const menuBar = Math.max(0, number(input.menuBar));
  let top = menuBar + PLACE.gutter;
  let bottom = number(viewport.h) - PLACE.gutter;
  const liesAcross = (box: Box) => box.x < x + w && box.x + box.w > x;

  const notch = keepOut(viewport, menuBar);
  if (notch && liesAcross(notch)) top = Math.max(top, notch.y + notch.h);
  if (moxel && Object.values(moxel).every(Number.isFinite) && liesAcross(moxel)) {
    if (moxel.y + moxel.h <= y) top = Math.max(top, moxel.y + moxel.h);
    else if (moxel.y >= y + h) bottom = Math.min(bottom, moxel.y);
  }
  if (view && Number.isFinite(view.y) && Number.isFinite(view.h)) {
    top = Math.max(top, view.y);
    bottom = Math.min(bottom, view.y + view.h);
  }
  const room = { up: y - DETAIL.gap - top, down: bottom - (y + h) - DETAIL.gap };
  const [wanted, other] = hangs ? (["down", "up"] as const) : (["up", "down"] as const);
  const side = room[wanted] < DETAIL.minH && room[other] > room[wanted] ? other : wanted;
  return { side, maxH: Math.max(0, Math.min(DETAIL.maxH, Math.floor(room[side]))) };
}
function rounded({ x, y, tail }: Placed): Placed {
  return { x: Math.round(x), y: Math.round(y), tail };
}
function number(value: number | undefined): number {
  return value !== undefined && Number.isFinite(value) ? value : 0;
}
