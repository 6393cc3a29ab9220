/**
 * NAME     ink-fit: fits marks and notes to the page's words
 * PURPOSE  A mark lies on exactly the words it means, and a note on none at all.
 * SCOPE    the public exports of this folder; pure, native pixels in and out
 */
export { CLEAN, cleanMark } from "./clean-fit.ts";
export { cleanGeometry, type CleanGeometry } from "./clean-geometry.ts";
export { fitKitMark, fitMark, fitShape } from "./fit.ts";
export { keepClear } from "./keep-clear.ts";
export { columnOf, noteSpot, placeNote, type Spot, type SpotOptions } from "./note-spot.ts";
export { type BusyGrid, pageInk, type PageInk, withoutBody } from "./page-ink.ts";
export type { FitOptions } from "./page.ts";
export { apartOf, markLinePoints, type Region, regionOf, wordHits } from "./regions.ts";
export { lineHeight } from "./words.ts";
