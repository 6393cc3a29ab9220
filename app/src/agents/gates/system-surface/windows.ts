/**
 * NAME     windows: finds the window that would receive a click or a key
 * PURPOSE  Return would save if a save panel were up, so anything covering the app's window is found first.
 * SCOPE    Exports pointSurface for clicks, coveredFront for keys and typing, and sheetOnTop for the screen lane.
 * NOTES    The window list has frames, levels and owners, but no window kinds. An app's window centred on another
 *          counts as a sheet. For clicks, so does any smaller window over the front one, since it could list stored
 *          logins. Only accessibility data can clear them.
 */
import {
  boxArea,
  boxesOverlap,
  containsPoint,
  overlapArea,
  type Box,
  type Point,
} from "#page/lib/common/geometry.ts";
import type { AxSheetRead } from "./ax-sheets.ts";
import { isFiniteRect, isNear, isSameRect } from "../rects.ts";
import { promptOwner, systemOwner } from "./system-apps.ts";
import { suggestionList } from "./typing-only.ts";

/** A window on the screen, as the input helper lists them front to back. */
export interface ListedWindow {
  readonly id: number;
  /** 0 when unread */
  readonly pid: number;
  /** 0 for ordinary windows; -1 when unread. */
  readonly layer: number;
  readonly bounds: Box;
  readonly owner: string;
}

export type SurfaceVerdict =
  | { readonly refuse: false }
  | {
      readonly refuse: true;
      readonly why: "system-surface" | "cross-app";
      readonly owner: string;
      /** for the log, when asked to explain */
      readonly window?: {
        readonly owner: string;
        readonly layer: number | null;
        readonly w: number | null;
        readonly h: number | null;
      };
      /** The frame of a sheet found in the window list. */
      readonly sheet?: Box;
    };

type Windows = readonly ListedWindow[] | null | undefined;

interface Around {
  windows: Windows;
  targetPid: number;
  /** Ottervale's own processes, whose windows are ignored. */
  ownPids?: readonly number[] | undefined;
  ax?: AxSheetRead | null | undefined;
  explain?: boolean | undefined;
}

const MENU_BAR_LAYER = 24;
const MENU_BAR_OWNER = "Window Server";
const SAME_WINDOW_SHARE = 0.9;
/** The level of the pointer's window and other click-through windows. */
export const LOOKED_THROUGH_LAYER = 1000;

const ALLOW: SurfaceVerdict = { refuse: false };

export function seenWindow(window: ListedWindow | null | undefined): boolean {
  if (!window || !isFiniteRect(window.bounds)) return false;
  return window.layer < LOOKED_THROUGH_LAYER || systemOwner(window.owner);
}

const isPid = (pid: unknown): pid is number => Number.isInteger(pid) && Number(pid) > 0;

function seenOf(windows: Windows, ownPids: readonly number[] = []): ListedWindow[] {
  return (windows ?? []).filter(
    (window) => seenWindow(window) && isPid(window.pid) && !ownPids.includes(window.pid),
  );
}

/** Detects the Finder desktop: accessibility reports a display-sized window that the window list lacks. */
export function desktopFront(
  front: Box | null | undefined,
  windows: Windows,
  targetPid: number,
  ownPids: readonly number[] = [],
): boolean {
  if (!isFiniteRect(front) || front.w <= 0 || front.h <= 0) return false;
  const listed = (windows ?? []).filter((window) => isFiniteRect(window?.bounds));
  const isFront = ({ bounds }: ListedWindow): boolean =>
    isSameRect(bounds, front) || overlapArea(bounds, front) >= SAME_WINDOW_SHARE * boxArea(front);
  if (listed.some((window) => window.pid === targetPid && isFront(window))) return false;
  return listed.some(({ pid, layer, bounds, owner }) => {
    // Ottervale's overlay covers each display, and the menu bar spans it.
    if (ownPids.includes(pid) && layer > 0 && isSameRect(bounds, front)) return true;
    const isMenuBar = layer === MENU_BAR_LAYER && owner === MENU_BAR_OWNER;
    const spans =
      isNear(bounds.x, front.x) && isNear(bounds.y, front.y) && isNear(bounds.w, front.w);
    return isMenuBar && spans && bounds.h < front.h;
  });
}

/** Some apps edit a name in a one-line window. No sheet is that short. */
const FIELD_WINDOW_MAX_H = 30;

const fieldWindowOf = ({ pid, bounds }: ListedWindow, targetPid: number): boolean =>
  pid === targetPid && bounds.h <= FIELD_WINDOW_MAX_H;

/** Two windows of one size and place, such as two that fill the display. */
const isStacked = (a: Box, b: Box): boolean =>
  overlapArea(a, b) >= SAME_WINDOW_SHARE * Math.max(boxArea(a), boxArea(b));

/** Sheets and panels are centred on their window, whichever of the two is wider. */
function attachedTo(window: Box, front: Box): boolean {
  const isCentred = isNear(window.x + window.w / 2, front.x + front.w / 2);
  return isCentred && boxesOverlap(window, front) && !isStacked(window, front);
}

/** Smaller than the window it lies on, and mostly over it. */
function liesOn(window: Box, front: Box): boolean {
  const isSmaller = boxArea(window) < boxArea(front) / 2;
  return isSmaller && overlapArea(window, front) >= boxArea(window) / 2;
}

/** A window counts as a sheet unless accessibility says otherwise. */
const axSheet = ({ bounds }: ListedWindow, ax: AxSheetRead | null | undefined): boolean =>
  ax?.ok !== true || !ax.notSheet.some((rect) => isSameRect(rect, bounds));

/** The sheet or panel on the target's front window, whichever process draws it. */
export function sheetOnTop(
  windows: Windows,
  targetPid: number,
  ownPids?: readonly number[],
  ax?: AxSheetRead | null,
): ListedWindow | null {
  const isTargets = ({ pid, layer }: ListedWindow): boolean => pid === targetPid && layer === 0;
  const listed = seenOf(windows, ownPids).filter(
    (window) => isTargets(window) || promptOwner(window.owner),
  );
  for (const [at, window] of listed.entries()) {
    const own = isTargets(window);
    if (own && (fieldWindowOf(window, targetPid) || !axSheet(window, ax))) continue;
    const under = listed.slice(at + 1).find(isTargets);
    // A system prompt takes the keyboard wherever it is, even over the bare desktop.
    const isOver = under ? (own ? attachedTo : boxesOverlap)(window.bounds, under.bounds) : !own;
    if (isOver) return window;
    if (own) return null;
  }
  return null;
}

function refusal(
  why: "system-surface" | "cross-app",
  { owner, layer, bounds }: ListedWindow,
  explain: boolean | undefined,
): Extract<SurfaceVerdict, { refuse: true }> {
  const number = (value: number): number | null => (Number.isFinite(value) ? value : null);
  const facts = { owner, layer: number(layer), w: number(bounds.w), h: number(bounds.h) };
  return { refuse: true, why, owner, ...(explain && { window: facts }) };
}

/** Returns null for the target's own window, which is judged by its position. */
function foreign(window: ListedWindow, { targetPid, explain }: Around): SurfaceVerdict | null {
  if (systemOwner(window.owner)) return refusal("system-surface", window, explain);
  return window.pid === targetPid ? null : refusal("cross-app", window, explain);
}

function verdictOn(
  window: ListedWindow | undefined,
  around: Around,
  front: Box | null,
  isAttached: (window: Box, front: Box) => boolean,
): SurfaceVerdict {
  if (!window) return ALLOW;
  const elsewhere = foreign(window, around);
  if (elsewhere) return elsewhere;
  const isSheet =
    front !== null &&
    !fieldWindowOf(window, around.targetPid) &&
    !isSameRect(window.bounds, front) &&
    isAttached(window.bounds, front) &&
    axSheet(window, around.ax);
  return isSheet ? refusal("system-surface", window, around.explain) : ALLOW;
}

export function pointSurface(
  point: Point,
  around: Around & { frontBounds?: Box | null | undefined },
): SurfaceVerdict {
  const { windows, targetPid, ownPids, ax, explain, frontBounds } = around;
  if (!isPid(targetPid)) return ALLOW;
  const top = seenOf(windows, ownPids).find(({ bounds }) => containsPoint(bounds, point));
  if (!top || (top.layer !== 0 && !systemOwner(top.owner))) return ALLOW;
  if (sheetOnTop(windows, targetPid, ownPids, ax) === top)
    return { ...refusal("system-surface", top, explain), sheet: top.bounds };
  const isDesktop = desktopFront(frontBounds, windows, targetPid, ownPids);
  const front = isDesktop || !isFiniteRect(frontBounds) ? null : frontBounds;
  return verdictOn(top, around, front, liesOn);
}

export function coveredFront(
  bounds: Box | null | undefined,
  around: Around & {
    /** True when the step only types, so that the app's own suggestion list does not count as covering. */
    typing?: boolean | undefined;
  },
): SurfaceVerdict {
  const { windows, targetPid, ownPids, ax, explain, typing } = around;
  if (!isPid(targetPid)) return ALLOW;
  const isTypedOver = (window: ListedWindow): boolean =>
    typing === true &&
    window.pid === targetPid &&
    !systemOwner(window.owner) &&
    suggestionList(window, ax);
  const sheet = sheetOnTop(windows, targetPid, ownPids, ax);
  if (sheet && !isTypedOver(sheet))
    return { ...refusal("system-surface", sheet, explain), sheet: sheet.bounds };
  if (!isFiniteRect(bounds)) return ALLOW;

  const over = seenOf(windows, ownPids).filter(
    (window) =>
      (window.layer === 0 || systemOwner(window.owner)) &&
      boxesOverlap(window.bounds, bounds) &&
      !isTypedOver(window),
  );
  if (!desktopFront(bounds, windows, targetPid, ownPids))
    return verdictOn(over[0], around, bounds, attachedTo);
  const prompt = over.find(({ owner }) => promptOwner(owner));
  return prompt ? refusal("system-surface", prompt, explain) : ALLOW;
}
