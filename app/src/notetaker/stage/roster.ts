/**
 * NAME     roster: reads the model's list of a call's tiles, and places each on the screen's grid
 * PURPOSE  The model sees only the call window, while lit tiles are found in pictures of the whole screen.
 * SCOPE    parseRoster and its helpers, and the grid that both sides share. Never throws.
 * NOTES    A tile's rectangle is `x`, `y`, `w`, `h`, as fractions of the window's picture.
 */
import {
  isNumber,
  isRecord,
  parseRecord,
  recordsIn,
  type UnknownRecord,
} from "#main/shared/values.ts";
import type { Rect } from "#page/lib/common/geometry.ts";
import { personName } from "../person-name.ts";

export const GRID_COLS = 3;
export const GRID_ROWS = 3;
/** One phrase for each cell, row by row. */
export const POSITIONS: readonly string[] = [
  "top left",
  "top",
  "top right",
  "left",
  "centre",
  "right",
  "bottom left",
  "bottom",
  "bottom right",
];

const SELF_MARK = /\(you\)/i;

/** The bounds of the call window and of the screen that is captured, in the same coordinates. */
export interface Placement {
  window: Rect;
  screen: Rect;
}

export interface RosterTile {
  /** Null when the label does not read as a person's name. */
  name: string | null;
  /** Null when the window's place is unknown or the tile is not on the captured screen. */
  cell: number | null;
  isSelf: boolean;
  speaking: boolean;
}

export interface Roster {
  tiles: RosterTile[];
  /** "share" when a shared screen covers the tiles. */
  view: string;
}

/** `raw` may wrap its JSON in prose or a code fence. */
export function parseRoster(raw: unknown, placement: Placement | null): Roster {
  const reply =
    typeof raw === "string"
      ? parseRecord(raw.slice(raw.indexOf("{"), raw.lastIndexOf("}") + 1))
      : raw;
  const { view, tiles } = isRecord(reply) ? reply : {};
  return {
    view: typeof view === "string" ? view : "unknown",
    tiles: recordsIn(tiles).flatMap((tile) => {
      const label = typeof tile["name"] === "string" ? tile["name"].trim() : "";
      if (label === "" || !centreOf(tile)) return [];
      const cell = cellForRect(tile, placement);
      return {
        name: personName(label, { anyCase: true }),
        cell,
        isSelf: isSelfLabel(label),
        speaking: Boolean(tile["speaking"]),
      };
    }),
  };
}

/** Returns the cell that holds the tile's centre. */
export function cellForRect(tile: UnknownRecord, placement: Placement | null): number | null {
  const centre = centreOf(tile);
  if (!centre || !placement) return null;
  const { window, screen } = placement;
  const x = (window.x + centre.x * window.width - screen.x) / screen.width;
  const y = (window.y + centre.y * window.height - screen.y) / screen.height;
  return isFraction(x) && isFraction(y)
    ? Math.floor(y * GRID_ROWS) * GRID_COLS + Math.floor(x * GRID_COLS)
    : null;
}

export function isSelfLabel(label: string): boolean {
  return SELF_MARK.test(label);
}

function centreOf({ x, y, w, h }: UnknownRecord): { x: number; y: number } | null {
  if (!isNumber(x) || !isNumber(y) || !isNumber(w) || !isNumber(h)) return null;
  const centre = { x: x + w / 2, y: y + h / 2 };
  return isFraction(centre.x) && isFraction(centre.y) ? centre : null;
}

function isFraction(value: number): boolean {
  return value >= 0 && value < 1;
}
