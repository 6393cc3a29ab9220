/**
 * NAME     board-scene: the layout of the teaching board, and the beats that go onto it
 * PURPOSE  The model draws in the board's own pixels, and the overlay paints in the screen's.
 * SCOPE    Pure: the board's prompt block, its copy slot and close control, its page map and its figure
 * NOTES    Board pixels have the screenshot's scale, with their origin at the board's top-left corner.
 */
import type { BoardTheme, PageMap, SceneBeat } from "#bridge/types/overlay.ts";
import { type Box, boxOf, type Pair, type Point, type Size } from "#page/lib/common/geometry.ts";
import { moveBeat } from "#page/lib/moxel/script/beats/index.ts";

export const BOARD_LUMA = { paper: 233, ink: 38 } as const;
export const CLOSE_PT = 28;
export const CLOSE_IN_PT = 16;
const UNKNOWN_LUMA = 128;

/** The figure that a lesson redraws. `labels` maps a corner's index to its letter. */
export interface Figure {
  corners: Pair[];
  labels: Record<number, string>;
}

export interface BoardBeats {
  beats: SceneBeat[];
  /** The boxes of the question, in the screenshot's pixels. */
  copies: Box[];
  paintedCount?: number;
  /** How many beats named something on the screen. */
  dropped: number;
}

/** Where the question is copied, in board pixels. */
export function copySlot(size: Size): Box {
  const w = Math.round(Math.min(size.w * 0.21, size.h * 0.34));
  return { x: Math.round(size.w * 0.6), y: Math.round(size.h * 0.055), w, h: Math.round(w * 0.75) };
}

/** `k`: units of `rect` per point. */
export function closeRect(rect: Box, k: number): Box {
  const [side, inset] = [CLOSE_PT * k, CLOSE_IN_PT * k];
  return { x: rect.x + rect.w - inset - side, y: rect.y + inset, w: side, h: side };
}

/** The draw call reads this in place of the screen's free-space block. */
export function formatBoardBlock(size: Size | null): string {
  if (!size || !(size.w > 0 && size.h > 0)) return "";
  const [w, h] = [Math.round(size.w), Math.round(size.h)];
  const slot = copySlot({ w, h });
  const slotSpan = `${slot.x},${slot.y} to ${slot.x + slot.w},${slot.y + slot.h}`;
  const under = slot.y + slot.h + Math.round(h * 0.06);
  const centre = `${Math.round(w * 0.28)},${Math.round(h * 0.5)}`;
  const sentences = [
    `[BOARD] This lesson is on your own board, a clean sheet over the screen, ${w}×${h} px.`,
    "Answer every coordinate in the BOARD's pixel space (origin at its top-left), not the screenshot's: the screenshot is only where you read the question.",
    `The whole board is clear except its top-right corner, from ${slotSpan}, where the question is copied.`,
    "Inside the ```moxel fence, the first line is one [COPY:x0,y0;x1,y1] beat: the box, in the SCREENSHOT's pixels, around the question or figure the user means (leave it out when the question is not on the screen).",
    `Then draw at once: redraw the figure on the left half of the board and write the working on the right, below the copy, its first line at y ${under} or lower, one step per line.`,
    `The copy's box is kept clear: no working, label or mark ever goes inside ${slotSpan}.`,
    `Keep every mark inside the board, 0 to ${w} across and 0 to ${h} down, a construction's squares and labels included: draw the figure itself at most ${Math.round(h / 3)} px tall and ${Math.round(w / 5)} px wide, centred near ${centre}, so a square standing on each side still lands on the board.`,
    "Never [TARGET] or [STEP]: nothing on the screen is reachable from the board; a [POINT] points at the board.",
  ];
  return `\n\n${sentences.join(" ")}\n`;
}

/** Moves beats from board pixels into the screenshot's. `origin` is the board's corner there. */
export function boardBeats(
  beats: readonly SceneBeat[],
  origin: Point,
  paintedCount?: number,
): BoardBeats {
  const isOnScreen = (beat: SceneBeat) =>
    beat.kind === "target" || ("grounded" in beat && beat.grounded === true);
  const stays = (beat: SceneBeat) => beat.kind !== "copy" && !isOnScreen(beat);
  // A scene's title is not counted among its painted beats.
  const painted = beats.filter(({ kind }) => kind !== "step").slice(0, paintedCount);
  const boxes = beats.flatMap((beat) => (beat.kind === "copy" && boxOf(beat.coords)) || []);
  return {
    beats: beats.filter(stays).map((beat) => moveBeat(beat, origin)),
    copies: boxes.filter(({ w, h }) => w > 0 && h > 0),
    dropped: beats.filter(isOnScreen).length,
    ...(paintedCount !== undefined && {
      paintedCount: paintedCount - painted.filter((beat) => !stays(beat)).length,
    }),
  };
}

/** The page map while the board is up: clear on the board, busy off it and in `holes`. Native pixels. */
export function boardPage(
  base: PageMap | null,
  rect: Box,
  holes: readonly Box[],
  theme: BoardTheme,
): PageMap | null {
  if (!base || !(base.cols > 0 && base.rows > 0 && base.cellPx > 0)) return null;
  const { cols, rows, cellPx } = base;
  const length = cols * rows;
  const cells = Array.from({ length }, () => 1);
  const luma =
    base.luma.length === length
      ? Array.from(base.luma)
      : Array.from({ length }, () => UNKNOWN_LUMA);
  const floor = (px: number) => Math.floor(px / cellPx);
  const ceil = (px: number) => Math.ceil(px / cellPx);

  function fill(values: number[], value: number, [left, top]: Pair, [right, bottom]: Pair): void {
    const [from, to] = [Math.max(0, left), Math.min(cols, right)];
    for (let row = Math.max(0, top); row < Math.min(rows, bottom) && from < to; row++) {
      values.fill(value, row * cols + from, row * cols + to);
    }
  }

  const start: Pair = [ceil(rect.x), ceil(rect.y)];
  const end: Pair = [floor(rect.x + rect.w), floor(rect.y + rect.h)];
  fill(cells, 0, start, end);
  fill(luma, BOARD_LUMA[theme], start, end);
  for (const { x, y, w, h } of holes) {
    if (w > 0 && h > 0) fill(cells, 1, [floor(x), floor(y)], [floor(x + w) + 1, floor(y + h) + 1]);
  }
  const nothingOnIt = { edges: [], vedges: [], cedges: [], words: [] };
  return { cols, rows, cellPx, cells, luma, ...nothingOnIt, board: theme };
}

/** The first polygon is the figure, and a capital letter near one of its corners labels that corner. */
export function figureStep(
  before: Figure | null,
  beats: readonly SceneBeat[],
): { fig: Figure | null; changed: boolean } {
  let fig = before && { corners: before.corners, labels: { ...before.labels } };
  let changed = false;
  for (const beat of beats) {
    if (!fig && beat.kind === "shape" && beat.shape === "polygon" && beat.coords.length >= 3) {
      fig = { corners: beat.coords.map(([x, y]) => [x, y]), labels: {} };
      changed = true;
    } else if (fig && beat.kind === "text" && /^[A-Z]$/.test(beat.text.trim())) {
      const corner = cornerNear(fig.corners, beat);
      if (corner === null || fig.labels[corner] === beat.text.trim()) continue;
      fig.labels[corner] = beat.text.trim();
      changed = true;
    }
  }
  return { fig, changed };
}

function cornerNear(corners: readonly Pair[], at: Point): number | null {
  const { w = 0, h = 0 } = boxOf(corners) ?? {};
  const distances = corners.map(([x, y]) => Math.hypot(x - at.x, y - at.y));
  const nearest = Math.min(...distances);
  return nearest <= Math.hypot(w, h) / 4 ? distances.indexOf(nearest) : null;
}
