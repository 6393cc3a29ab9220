/**
 * NAME     frame-readers: what the picture of a typed question tells about the page beneath
 * PURPOSE  ink that can be read on that page, and that keeps off its words
 * SCOPE    createFrameReaders; the typed answers call `_frameLight` and `_framePage` with their own capture
 */
import type { PageMap } from "#bridge/types/overlay.ts";
import type { Shell, ShellImage } from "#main/shell/contract.ts";
import type { SquareOnInk } from "./beat-coordinates.ts";

/** The screen's page tools. */
export interface PageTools {
  lightFromBitmap: (
    bmp: Uint8Array,
    width: number,
    height: number,
  ) => { light: boolean; mean: number } | null;
  overlayPage: (
    bmp: Uint8Array,
    width: number,
    height: number,
    options: { resizeScale: number; displayScale: number; words: boolean },
  ) => PageMap | null;
  /** Fills in the page's words and edges, a few milliseconds at a time. */
  measureWordsInto: (
    page: PageMap,
    bmp: Uint8Array,
    width: number,
    height: number,
    options: { resizeScale: number },
  ) => Promise<unknown>;
  squareOnInk: SquareOnInk;
}

export interface FrameReaders {
  /** Null when nobody can tell. */
  _frameLight(dataUrl: unknown): boolean | null;
  /** `resizeScale`: native pixels per pixel of the picture. Its words arrive in the same record, a little later. */
  _framePage(dataUrl: unknown, resizeScale: number): PageMap | null;
}

interface Deps {
  nativeImage: Shell["nativeImage"];
  tools: () => PageTools | null;
  /** Of the display the pointer is on, which is the one captured. */
  displayScale: () => number;
}

export function createFrameReaders({ nativeImage, tools, displayScale }: Deps): FrameReaders {
  function read<T>(dataUrl: unknown, look: (image: ShellImage, use: PageTools) => T): T | null {
    const use = tools();
    if (!use || typeof dataUrl !== "string" || dataUrl === "") return null;
    try {
      const image = nativeImage.createFromDataURL(dataUrl);
      return image.isEmpty() ? null : look(image, use);
    } catch {
      return null;
    }
  }

  return {
    _frameLight: (dataUrl) =>
      read(dataUrl, (image, { lightFromBitmap }) => {
        const { width, height } = image.getSize();
        return lightFromBitmap(image.toBitmap(), width, height)?.light ?? null;
      }),
    _framePage: (dataUrl, resizeScale) =>
      read(dataUrl, (image, { overlayPage, measureWordsInto }) => {
        const { width, height } = image.getSize();
        const bmp = image.toBitmap();
        const options = { resizeScale, displayScale: displayScale(), words: false };
        const page = overlayPage(bmp, width, height, options);
        if (page)
          measureWordsInto(page, bmp, width, height, { resizeScale }).catch(() => undefined);
        return page;
      }),
  };
}
