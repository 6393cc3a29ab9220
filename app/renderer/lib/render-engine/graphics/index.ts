/**
 * NAME     graphics: what an export draws over its picture
 */
export { canvasMeasure, withStandIns } from "./fonts.ts";
export { createGraphics, type DrawnSpec, type Graphics } from "./painter.ts";
