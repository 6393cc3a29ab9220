/**
 * NAME     cards: every card and line that an edit shows or says
 * NOTES    Pure: the lane decides when a card goes up, and what its answers do.
 */
export {
  CARD_ACTIONS,
  type CardAction,
  isLaneAction,
  LANE_ACTION_IDS,
  type LaneCardKind,
} from "./actions.ts";
export { BROLL_LINES } from "./broll-lines.ts";
export {
  budgetCard,
  cantChangeCard,
  carryOnCard,
  confirmCard,
  editorCard,
  exportCard,
  importCard,
  progressLine,
  sequenceCard,
  timelineCard,
} from "./delivery-cards.ts";
export { DONE_TIMEOUT_MS, doneCard } from "./done-card.ts";
export { gapWords, openWords } from "./gap-words.ts";
export { failWords } from "./lines/fail-words.ts";
export {
  LINE_LANGUAGES,
  LINES,
  LINES_HI,
  LINES_HI_LATN,
  linesFor,
  type LineTable,
} from "./lines/index.ts";
export { batchCard, MAX_RECORDINGS, planCard } from "./plan-card.ts";
export { HELD_SKIN, nativeText } from "./plan-words.ts";
export { amountText, type Price, priceText } from "./price.ts";
export {
  PREMIERE_PROOF_LINES,
  premiereProofCard,
  PROOF_LINES,
  proofCard,
  proofHandCard,
  proofLookCard,
} from "./proof-cards.ts";
export { revisionCard } from "./revision-card.ts";
export { type LaneCard, MAX_CARD, STILLS_LINE, withSubline } from "./sheet.ts";
export { cleanName, clockText, minutesText } from "./text.ts";
export {
  carryOnReadCard,
  daysText,
  earlyOrganiseCard,
  organiseCard,
  readingLine,
  skippedText,
  storyboardCard,
  storyHandover,
  storyPriceCard,
  storyQuestions,
} from "./story-cards.ts";
export { STORY_LINES } from "./story-lines.ts";
