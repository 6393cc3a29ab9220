/**
 * NAME     writer: he writes with his right hand, his body beside the words
 * PURPOSE  a plan for the pen, a path for his body and a pose for his arm, played together
 * SCOPE    everything another module may take of it; pure but for `play`, which runs on the caller's frames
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
