/**
 * NAME     read-page: builds a page map from a capture, as the app does
 * PURPOSE  A preview places ink by what the app would know, not by the desktop's own layout.
 * SCOPE    readPage
 */
import type { PageMap } from "#bridge/types/overlay.ts";
import { images } from "#dev/shell/electron-api/images.ts";
import { readPicture } from "#dev/shell/pixels.ts";
import { downscale } from "#main/screen/capture/downscale.ts";
import {
  type MeasureOptions,
  measureWordsInto,
  overlayPage,
} from "#main/screen/capture/occupancy/page-map.ts";

const LONGEST_EDGE = 1568;

export async function readPage(
  png: Uint8Array,
  displayScale: number,
  options: MeasureOptions = {},
): Promise<PageMap> {
  const picture = readPicture(png);
  if (!picture) throw new Error("That is no picture.");
  const { width: sourceWidth, height: sourceHeight, data: rawBuffer } = picture;
  const source = { rawBuffer, sourceWidth, sourceHeight, longestEdge: LONGEST_EDGE };
  const { jpegBuffer, resizeScale } = await downscale(source);
  const image = images.createFromBuffer(Buffer.from(jpegBuffer));
  const { width, height } = image.getSize();
  const frame = image.toBitmap();
  const page = overlayPage(frame, width, height, { resizeScale, displayScale, words: false });
  if (!page) throw new Error("The picture holds no page.");
  await measureWordsInto(page, frame, width, height, { ...options, resizeScale });
  return page;
}
