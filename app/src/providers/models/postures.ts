/**
 * NAME     postures: how each vendor model thinks
 * PURPOSE  A call is never sent a thinking or effort setting that its model refuses.
 * SCOPE    the posture tests, TEACH_EFFORT, UNNAMED_EFFORT; read by routing and by the direct providers
 * NOTES    An id may include a date or a region, so each check matches the name as a substring.
 */
import type { Effort } from "../types.ts";

/**
 * The effort for an unplanned lesson, and for an always-thinking model when the caller sets none.
 */
export { TEACH_EFFORT } from "#main/moxel/gates/lane-effort.ts";
/** The floor of the Opus 4.7 class, whose thinking stays on. */
export const UNNAMED_EFFORT: Effort = "low";

const HAIKU = /\bclaude-haiku\b/;
const OPUS_4_7_CLASS = /\bclaude-opus-4-[7-9]\b/;
const MAY_THINK = /\bclaude-(sonnet-5|opus-5)\b(?!-\d\b)/;
const ALWAYS_THINKS = /\bclaude-(opus-5-5|fable)\b/;
const SONNET_5_CLASS = /\bclaude-sonnet-5\b/;

/** Whether the model runs with thinking off when no effort is set. */
export const anthropicDisablesThinking = (model: string): boolean =>
  MAY_THINK.test(model) || HAIKU.test(model);

export const anthropicAlwaysThinks = (model: string): boolean => ALWAYS_THINKS.test(model);

export const isOpus47Class = (model: string): boolean => OPUS_4_7_CLASS.test(model);

export const anthropicSupportsEffort = (model: string): boolean =>
  isOpus47Class(model) ||
  anthropicDisablesThinking(model) ||
  anthropicAlwaysThinks(model) ||
  SONNET_5_CLASS.test(model);

/** The small clean-up model answers at once, without thinking. */
export const haikuThinkingOff = (model: string): boolean => HAIKU.test(model);
