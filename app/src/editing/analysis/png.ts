/**
 * NAME     png: writes pictures as PNG files
 * PURPOSE  A preview can be looked at before an editor renders anything.
 * SCOPE    Pure. Writes 8-bit RGB and RGBA. Throws a RangeError for a picture of another size than stated.
 */
import { crc32, deflateSync } from "node:zlib";

export interface PngPicture {
  width: number;
  height: number;
  /** Top row first. */
  data: Uint8Array;
  /** 3 for RGB. Anything else means RGBA. */
  channels?: number;
}

const SIGNATURE = Buffer.of(137, 80, 78, 71, 13, 10, 26, 10);
const MAX_SIDE = 16_384;
const COLOUR_TYPE = { rgb: 2, rgba: 6 };

/** Each byte is stored less the one to its left. That suits photographs. */
const SUB_FILTER = 1;

export function encodePng({ width, height, data, channels }: PngPicture): Buffer {
  if (!isSide(width) || !isSide(height)) throw new RangeError("the picture size is not valid");
  const pixel = channels === 3 ? 3 : 4;
  if (data.length !== width * height * pixel)
    throw new RangeError("the pixel data does not match the size");
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, pixel === 3 ? COLOUR_TYPE.rgb : COLOUR_TYPE.rgba], 8);
  return Buffer.concat([
    SIGNATURE,
    chunk("IHDR", header),
    chunk("IDAT", deflateSync(filteredRows(data, width * pixel, pixel), { level: 6 })),
    chunk("IEND", Buffer.alloc(0)),
  ]);
}

function filteredRows(data: Uint8Array, rowBytes: number, pixel: number): Buffer {
  const rows = Buffer.alloc(data.length + data.length / rowBytes);
  let at = 0;
  for (let row = 0; row < data.length; row += rowBytes) {
    rows[at++] = SUB_FILTER;
    for (let i = row; i < row + rowBytes; i++)
      rows[at++] = (data[i] ?? 0) - (i < row + pixel ? 0 : (data[i - pixel] ?? 0));
  }
  return rows;
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, "latin1"), data]);
  const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(data.length);
  check.writeUInt32BE(crc32(body));
  return Buffer.concat([length, body, check]);
}

function isSide(value: number): boolean {
  return Number.isInteger(value) && value >= 1 && value <= MAX_SIDE;
}
