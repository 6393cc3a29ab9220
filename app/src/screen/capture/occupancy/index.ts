/**
 * NAME     occupancy: analyses a screenshot for the layout of the page on it
 * PURPOSE  Moxel writes beside the page's words and draws on its figures.
 * SCOPE    re-exports the grid, the free regions, the page map and square alignment
 */
export { busyFraction } from "#page/lib/common/cell-grid.ts";
export {
  type ControlFrame,
  controlRects,
  lightFromBitmap,
  type OccupancyGrid,
  occupancyFromBitmap,
  withBusyRects,
} from "./grid.ts";
export { formatSpaceBlock, freeRegions } from "./free-regions.ts";
export { measureWordsInto, overlayPage } from "./page-map.ts";
export { squareOnInk } from "./square-on-ink.ts";
