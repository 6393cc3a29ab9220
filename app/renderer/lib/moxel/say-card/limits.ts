/**
 * NAME     limits: how much a card may hold
 * PURPOSE  who sends a card and who paints it agree, so that nothing is cut on the way
 * SCOPE    for the card rules here, and for the main process, which checks the same fields first
 */
export const LIMITS = Object.freeze({
  text: 600,
  idLen: 64,
  labelLen: 30,
  rowText: 200,
  detail: 2000,
  sub: 400,
  actions: 4,
  rows: 8,
  toggles: 4,
  toggleLabel: 40,
  steps: 12,
  /** Characters of a picture's data address. */
  appIcon: 120_000,
});

/** The largest item whose place the main process believes, in points. */
export const SAY_RECT_MAX = Object.freeze({ w: 420, h: 720 });

export const ACTION_ID_RE = /^[\w.:-]+$/;
export const ROW_ICON_RE = /^[a-z][a-z-]{0,23}$/;
export const JOB_PERMIT_PREFIX = "job-permit-";
export const TOGGLE_ID_RE = /^job-permit-[a-z][a-z-]{0,31}$/;
