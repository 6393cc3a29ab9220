/**
 * NAME     writer: animates Moxel writing by hand, with the body beside the words
 * PURPOSE  A plan for the pen, a path for the body and a pose for the arm, played together.
 * SCOPE    the public exports of this folder; pure except `play`, which runs on the caller's frames
 */
export { pose, tipOf } from "./arm.ts";
export { type Body, body, type BodyOptions } from "./body.ts";
export { BODY, BODY_EXT, bodySpans, inBody } from "./outline.ts";
export {
  EXTRA_LINE_MS,
  LINE_MAX_MS,
  PACE_MAX,
  PAUSE_MIN,
  type PenLayout,
  type PenStroke,
  type Plan,
  plan,
  WRITE_PACE,
} from "./plan.ts";
export { play, type PlayOptions } from "./play.ts";
export { STEADY_EASE, STEADY_HEIGHTS } from "./steady-line.ts";
