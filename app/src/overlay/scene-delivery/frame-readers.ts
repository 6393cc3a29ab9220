/**
 * NAME     frame-readers: analyses the capture taken for a typed question
 * PURPOSE  Ink must be legible on that page and avoid its text.
 * SCOPE    Exports createFrameReaders; typed answers call `frameLight` and `framePage` with their capture.
 */
import type { PageMap } from "#bridge/types/overlay.ts";
import type { Shell } from "#main/shell/contract.ts";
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
  /** Returns whether the page is light, or null if that cannot be determined. */
  frameLight(dataUrl: unknown): boolean | null;
  /**
   * `resizeScale` is native pixels per pixel of the picture. The words are added to the returned record
   * asynchronously.
   */
  framePage(dataUrl: unknown, resizeScale: number): PageMap | null;
}

interface Deps {
  nativeImage: Shell["nativeImage"];
  tools: () => PageTools | null;
  /** The scale of the display under the pointer, which is the one captured. */
  displayScale: () => number;
}

interface Frame {
  bmp: Uint8Array;
  width: number;
  height: number;
}

export function createFrameReaders({ nativeImage, tools, displayScale }: Deps): FrameReaders {
  /** Kept until the current task ends, so that both readers share one decoding. */
  let last: { dataUrl: string; frame: Frame } | null = null;

  function decode(dataUrl: string): Frame | null {
    if (last?.dataUrl === dataUrl) return last.frame;
    const image = nativeImage.createFromDataURL(dataUrl);
    if (image.isEmpty()) return null;
    const frame = { bmp: image.toBitmap(), ...image.getSize() };
    last = { dataUrl, frame };
    queueMicrotask(() => (last = null));
    return frame;
  }

  function read<T>(dataUrl: unknown, look: (frame: Frame, use: PageTools) => T): T | null {
    const use = tools();
    if (!use || typeof dataUrl !== "string" || dataUrl === "") return null;
    try {
      const frame = decode(dataUrl);
      return frame && look(frame, use);
    } catch {
      return null;
    }
  }

  return {
    frameLight: (dataUrl) =>
      read(
        dataUrl,
        ({ bmp, width, height }, use) => use.lightFromBitmap(bmp, width, height)?.light ?? null,
      ),
    framePage: (dataUrl, resizeScale) =>
      read(dataUrl, ({ bmp, width, height }, { overlayPage, measureWordsInto }) => {
        const options = { resizeScale, displayScale: displayScale(), words: false };
        const page = overlayPage(bmp, width, height, options);
        if (page)
          measureWordsInto(page, bmp, width, height, { resizeScale }).catch(() => undefined);
        return page;
      }),
  };
}
