/**
 * NAME     turn-state: the held keys, and how far the current answer has been said and drawn
 * PURPOSE  The hold, the engine's handlers and the voice agree on which turn is live. What is asked stands in the question.
 * SCOPE    TurnState, createTurnState. One record exists per process.
 * NOTES    Async work remembers `talkTurnGen` when it starts and compares it after every await. Only
 *          the barge-in raises it.
 */
export interface TurnState {
  /** Only increases. */
  talkTurnGen: number;

  /** When the last hold that opened began, in ms since 1970; 0 before any. */
  talkHoldAt: number;
  /** When the chord's keys last went down, in ms since 1970; 0 before any. */
  talkKeysAt: number;
  /** The status band shows "thinking" for this turn until speech starts or the turn ends. */
  talkThinkingHold: boolean;

  /** Whether the answer is expected to be heard. Decided before the commit. */
  talkTurnSpoken: boolean;
  /** An acknowledgement or a plan overview is on screen, so later scenes append to it. */
  ackLive: boolean;
  /** The scene on screen stays until the rest of the reply has come. */
  stageHeld: boolean;
  planOverviewSpoken: boolean;
}

export function createTurnState(): TurnState {
  return {
    talkTurnGen: 0,
    talkHoldAt: 0,
    talkKeysAt: 0,
    talkThinkingHold: false,
    talkTurnSpoken: false,
    ackLive: false,
    stageHeld: false,
    planOverviewSpoken: false,
  };
}
