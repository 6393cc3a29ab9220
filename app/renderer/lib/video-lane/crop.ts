/**
 * NAME     crop: shows one tile of a contact sheet
 * NOTES    The page's content policy allows no style attribute, so the sizes are set from script.
 */
import { make } from "../dom/make.ts";

export const THUMB_W = 160;

interface Size {
  width: number;
  height: number;
}
interface Place {
  left: number;
  top: number;
}

export interface Crop {
  src: string;
  /** The whole sheet. */
  sheet: Size & Place;
  /** What is seen of it. */
  box: Size;
}

/** Scales the tile to `width` pixels. Returns null for a tile without a width. */
export function cropTile(
  src: string,
  sheet: Size,
  tile: Size & Place,
  width = THUMB_W,
): Crop | null {
  if (!(tile.width > 0)) return null;
  const scaled = (value: number) => Math.round((value * width) / tile.width);
  return {
    src,
    sheet: {
      width: scaled(sheet.width),
      height: scaled(sheet.height),
      left: -scaled(tile.left),
      top: -scaled(tile.top),
    },
    box: { width, height: scaled(tile.height) },
  };
}

/** An empty slot without a crop. */
export function thumbnail(doc: Document, crop: Crop | null): HTMLElement {
  const slot = make(doc, "div", { class: crop ? "vl-thumb" : "vl-thumb is-empty" });
  if (!crop) return slot;
  const image = make(doc, "img", { src: crop.src, alt: "" });
  for (const [element, box] of [
    [slot, crop.box],
    [image, crop.sheet],
  ] as const) {
    for (const [side, pixels] of Object.entries(box)) {
      element.style.setProperty(side, `${pixels}px`);
    }
  }
  slot.append(image);
  return slot;
}
