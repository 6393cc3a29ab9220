/**
 * NAME     turn-state: everything that is known about the current talk turn, in one record
 * PURPOSE  The hold, the routing, the engine's handlers and the voice agree on which turn is live.
 * SCOPE    TurnState, createTurnState. One record exists per process.
 * NOTES    Async work remembers `talkTurnGen` when it starts and compares it after every await. Only
 *          the barge-in raises it.
 */
import type { ReplyLanguage } from "./talk-mode/types.ts";

export interface TurnState {
  /** Only increases. */
  talkTurnGen: number;
  /** The id of the current question, however it was asked. Null before the first one. */
  talkTurnId: string | null;
  /** That question's signal. */
  talkTurnSignal: AbortSignal | null;

  /** When the last hold that opened began, in ms since 1970; 0 before any. */
  talkHoldAt: number;
  /** When the chord's keys last went down, in ms since 1970; 0 before any. */
  talkKeysAt: number;
  /** The status band shows "thinking" for this turn until speech starts or the turn ends. */
  talkThinkingHold: boolean;

  /** Whether the answer is expected to be heard. Decided before the commit. */
  talkTurnSpoken: boolean;
  /** The language of the turn's own lines, and of a reply that names none. */
  turnSpeakFallback: string;
  turnReply: ReplyLanguage | null;
  /** An acknowledgement or a plan overview is on screen, so later scenes append to it. */
  ackLive: boolean;
  /** The scene on screen stays until the rest of the reply has come. */
  stageHeld: boolean;
  planOverviewSpoken: boolean;
}

export function createTurnState(): TurnState {
  return {
    talkTurnGen: 0,
    talkTurnId: null,
    talkTurnSignal: null,
    talkHoldAt: 0,
    talkKeysAt: 0,
    talkThinkingHold: false,
    talkTurnSpoken: false,
    turnSpeakFallback: "en",
    turnReply: null,
    ackLive: false,
    stageHeld: false,
    planOverviewSpoken: false,
  };
}
