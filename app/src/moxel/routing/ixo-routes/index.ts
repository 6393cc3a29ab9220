/**
 * NAME     ixo-routes: routing questions for the router model
 * PURPOSE  A confident answer corrects the word rules. A missing, late or unsure one leaves them in charge.
 * SCOPE    The talk lane of a spoken turn, the options of a video job, and the executor of a task
 * NOTES    An answer is a lane or an option, never a task, a target, a price or a consent.
 */
export { type AccessibilitySummary, cuAxSummary, decideComputerUseLane } from "./executor.ts";
export {
  applyIxoIntent,
  decideTalkIntent,
  formatTalkRoute,
  IXO_INTENT_LANES,
  IXO_INTENT_TIMEOUT_MS,
  ixoIntentEligible,
  type TalkLaneDecision,
} from "./talk-lane.ts";
export { decideVideoOptions, storyQuestion, type VideoOptionPicks } from "./video-options.ts";
