/**
 * NAME     limits: the size limits on the panel's input, from the app and from its page
 * PURPOSE  Nothing is longer than the layout was made for.
 * SCOPE    Used by the panel's transport and gates.
 */
import { QUESTION_MAX } from "#page/lib/words/question-length.ts";

/** The form of a button's or pill's id. */
export const ID_FORM = /^[a-z][a-z0-9-]{0,39}$/;
/** The buttons that the page always has. */
export const QUICK_ACTIONS: ReadonlySet<string> = new Set([
  "settings",
  "attach",
  "region",
  "voice",
  "teach",
  "walkthrough",
]);

export const STEPS_MAX = 50;
export const PILLS_MAX = 2;
export const LABEL_MAX = 40;
/** The cap on the text of a step or row. */
export const TEXT_LINE_MAX = 200;
/** The page sends no longer question or draft. */
export const COMPOSE_MAX = QUESTION_MAX;
export const PATH_MAX = 1_024;
/** The cap on the size that the page reports, in points. */
export const SIZE_MAX = 2_000;
