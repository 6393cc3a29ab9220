/**
 * NAME     teach-play: his teaching at a person's pace
 * PURPOSE  flights that leave eyes first, strokes and lines at a hand's speed, marks that come while he points
 * SCOPE    everything another module may take of it; native pixels, the caller's frames, clock and paint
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
export { type LetterExtent, letterMs, write, writePlan } from "./lettering.ts";
export { kindOf, markBox, presentMark, showMark, type ShowMarkOptions, withTail } from "./marks.ts";
export { PEN_W_PT, penPlan, type PenStroke, trace } from "./pen.ts";
export { type Ending, fly, run, type Timing, wait } from "./run.ts";
