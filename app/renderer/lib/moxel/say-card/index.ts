/**
 * NAME     say-card: the rules behind every card Moxel shows
 * PURPOSE  The overlay's cards and the taskbar panel's look, read and sound the same.
 * SCOPE    the public exports of this folder; no state, timers or channels
 */
export { build, type BuildOptions } from "./build.ts";
export { SAY_RECT_MAX } from "./limits.ts";
export {
  type DetailInput,
  detailPlace,
  keepOut,
  place,
  PLACE,
  type Placed,
  type PlaceInput,
  type Tail,
  type Viewport,
} from "./place.ts";
export { sanitizeActions, sanitizeRows, sanitizeToggles } from "./sanitize.ts";
export { skinFor } from "./skin.ts";
export { announcement, announceQuestion, endSentence, announceText } from "./spoken.ts";
export {
  collapse,
  layoutFlat,
  layoutLines,
  splitSentences,
  wordsOf,
  type Words,
  type WordsSource,
} from "./words.ts";
