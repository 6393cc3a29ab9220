/**
 * NAME     shot-windows: compares the windows around a screenshot, and finds those that are only looked through
 * PURPOSE  A picture is used only if nothing moved over the target meanwhile. The pointer's own window and Notification
 *          Center's empty one hide nothing.
 * SCOPE    windowsAgree, pointerWindows and the notice functions, for the screen-control capture; pure
 * NOTES    While the screen is recorded, the window server keeps the pointer in a small window that follows it.
 */
import { isFiniteRect, isNear, isSameRect } from "#main/agents/gates/rects.ts";
import { noticeOwner } from "#main/agents/gates/system-surface/system-apps.ts";
import { LOOKED_THROUGH_LAYER, seenWindow } from "#main/agents/gates/system-surface/windows.ts";
import type { LookedThrough } from "#main/screen/capture/cu-mask.ts";
import { type Box, boxesIntersect } from "#page/lib/common/geometry.ts";
import type { ListedWindow } from "../input-helper/index.ts";

/** The capture's error when almost nothing of the target can be seen. The model is never shown such a picture. */
export const TARGET_UNSEEN = "target-unseen";

// ---- the windows around a picture -----------------------------------------------------------------------------------

export interface ShotArea {
  targetPid: number;
  menuBarHeight?: number | undefined;
  display?: Box | undefined;
}

/** Takes the lists read just before and just after the picture. Windows away from the target may change. */
export function windowsAgree(
  before: readonly ListedWindow[],
  after: readonly ListedWindow[],
  { targetPid, menuBarHeight = 0, display }: ShotArea,
): boolean {
  const lists = [before.filter(seenWindow), after.filter(seenWindow)] as const;
  const area = lists.flat().flatMap(({ pid, bounds }) => (pid === targetPid ? bounds : []));
  if (display && menuBarHeight > 0) area.push({ ...display, h: menuBarHeight });
  const [first, second] = lists.map((windows) =>
    windows
      .filter(({ bounds }) => area.some((part) => boxesIntersect(bounds, part)))
      .map(({ id, pid, layer, bounds: { x, y, w, h } }) => [id, pid, layer, x, y, w, h].join(":"))
      .join("|"),
  );
  return first === second;
}

// ---- the pointer's own window ---------------------------------------------------------------------------------------

const POINTER_OWNER = "Window Server";
const POINTER_LAYER = 2_147_483_630;
const POINTER_MAX_SIDE = 256;

/** Returns the numbers of the windows that hold nothing but the pointer. */
export function pointerWindows(windows: readonly ListedWindow[]): number[] {
  const found = windows.filter(({ id, owner, layer, bounds }) => {
    const isPointers = owner === POINTER_OWNER && layer === POINTER_LAYER && Number.isInteger(id);
    const isSmall = bounds.w <= POINTER_MAX_SIDE && bounds.h <= POINTER_MAX_SIDE;
    return isPointers && isFiniteRect(bounds) && isSmall;
  });
  return [...new Set(found.map(({ id }) => id))];
}

// ---- Notification Center's window -----------------------------------------------------------------------------------

/** While a banner is up, its window covers the whole display and is empty but for one column. */
const NOTICE_SLACK = 4;
const NOTICE_COLUMN_WIDTH = 372;
const NOTICE_COLUMN_SLACK = 16;
/** The column's largest share of a narrow display. */
const NOTICE_COLUMN_SHARE = 0.5;

const RIGHT_TO_LEFT_SCRIPTS: ReadonlySet<string | undefined> = new Set([
  "Adlm",
  "Arab",
  "Hebr",
  "Nkoo",
  "Rohg",
  "Syrc",
  "Thaa",
]);

/** Returns the side of the screen at which banners appear, or null if that is unknown. */
export function noticeSide(languages: readonly string[]): "right" | null {
  try {
    const { script } = new Intl.Locale(languages[0] ?? "").maximize();
    return RIGHT_TO_LEFT_SCRIPTS.has(script) ? null : "right";
  } catch {
    return null;
  }
}

export function noticeWindow(
  windows: readonly ListedWindow[],
  display: Box,
): ListedWindow | undefined {
  return windows.find(
    ({ owner, layer, bounds }) =>
      noticeOwner(owner) &&
      layer > 0 &&
      layer < LOOKED_THROUGH_LAYER &&
      (isSameRect(bounds, display) || isDisplayBelowBar(bounds, display)),
  );
}

/** Some versions of macOS leave out the menu bar. */
function isDisplayBelowBar(bounds: Box, display: Box): boolean {
  const isAsWide = isNear(bounds.x, display.x) && isNear(bounds.w, display.w);
  const isAsLow = isNear(bounds.y + bounds.h, display.y + display.h, NOTICE_SLACK);
  return isAsWide && isAsLow && bounds.h > display.h * 0.9;
}

/** The area in which banners appear. No run clicks there. */
function noticeColumn(display: Box): Box {
  const width = NOTICE_COLUMN_WIDTH + NOTICE_COLUMN_SLACK;
  const w = Math.min(width, display.w * NOTICE_COLUMN_SHARE);
  return { ...display, x: display.x + display.w - w, w };
}

/** For the capture's mask: only the column of that window is painted over. */
export function noticeThrough(
  windows: readonly ListedWindow[],
  display: Box,
  side: ReturnType<typeof noticeSide>,
): LookedThrough[] {
  const window = side === null ? undefined : noticeWindow(windows, display);
  return window ? [{ id: window.id, cover: [noticeColumn(display)] }] : [];
}
