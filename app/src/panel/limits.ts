/**
 * NAME     limits: how much the panel takes, from the app and from its own page
 * PURPOSE  nothing that comes in is longer than what it was made for
 * SCOPE    the panel's transport and gates
 */
export { DRAFT_MAX } from "#main/notch/notch-helper/protocol.ts";

/** A button's or a pill's. */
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
/** A step's or a row's. */
export const TEXT_LINE_MAX = 200;
/** A longer question is dropped, never cut. */
export const COMPOSE_MAX = 2_000;
export const PATH_MAX = 1_024;
/** Points of the page's own size. */
export const SIZE_MAX = 2_000;
