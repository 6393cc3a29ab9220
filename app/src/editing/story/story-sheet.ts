/**
 * NAME     story-sheet: draws the contact sheets on which the video engine looks at a story's clips
 * PURPOSE  The engine gets the picture and its own ids. Where each tile lies stays here, for the storyboard.
 * SCOPE    buildStorySheet draws one sheet. checkSheetNeed and packStorySheet are pure.
 */
import { STORY_ID, type StorySheetFact } from "#main/shared/story-wire.ts";
import { isNumber, isRecord } from "#main/shared/values.ts";
import {
  buildMultiSheet,
  type FrameDeps,
  frameDurationOf,
  type Refused,
  type Sheet,
  SHEET_MAX_TILES,
  type SheetOptions,
  type StoryTile,
} from "../frames/index.ts";
import { rationalText } from "../fcp/media-time.ts";

export interface SheetNeed {
  event: string;
  sheet: string;
  tiles: { id: string; shot: string; at_s: number }[];
}

/** Where the tiles lie on a sheet, in pixels. */
export interface StorySheetLayout {
  columns: number;
  rows: number;
  tile: [width: number, height: number];
  /** Between the tiles and around them. */
  gutter: number;
  /** The drawn tiles. */
  order: string[];
}

export interface StorySheet {
  ok: true;
  fact: StorySheetFact;
  layout: StorySheetLayout;
}

/** A shot's clip, with its rate in any form that the frames reader takes. */
export interface ShotClip {
  file: string;
  frameDuration?: unknown;
  rate?: unknown;
  fps?: unknown;
}
export type FindShot = (shot: string) => ShotClip | null;

const TILE_ID = /^T(?:[1-9]|1\d|2[0-4])$/;

export async function buildStorySheet(
  need: unknown,
  clipOf: FindShot,
  deps: FrameDeps,
  options: SheetOptions = {},
): Promise<StorySheet | Refused> {
  if (!isSheetNeed(need)) return { ok: false, why: checkSheetNeed(need)[0] ?? "" };
  const drawable = need.tiles.flatMap(({ id, shot, at_s }): StoryTile[] => {
    const clip = clipOf(shot);
    const fd = frameDurationOf(clip);
    return clip?.file && fd
      ? [{ id, file: clip.file, t: at_s, frameDuration: rationalText(fd) }]
      : [];
  });
  if (drawable.length === 0) return { ok: false, why: "no tile of this sheet could be found" };

  const sheet = await buildMultiSheet(drawable, deps, options);
  if (!sheet.ok) return { ok: false, why: sheet.why };
  const drawn = new Set(sheet.tiles.filter(({ error }) => !error).map(({ id }) => id));
  const missing = need.tiles.map(({ id }) => id).filter((id) => !drawn.has(id));
  return {
    ok: true,
    fact: packStorySheet(need, sheet, missing),
    layout: { ...sheet.layout, order: drawable.map(({ id }) => id) },
  };
}

/** The problems with what the engine asks, or none. */
export function checkSheetNeed(need: unknown): string[] {
  if (!isRecord(need)) return ["the need is not an object"];
  const { event, sheet, tiles } = need;
  const problems: string[] = [];
  if (!isEngineId(event) || !isEngineId(sheet)) problems.push("the need has no event or sheet id");
  if (!Array.isArray(tiles) || tiles.length < 1 || tiles.length > SHEET_MAX_TILES)
    return [...problems, `a sheet holds 1 to ${SHEET_MAX_TILES} tiles`];
  const ids = new Set<unknown>();
  for (const tile of tiles as unknown[]) {
    const { id, shot, at_s } = isRecord(tile) ? tile : {};
    if (typeof id !== "string" || !TILE_ID.test(id) || ids.has(id))
      return [...problems, "tile ids are T1 to T24, each once"];
    if (!isEngineId(shot) || !isNumber(at_s) || at_s < 0)
      return [...problems, "each tile needs a shot id and a time"];
    ids.add(id);
  }
  return problems;
}

function isSheetNeed(need: unknown): need is SheetNeed {
  return checkSheetNeed(need).length === 0;
}

export function isEngineId(id: unknown): id is string {
  return typeof id === "string" && STORY_ID.test(id);
}

/** Without a path, a name or a time. */
export function packStorySheet(
  { event, sheet: id, tiles }: SheetNeed,
  { jpeg, width, height }: Pick<Sheet, "jpeg" | "width" | "height">,
  missing: readonly string[],
): StorySheetFact {
  if (jpeg.length === 0) throw new TypeError("a sheet is needed");
  const numberOf = (tile: string) => Number(tile.slice(1));
  return {
    v: 1,
    kind: "story-sheet",
    event,
    sheet: id,
    mime: "image/jpeg",
    b64: jpeg.toString("base64"),
    bytes: jpeg.length,
    width,
    height,
    tiles: tiles.map((tile) => ({ id: tile.id, shot: tile.shot })),
    missing: missing.toSorted((a, b) => numberOf(a) - numberOf(b)),
  };
}
