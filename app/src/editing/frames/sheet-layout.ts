/**
 * NAME     sheet-layout: places the tiles of a contact sheet
 * PURPOSE  A sheet within these limits reaches the vision model without being scaled down.
 * SCOPE    Pure
 */
import { clamp } from "#page/lib/common/geometry.ts";

export type Box = [x: number, y: number, width: number, height: number];
type Size = [width: number, height: number];

export interface SheetShape {
  /** Size of the recording as shown. */
  width: number;
  height: number;
  tileLong?: number | undefined;
  columns?: number | undefined;
}

export interface SheetLayout {
  columns: number;
  rows: number;
  tile: Size;
  gutter: number;
  size: Size;
  /** The most that a frame is decoded at. */
  decode: Size;
  /** The label's size, in pixels. */
  font: number;
  boxes: Box[];
}

export const SHEET_MAX_TILES = 24;
const SHEET_MAX_SIDE = 2576;
const SHEET_MAX_PIXELS = 3_750_000;
const DECODE_LONG = 854;
const DECODE_SHORT = 480;
const GUTTER = 4;
const MIN_LONG = 64;
/** Where the sheet's own limits stop shrinking its tiles. */
const SMALLEST_LONG = 16;
/** Sharper than the tile, so that scaling it down stays clean. */
const DECODE_SCALE = 1.5;

export function sheetLayout(count: number, shape: SheetShape): SheetLayout {
  if (!Number.isSafeInteger(count) || count < 1 || count > SHEET_MAX_TILES)
    throw new RangeError(`a sheet holds 1 to ${SHEET_MAX_TILES} tiles`);
  if (!(shape.width > 0 && shape.height > 0))
    throw new RangeError("the recording's shown size is needed");

  const aspect = shape.width / shape.height;
  const columns = isPositive(shape.columns)
    ? Math.min(count, shape.columns)
    : defaultColumns(count, aspect);
  const rows = Math.ceil(count / columns);
  const asked = Math.floor(shape.tileLong ?? 0);
  let long = clamp(asked > 0 ? asked : defaultLong(count), MIN_LONG, DECODE_LONG);
  let tile = tileSize(long, aspect);
  let size = sheetSize(tile, columns, rows);
  while (isTooLarge(size) && long > SMALLEST_LONG) {
    long = Math.floor(long * 0.95);
    tile = tileSize(long, aspect);
    size = sheetSize(tile, columns, rows);
  }

  const [width, height] = tile;
  return {
    columns,
    rows,
    tile,
    gutter: GUTTER,
    size,
    decode: decodeSize(tile, aspect),
    font: clamp(Math.round(Math.min(width, height) * 0.075), 11, 20),
    boxes: Array.from({ length: count }, (_, i): Box => {
      const [column, row] = [i % columns, Math.floor(i / columns)];
      return [GUTTER + column * (width + GUTTER), GUTTER + row * (height + GUTTER), width, height];
    }),
  };
}

/** Makes the sheet about as wide as it is high, which leaves the most room for each tile. */
function defaultColumns(count: number, aspect: number): number {
  return Math.min(count, Math.ceil(Math.sqrt(aspect >= 1 ? (count * 9) / 16 : (count * 16) / 9)));
}

/** Keeps the sheet's area, and so its bytes, about the same for any number of tiles. */
export function defaultLong(count: number): number {
  return Math.min(DECODE_LONG, Math.floor(1600 / Math.sqrt(count)));
}

function tileSize(long: number, aspect: number): Size {
  return aspect >= 1
    ? [long, Math.max(1, Math.round(long / aspect))]
    : [Math.max(1, Math.round(long * aspect)), long];
}

function sheetSize([width, height]: Size, columns: number, rows: number): Size {
  return [columns * (width + GUTTER) + GUTTER, rows * (height + GUTTER) + GUTTER];
}

function isTooLarge([width, height]: Size): boolean {
  return width > SHEET_MAX_SIDE || height > SHEET_MAX_SIDE || width * height > SHEET_MAX_PIXELS;
}

function decodeSize([width, height]: Size, aspect: number): Size {
  const long = Math.min(DECODE_LONG, Math.ceil(Math.max(width, height) * DECODE_SCALE));
  const short = Math.min(DECODE_SHORT, Math.ceil(Math.min(width, height) * DECODE_SCALE));
  return aspect >= 1 ? [long, short] : [short, long];
}

function isPositive(value: number | undefined): value is number {
  return value !== undefined && Number.isSafeInteger(value) && value > 0;
}
