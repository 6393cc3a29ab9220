/**
 * NAME     storyboard: a film's storyboard, before it is made
 * SCOPE    StoryboardView, for the Video edits page. It calls no bridge.
 */
import { canMake, cropOf, markNewer, modelOf } from "./model.ts";
import { LENGTHS, opFor } from "./ops.ts";
import { readBoard, readThumbs } from "./read-board.ts";
import { render } from "./render.ts";

export type { StoryboardModel } from "./model.ts";

export const StoryboardView = Object.freeze({
  readBoard,
  readThumbs,
  modelOf,
  markNewer,
  canMake,
  cropOf,
  opFor,
  render,
  LENGTHS,
});
