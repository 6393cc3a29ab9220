/**
 * NAME     cu-mask: what a screen-control picture may show
 * PURPOSE  A run that works in one app sees that app and the menu bar; mail, chats and our own
 *          surfaces are grey.
 * SCOPE    maskRects and keptReading, which read one window list by one rule; toImageRects, paintRects; pure
 * NOTES    Coordinates are global device-independent points. Nothing throws; invalid rectangles are
 *          skipped.
 */
import { intersectBoxes, type Box } from "#page/lib/common/geometry.ts";

/** The value of each colour channel in a masked pixel. The screen-control prompt mentions it. */
export const MASK_GREY = 0x3a;
/** The window level of the macOS menu bar. Status items are above it. */
export const MAIN_MENU_LAYER = 24;
/** A window with at most this fraction visible counts as hidden. */
export const KEPT_MIN_SHARE = 0.1;

export interface MaskWindow {
  id?: number;
  pid: number;
  layer?: number;
  bounds: Box;
}
/** A partly transparent window, which covers only these areas. */
export interface LookedThrough {
  id: number;
  cover: readonly Box[];
}
export interface ScreenMask {
  displayBounds: Box;
  /** Front to back. */
  windows: readonly MaskWindow[];
  targetPid: number;
  menuBarHeight?: number | undefined;
  /** Our own surfaces, painted even over the target. */
  hide?: readonly Box[] | undefined;
  through?:
    | readonly LookedThrough[]
    | ((windows: readonly MaskWindow[], display: Box) => readonly LookedThrough[])
    | undefined;
}

export interface KeptReading {
  /** The evaluated window, clipped to the display. All four fields are null if there is none. */
  window: Box | null;
  /** Its visible fraction, from 0 to 1. */
  share: number | null;
  /** "none": the picture would be almost all grey, and no run gets it. */
  kept: "whole" | "part" | "none" | null;
  /** Whole numbers for the audit log: points, percent, and how many windows counted. */
  of: { w: number; h: number; pct: number; others: number; ours: number; n: number } | null;
}

export function maskRects(mask: ScreenMask): Box[] {
  const { displayBounds: display, targetPid, menuBarHeight: barHeight = 0 } = mask;
  if (!isRect(display)) return [];
  const front: Box[] = [];
  const overStrip: Box[] = [];
  const kept: Box[] = [];
  for (const { window, cover } of layersOf(mask)) {
    if (window.pid === targetPid) kept.push(...subtractAll(cover, front));
    else {
      front.push(...cover);
      if (window.layer !== MAIN_MENU_LAYER) overStrip.push(...cover);
    }
  }
  if (Number.isFinite(barHeight) && barHeight > 0) {
    const strip = { ...display, h: Math.min(barHeight, display.h) };
    const upon = overStrip.filter(({ y }) => y < display.y + barHeight);
    kept.push(...subtractAll([strip], upon));
  }
  return subtractAll([display], subtractAll(kept, hidden(mask)));
}

export function keptReading(mask: ScreenMask): KeptReading {
  if (!isRect(mask.displayBounds)) return NOTHING;
  const front: Box[] = [];
  const own: { part: Box; over: Box[]; isOrdinary: boolean }[] = [];
  for (const { window, cover } of layersOf(mask)) {
    const [part] = cover;
    if (window.pid !== mask.targetPid) front.push(...cover);
    else if (part) own.push({ part, over: [...front], isOrdinary: !window.layer });
  }
  const ordinary = own.filter(({ isOrdinary }) => isOrdinary);
  const counted = ordinary.length > 0 ? ordinary : own;
  const hide = hidden(mask);
  const read = counted.map(({ part, over }) => {
    const past = subtractAll([part], over);
    const [whole, uncovered, left] = [
      areaOf([part]),
      areaOf(past),
      areaOf(subtractAll(past, hide)),
    ];
    return {
      part,
      share: left / whole,
      others: (whole - uncovered) / whole,
      ours: (uncovered - left) / whole,
    };
  });
  const seen = read.find(({ share }) => share > KEPT_MIN_SHARE);
  const judged = seen ?? read[0];
  if (!judged) return NOTHING;
  const { part, share, others, ours } = judged;
  return {
    window: part,
    share,
    kept: !seen ? "none" : others === 0 ? "whole" : "part",
    of: {
      w: Math.round(part.w),
      h: Math.round(part.h),
      pct: percent(share),
      others: percent(others),
      ours: percent(ours),
      n: counted.length,
    },
  };
}

const NOTHING: KeptReading = { window: null, share: null, kept: null, of: null };

/** Every window with what it covers of the display, front to back; a target's window covers as a whole. */
function layersOf(mask: ScreenMask): { window: MaskWindow; cover: Box[] }[] {
  const { displayBounds: display, targetPid } = mask;
  const windows = mask.windows.filter(({ bounds }) => isRect(bounds));
  const through = lookedThrough(mask, windows);
  return windows.map((window) => {
    const part = intersectBoxes(window.bounds, display);
    const only = window.id === undefined ? undefined : through.get(window.id);
    if (!part) return { window, cover: [] };
    if (!only || window.pid === targetPid) return { window, cover: [part] };
    return { window, cover: only.flatMap((place) => intersectBoxes(place, part) ?? []) };
  });
}

/** If the rule throws, every window counts as fully opaque. */
function lookedThrough(
  { through, displayBounds }: ScreenMask,
  windows: readonly MaskWindow[],
): Map<number, readonly Box[]> {
  try {
    const list: unknown = typeof through === "function" ? through(windows, displayBounds) : through;
    if (!Array.isArray(list)) return new Map();
    return new Map(
      list.filter(isLookedThrough).map(({ id, cover }): [number, readonly Box[]] => [id, cover]),
    );
  } catch {
    return new Map();
  }
}

function isLookedThrough(entry: Partial<LookedThrough> | null): entry is LookedThrough {
  return Number.isInteger(entry?.id) && Array.isArray(entry?.cover) && entry.cover.every(isRect);
}

function hidden({ hide }: ScreenMask): Box[] {
  return (hide ?? []).filter(isRect);
}

// ---- onto the picture -----------------------------------------------------------------------------------------------

/** Whole pixels of a picture of the whole display, rounded outward: no sliver stays unpainted. */
export function toImageRects(
  rects: readonly Box[],
  display: Box,
  imageW: number,
  imageH: number,
): Box[] {
  if (!isRect(display) || !(imageW > 0 && imageH > 0)) return [];
  return rects.flatMap((rect) => (isRect(rect) ? pixelsOf(rect, display, imageW, imageH) : []));
}

/** Maps a rectangle onto a picture of `shown`; none when it lies outside. */
export function pixelsOf({ x, y, w, h }: Box, shown: Box, imageW: number, imageH: number): Box[] {
  const [kx, ky] = [imageW / shown.w, imageH / shown.h];
  const left = Math.max(0, Math.floor((x - shown.x) * kx));
  const top = Math.max(0, Math.floor((y - shown.y) * ky));
  const right = Math.min(imageW, Math.ceil((x + w - shown.x) * kx));
  const bottom = Math.min(imageH, Math.ceil((y + h - shown.y) * ky));
  return right > left && bottom > top
    ? [{ x: left, y: top, w: right - left, h: bottom - top }]
    : [];
}

/** Paints in place. All channels get the same value, so RGBA and BGRA both work. */
export function paintRects<Bytes extends Uint8Array>(
  buffer: Bytes,
  width: number,
  height: number,
  rects: readonly Box[],
  grey = MASK_GREY,
): Bytes {
  for (const rect of rects) {
    const held = intersectBoxes(rect, { x: 0, y: 0, w: width, h: height });
    if (!held) continue;
    const row = new Uint8Array(held.w * 4).fill(grey);
    for (let alpha = 3; alpha < row.length; alpha += 4) row[alpha] = 255;
    for (let y = held.y; y < held.y + held.h; y++) buffer.set(row, (y * width + held.x) * 4);
  }
  return buffer;
}

// ---- rectangles -----------------------------------------------------------------------------------------------------

/** What is left of `a`, in up to four pieces that don't overlap. */
export function subtract(a: Box, b: Box): Box[] {
  const cut = intersectBoxes(a, b);
  if (!cut) return [a];
  const [right, bottom] = [cut.x + cut.w, cut.y + cut.h];
  return [
    { ...a, h: cut.y - a.y },
    { ...a, y: bottom, h: a.y + a.h - bottom },
    { x: a.x, y: cut.y, w: cut.x - a.x, h: cut.h },
    { x: right, y: cut.y, w: a.x + a.w - right, h: cut.h },
  ].filter(({ w, h }) => w > 0 && h > 0);
}

function subtractAll(rects: readonly Box[], cutters: readonly Box[]): Box[] {
  return cutters.reduce<Box[]>(
    (pieces, cutter) => pieces.flatMap((piece) => subtract(piece, cutter)),
    [...rects],
  );
}

function areaOf(rects: readonly Box[]): number {
  return rects.reduce((sum, { w, h }) => sum + w * h, 0);
}

function percent(share: number): number {
  return Math.min(100, Math.max(0, Math.round(share * 100)));
}

function isRect(rect: Partial<Box> | null | undefined): rect is Box {
  if (!rect) return false;
  const { x, y, w = 0, h = 0 } = rect;
  return [x, y, w, h].every(Number.isFinite) && w > 0 && h > 0;
}
