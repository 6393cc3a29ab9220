/**
 * NAME     teaching-board: decides whether a lesson gets the board, where it goes and its theme
 * PURPOSE  A lesson covers the screen only when the screen has no room for it.
 * SCOPE    boardDecision, boardRect, boardTheme, their two measures, and the plan's room line
 */
import {
  type Box,
  growBox,
  intersectBoxes,
  okBox,
  scaleOf,
  type Size,
} from "#page/lib/common/geometry.ts";

/** The share of the display's height that holds title bars and toolbars. */
const TOP_BAND = 0.09;
/** The screen stays visible around the board, so that there is somewhere to click outside it. */
const MARGIN = 0.055;
const MIN_BOARD_PT: Size = { w: 480, h: 320 };
/** On a larger board the figure and the working would be too far apart to read together. */
const MAX_BOARD_PT: Size = { w: 1600, h: 1000 };
/** Holds a figure with its working beside it. */
const LESSON_ROOM_PT: Size = { w: 560, h: 400 };
/** Holds a figure alone, which is enough for a user who asked for ink on the screen. */
const FIGURE_ROOM_PT: Size = { w: 320, h: 280 };
const MID_LUMA = 128;

/** Matches "ROOM: board" and "[ROOM:screen]", also when a model numbers or emphasises the line. */
const ROOM_LINE = /^[^\p{L}]*room[\s*_]*[:=][\s*_"']*(\p{L}+)[^\p{L}]*$/iu;

export interface BoardFacts {
  intent: string | null;
  appHowTo: boolean;
  inkAsk: boolean;
  /** The turn resumes a walkthrough of the app. */
  appSubject: boolean;
  /** Clear areas in points. Null when they were not measured. */
  rooms: readonly Size[] | null;
  workArea: Box;
  fullScreen: boolean;
  planRoom: string | null;
}

export type BoardDecision =
  | { board: true; why: "full-screen" | "unmeasured" | "no-room" }
  | {
      board: false;
      why: "not-teach" | "no-geometry" | "app" | "plan-screen" | "room" | "ink-ask";
    };

export function boardDecision(facts: BoardFacts): BoardDecision {
  const { rooms } = facts;
  const holds = (need: Size) => rooms?.some(({ w, h }) => w >= need.w && h >= need.h) === true;
  if (facts.intent !== "teach") return { board: false, why: "not-teach" };
  if (facts.appHowTo || facts.appSubject) return { board: false, why: "app" };
  if (facts.planRoom !== "board") return { board: false, why: "plan-screen" };
  if (!boardRect(facts.workArea)) return { board: false, why: "no-geometry" };
  if (facts.inkAsk && holds(FIGURE_ROOM_PT)) return { board: false, why: "ink-ask" };
  // In a full-screen window every clear area is part of a slide or a video.
  if (facts.fullScreen) return { board: true, why: "full-screen" };
  if (!rooms) return { board: true, why: "unmeasured" };
  return holds(LESSON_ROOM_PT) ? { board: false, why: "room" } : { board: true, why: "no-room" };
}

/** Centred in the work area, in points. Null when the work area is too small for a lesson. */
export function boardRect(workArea: Box | null): Box | null {
  if (!okBox(workArea)) return null;
  const inset = (side: number, max: number) =>
    Math.round(Math.max(side * MARGIN, (side - max) / 2));
  const across = inset(workArea.w, MAX_BOARD_PT.w);
  const rect = growBox(workArea, -across, -inset(workArea.h, MAX_BOARD_PT.h));
  return rect.w >= MIN_BOARD_PT.w && rect.h >= MIN_BOARD_PT.h ? rect : null;
}

/** The board contrasts with the screen. An unmeasured screen is taken to be light, as most are. */
export function boardTheme(luma: number | null, lightBg: boolean | null): "paper" | "ink" {
  const isLight = luma === null ? lightBg !== false : luma >= MID_LUMA;
  return isLight ? "ink" : "paper";
}

interface LumaGrid {
  cols: number;
  rows: number;
  cellPx: number;
  luma: ArrayLike<number>;
}

/** `rect` is in the grid's pixels. Returns null when no measured cell lies under it. */
export function meanLumaUnder(grid: LumaGrid | null, rect: Box): number | null {
  if (!grid || !(grid.cellPx > 0) || !okBox(rect)) return null;
  const cell = (px: number) => Math.floor(px / grid.cellPx);
  const lastColumn = Math.min(grid.cols - 1, cell(rect.x + rect.w - 1));
  const lastRow = Math.min(grid.rows - 1, cell(rect.y + rect.h - 1));
  let [sum, count] = [0, 0];
  for (let row = Math.max(0, cell(rect.y)); row <= lastRow; row++) {
    for (let column = Math.max(0, cell(rect.x)); column <= lastColumn; column++) {
      const luma = grid.luma[row * grid.cols + column] ?? NaN;
      if (!Number.isFinite(luma)) continue;
      sum += luma;
      count += 1;
    }
  }
  return count > 0 ? sum / count : null;
}

/** Converts regions in native pixels to display-local points, within the work area and below the top band. */
export function roomsInPoints(
  regions: readonly Box[],
  frame: { displayScale: number; display: Box; workArea?: Box },
): Box[] {
  const { display, workArea = display } = frame;
  const k = scaleOf(frame.displayScale);
  const top = Math.max(workArea.y - display.y, display.h * TOP_BAND);
  const bottom = workArea.y - display.y + workArea.h;
  const usable = { x: workArea.x - display.x, y: top, w: workArea.w, h: bottom - top };
  return regions.flatMap(({ x, y, w, h }) => {
    const room = intersectBoxes({ x: x / k, y: y / k, w: w / k, h: h / k }, usable);
    return okBox(room) ? [room] : [];
  });
}

/** The word of the plan's room line, in lower case. */
export function roomOfPlan(plan: string): string | null {
  const [word] = plan.split("\n").flatMap((line) => ROOM_LINE.exec(line)?.[1] ?? []);
  return word?.toLowerCase() ?? null;
}

export function stripRoom(plan: string): string {
  return plan
    .split("\n")
    .filter((line) => !ROOM_LINE.test(line))
    .join("\n");
}
