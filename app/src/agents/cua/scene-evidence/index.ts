/**
 * NAME     scene-evidence: what one accessibility read says about an action
 * PURPOSE  The safety gates judge a click by what is under it and beside it, and a yes holds only for the draft it was given
 *          for.
 * SCOPE    Pure readers, for the rating of screen-control actions and the bookkeeping after them.
 * NOTES    Each returns an empty value for a read of another app. Coordinates are global and device-independent.
 */
export { draftFingerprint, recipientsOf } from "./draft.ts";
export { fieldShows, focusedFrom, type FocusSummary, selectsLarge } from "./focus.ts";
export { moneySigns, type MoneySigns } from "./money-signs.ts";
export { besideField, type Neighbour, nearbyOf, openedTexts } from "./nearby.ts";
export { readShape, READ_SHAPES, type ReadShape } from "./read-shape.ts";
export {
  aroundFocus,
  axAtPoint,
  dialogTextAt,
  type ElementSummary,
  fieldIn,
  type Hit,
  hitAt,
  standBoundsOf,
  windowPart,
} from "./under-point.ts";
