/**
 * NAME     beats: the drawing script in a reply
 * PURPOSE  The main process and the pages read a reply's drawing, words and tags by one set of
 *          rules.
 * SCOPE    the public exports of the script parser; pure text and geometry
 */
export * from "./beat.ts";
export { moveBeat } from "./move.ts";
export {
  extractBeats,
  groupBeatsIntoScenes,
  isWalkthrough,
  parseBeat,
  parseScript,
  WALKTHROUGH_MAX_SCENES,
} from "./parse.ts";
export {
  extractLeadingLang,
  extractTrailingPoint,
  extractTrailingTask,
  stripLangTags,
  type TaskSpan,
  trailingTaskSpan,
  withoutTrailingTask,
} from "./reply-tags.ts";
export { type OrientOptions, orientSquares, snapSquarePolygon } from "./squares.ts";
export { spokenReply } from "./spoken-reply.ts";
export { firstDslIndicator, stripForStream, type StreamViewOptions } from "./stream-view.ts";
