/**
 * NAME     model: the storyboard on screen, and the newest one that was heard of
 * PURPOSE  Only the storyboard that the user sees can be approved.
 */
import { type Crop, cropTile, THUMB_W } from "../crop.ts";
import { SET_HASH } from "../edit-rules.ts";
import { type Board, readThumbs, type Thumbs } from "./read-board.ts";

export interface StoryboardModel {
  readonly board: Board;
  /** The hash of the storyboard on screen. */
  readonly shown: string;
  newest: string;
  readonly thumbs: Thumbs;
  /** Nothing is painted. */
  hold: boolean;
  /** A change or an answer is on its way. */
  busy: boolean;
}

export function modelOf(board: Board | null, thumbs: unknown): StoryboardModel | null {
  if (!board) return null;
  const { hash } = board;
  return { board, shown: hash, newest: hash, thumbs: readThumbs(thumbs), hold: false, busy: false };
}

export function markNewer(m: StoryboardModel, hash: unknown): StoryboardModel {
  if (typeof hash === "string" && SET_HASH.test(hash)) m.newest = hash;
  return m;
}

export function canMake(m: StoryboardModel | null): boolean {
  if (!m || m.busy || m.hold || m.shown !== m.newest) return false;
  return m.board.state === "awaiting-storyboard";
}

export function cropOf({ thumbs }: StoryboardModel, shot: string, width = THUMB_W): Crop | null {
  const tile = thumbs.tiles.get(shot);
  const sheet = tile && thumbs.sheets.get(tile.sheet);
  if (!tile || !sheet) return null;
  const [left = 0, top = 0, w = 0, h = 0] = tile.box;
  const size = { width: sheet.width ?? w, height: sheet.height ?? h };
  return cropTile(sheet.src, size, { left, top, width: w, height: h }, width);
}
