/**
 * NAME     teach-play: animates Moxel's teaching at a human pace
 * PURPOSE  Flights led by the eyes, strokes at a hand's speed, and marks that appear as Moxel
 *          points.
 * SCOPE    the public exports of this folder; native pixels, with the caller's frames, clock and
 *          painter
 */
export {
  type CursorLife,
  cursorLife,
  type CursorLifeOptions,
  gazeAt,
  holdFor,
  type Life,
  type LifeApi,
} from "./cursor-life.ts";
export { type LetterExtent, write, writePlan } from "./lettering.ts";
export { kindOf, markBox, presentMark, showMark, type ShowMarkOptions } from "./marks.ts";
export { PEN_W_PT, type PenStroke, trace } from "./pen.ts";
export { type Ending, fly, run, type Timing, wait } from "./run.ts";
