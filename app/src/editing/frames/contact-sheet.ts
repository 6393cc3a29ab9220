/**
 * NAME     contact-sheet: draws frames of recordings on one JPEG
 * PURPOSE  The video engine's vision model sees a recording only in this form.
 * SCOPE    buildContactSheet for one recording, buildMultiSheet for a story's clips, and packSheet
 * NOTES    A sheet over its budget of bytes is drawn again with smaller tiles.
 */
import { readFile } from "node:fs/promises";
import { isAbsolute } from "node:path";
import { isNumber, isRecord } from "#main/shared/values.ts";
import type { Rational } from "../fcp/media-time.ts";
import {
  decodeRun,
  entryError,
  type FrameDeps,
  NO_RATE,
  type Refused,
  requireAbsolute,
  type StopSignal,
} from "./decode-run.ts";
import { jpegInfo } from "./jpeg-info.ts";
import { SHEET_SCRIPT } from "./scripts/sheet.ts";
import {
  type Box,
  defaultLong,
  SHEET_MAX_TILES,
  type SheetLayout,
  sheetLayout,
} from "./sheet-layout.ts";
import {
  clockLabel,
  type FrameRateOptions,
  frameAt,
  frameDurationOf,
  frameOfSeconds,
  midTime,
} from "./timing.ts";

/** A bare number is a frame. `t` is in seconds. */
export type TileRequest = number | TilePlace;
/**
 * `frame` wins when both are given. With neither, `frameOf` throws.
 */
export interface TilePlace {
  id?: string;
  frame?: number;
  t?: number;
}
export type StoryTile = TilePlace & FrameRateOptions & { id: string; file: string };

export interface SheetOptions {
  maxBytes?: number;
  tileLong?: number;
  columns?: number;
  toleranceFrames?: number;
  timeoutMs?: number;
  signal?: StopSignal;
}

export interface SheetTile {
  id: string;
  /** The frame that was asked for. */
  frame: number;
  /** The frame that is shown, or null without a picture. */
  at: number | null;
  box: Box;
  error?: string;
}

export interface Sheet {
  ok: true;
  jpeg: Buffer;
  bytes: number;
  width: number;
  height: number;
  quality: number | null;
  attempts: number;
  layout: Pick<SheetLayout, "columns" | "rows" | "tile" | "gutter">;
  tiles: SheetTile[];
}

/** A sheet as the engine takes it. */
export interface PackedSheet {
  v: 1;
  mime: "image/jpeg";
  b64: string;
  bytes: number;
  width: number;
  height: number;
  quality: number | null;
  tiles: Omit<SheetTile, "error">[];
}

/** `bytes` is the size of the last drawing, when every one was too large. */
export type SheetRefusal = Refused & { bytes?: number | null };

export const SHEET_MAX_BYTES = 200_000;
export const STORY_TILE_LONG = 320;
/** The JPEG qualities to try, until the sheet fits. */
export const QUALITIES = [0.75, 0.62, 0.5, 0.4, 0.3, 0.22] as const;
/**
 * A story's clips can differ in shape, so its tiles share this one whatever the recordings are.
 */
const STORY_SHAPE = { width: 16, height: 9 };
const MIN_TILE_LONG = 128;
const ATTEMPTS = 4;
const SHRINK = 0.8;
const BACKGROUND = 0.12;
const MAX_ID = 12;

interface DrawnTile {
  id: string;
  frame: number;
  fd: Rational;
  label: string;
  /** Only on a story's sheet. */
  file?: string;
}

export async function buildContactSheet(
  file: string,
  tiles: readonly TileRequest[],
  deps: FrameDeps,
  options: SheetOptions & FrameRateOptions & { width: number; height: number },
): Promise<Sheet | SheetRefusal> {
  requireAbsolute(file);
  const fd = frameDurationOf(options);
  // Wrong arguments throw, but an unknown frame rate is an answer that the caller has to handle.
  // `buildMultiSheet` keeps the same split.
  if (!fd) return NO_RATE;
  const drawn = sheetTiles(tiles, fd);
  return renderSheet(file, drawn, deps, options);
}

export async function buildMultiSheet(
  tiles: readonly StoryTile[],
  deps: FrameDeps,
  options: SheetOptions,
): Promise<Sheet | SheetRefusal> {
  requireTileCount(tiles.length);
  const drawn: DrawnTile[] = [];
  for (const tile of tiles) {
    if (!isAbsolute(tile.file))
      throw new TypeError("each tile needs its recording as an absolute path");
    // Each clip counts frames at its own rate, so frame 20 is a different time in a clip of 25 and
    // in one of 30 frames a second.
    const fd = frameDurationOf(tile);
    if (!fd) return NO_RATE;
    const id = cleanId(tile.id);
    // Here an id that is empty once cleaned is an error. `sheetTiles` gives such a tile its number
    // instead.
    if (!id) throw new RangeError("each tile needs an id");
    drawn.push({ id, frame: frameOf(tile, fd), fd, label: id, file: tile.file });
  }
  requireDistinct(drawn);
  const asked = Math.floor(options.tileLong ?? 0);
  // Keeps the side from 128 to 320: 50 becomes 128, 500 becomes 320, and no wish or one below 1
  // gives 320. The first drawing is therefore always tried.
  const tileLong = Math.min(
    STORY_TILE_LONG,
    Math.max(MIN_TILE_LONG, asked > 0 ? asked : STORY_TILE_LONG),
  );
  // The order of the spreads matters: the story's shape and the limited side must replace anything
  // in `options`. The first file only fills the request's single `file`, since each tile carries
  // its own.
  return renderSheet(tiles[0]?.file ?? "", drawn, deps, { ...options, ...STORY_SHAPE, tileLong });
}

function sheetTiles(tiles: readonly TileRequest[], fd: Rational): DrawnTile[] {
  requireTileCount(tiles.length);
  const drawn = tiles.map((tile, i) => {
    const place = typeof tile === "number" ? { frame: tile } : tile;
    const frame = frameOf(place, fd);
    // Numbers start at 1 and are not kept apart from given ids. A first tile named "2" followed by
    // one without an id makes `requireDistinct` throw.
    const id = cleanId(place.id ?? "") || String(i + 1);
    return { id, frame, fd, label: `${id}  ${clockLabel(frame, fd)}` };
  });
  requireDistinct(drawn);
  return drawn;
}

export function frameOf({ frame, t }: TilePlace, fd: Rational, what = "tile"): number {
  // -1 stands for no usable place and fails the check below, as do fractions and NaN.
  const found = frame ?? (isNumber(t) && t >= 0 ? frameOfSeconds(t, fd) : -1);
  if (!Number.isSafeInteger(found) || found < 0)
    throw new RangeError(`each ${what} needs a frame from 0`);
  return found;
}

function requireTileCount(count: number): void {
  if (count < 1 || count > SHEET_MAX_TILES)
    throw new RangeError(`a sheet holds 1 to ${SHEET_MAX_TILES} tiles`);
}

/**
 * Must run on cleaned ids, because cleaning can make two alike: "a b" and "a_b" both become "ab",
 * and long ids can share their first 12 characters.
 */
function requireDistinct(tiles: readonly DrawnTile[]): void {
  if (new Set(tiles.map(({ id }) => id)).size < tiles.length)
    throw new RangeError("tile ids must differ");
}

/** Only what can be burned in and read back. */
function cleanId(id: string): string {
  return id.replace(/[^A-Za-z0-9.-]/g, "").slice(0, MAX_ID);
}

type RenderOptions = SheetOptions & { width: number; height: number };

async function renderSheet(
  file: string,
  tiles: readonly DrawnTile[],
  deps: FrameDeps,
  options: RenderOptions,
): Promise<Sheet | SheetRefusal> {
  const asked = Math.floor(options.maxBytes ?? 0);
  // A caller can lower the budget but not raise it.
  const maxBytes = asked > 0 ? Math.min(SHEET_MAX_BYTES, asked) : SHEET_MAX_BYTES;
  const askedLong = Math.floor(options.tileLong ?? 0);
  let tileLong = askedLong > 0 ? askedLong : defaultLong(tiles.length);
  let bytes: number | null = null;
  // Ends after four drawings or once the side falls below 128, whichever comes first. A start of
  // 150 is drawn once, as the next side would be 120. A start below 128 draws nothing, and `bytes`
  // stays null.
  for (let attempt = 1; attempt <= ATTEMPTS && tileLong >= MIN_TILE_LONG; attempt++) {
    const layout = sheetLayout(tiles.length, { ...options, tileLong });
    const sheet = await drawSheet(file, tiles, deps, { ...options, layout, maxBytes });
    // Only weight leads to another try. Other refusals go straight back, since smaller tiles would
    // not cure them.
    if (!sheet.ok) return sheet;
    if (sheet.bytes <= maxBytes) return { ...sheet, attempts: attempt };
    bytes = sheet.bytes;
    tileLong = Math.floor(tileLong * SHRINK);
  }
  return { ok: false, why: "too-big", bytes };
}

async function drawSheet(
  file: string,
  tiles: readonly DrawnTile[],
  deps: FrameDeps,
  options: RenderOptions & { layout: SheetLayout; maxBytes: number },
): Promise<Omit<Sheet, "attempts"> | Refused> {
  const { layout, maxBytes, toleranceFrames = 0, timeoutMs, signal } = options;
  // A tolerance that is negative or not a whole number counts as 0.
  const tolerance = Number.isSafeInteger(toleranceFrames) ? Math.max(0, toleranceFrames) : 0;
  const { size, decode, font, boxes } = layout;
  // Only `buildMultiSheet` sets a file on its tiles, so this tells the script which of the two
  // kinds of sheet it draws.
  const isStory = tiles.some((tile) => tile.file !== undefined);
  const req = {
    size,
    decode,
    font,
    bg: BACKGROUND,
    maxBytes,
    quality: QUALITIES,
    tiles: tiles.map(({ frame, fd, label, file: own }, i) => ({
      f: midTime(frame, fd, tolerance),
      box: boxes[i],
      label,
      ...(own !== undefined && { file: own }),
    })),
    ...(isStory && { multi: true }),
  };
  // Without a `timeoutMs`, or with 0, the time grows with the work: 20 s and 3 s a tile, at most
  // 180 s. Ten tiles get 50 s. Each new attempt starts with the full time.
  const request = {
    kind: "sheet",
    file,
    script: SHEET_SCRIPT,
    req,
    prefix: "ot-sheet-",
    out: "sheet.jpg",
    timeout: timeoutMs || Math.min(180_000, 20_000 + 3000 * tiles.length),
    maxBuffer: 1024 * 1024,
    signal,
  } as const;
  // The JPEG has to be read inside this callback, because `decodeRun` removes the folder as soon
  // as it returns.
  return decodeRun<Omit<Sheet, "attempts"> | Refused>(request, deps, async (answer, out) => {
    // Answers are matched to tiles by position alone, so a list of another length cannot be used.
    const entries: unknown = isRecord(answer) ? answer["tiles"] : null;
    if (!isRecord(answer) || !Array.isArray(entries) || entries.length !== tiles.length)
      return { ok: false, why: "the media framework gave no sheet" };
    const errors = entries.map(entryError);
    // One picture is enough for a sheet. Tiles that failed are reported one by one further down.
    if (errors.every((error) => error !== null))
      return { ok: false, why: "no picture could be read at those times" };
    const jpeg = await readFile(out).catch(() => null);
    if (!jpeg) return { ok: false, why: "the sheet was not saved" };
    const [width, height] = size;
    const info = jpegInfo(jpeg);
    // The boxes were computed for this exact size, so on a picture of another size they would
    // point at the wrong places. A file that `jpegInfo` cannot read ends here too.
    if (info?.width !== width || info.height !== height)
      return { ok: false, why: "the sheet is not a whole picture" };
    return {
      ok: true,
      jpeg,
      bytes: jpeg.length,
      width,
      height,
      quality: Number(answer["quality"]) || null,
      layout: {
        columns: layout.columns,
        rows: layout.rows,
        tile: layout.tile,
        gutter: layout.gutter,
      },
      tiles: tiles.map(({ id, frame, fd }, i): SheetTile => {
        const [error, box = [0, 0, 0, 0]] = [errors[i] ?? null, boxes[i]];
        // The box stays even without a picture, so the place of the empty tile on the sheet is
        // still known.
        if (error !== null) return { id, frame, at: null, box, error };
        return { id, frame, at: frameAt(Object(entries[i]).at, fd, frame), box };
      }),
    };
  });
}

/** The sheet as the video engine's fact. */
export function packSheet(sheet: Sheet): PackedSheet {
  // The reason for a missing picture is left out, and `at` being null is the only sign of it.
  // `bytes` is the weight of the JPEG, not of the text: 200,000 bytes become 266,668 characters in
  // base64.
  const { jpeg, bytes, width, height, quality, tiles } = sheet;
  return {
    v: 1,
    mime: "image/jpeg",
    b64: jpeg.toString("base64"),
    bytes,
    width,
    height,
    quality,
    tiles: tiles.map(({ id, frame, at, box }) => ({ id, frame, at, box })),
  };
}
