/**
 * NAME     barge-in: starts a new talk turn and supersedes the previous one
 * PURPOSE  Nothing of an old answer is heard, drawn or reused once the user asks again.
 * SCOPE    createBargeIn, called by a talk hold and by a marked area's question
 * NOTES    Synchronous on purpose: no event of the old turn can land between the steps.
 */
import { randomUUID } from "node:crypto";
import { attempt } from "#main/shared/errors.ts";
import { emptyCapture, type TurnState } from "./turn-state.ts";

/** `keepOverlay` leaves the canvas as it is, for a question about an area that the user circled. */
export type BargeIn = (options?: { keepOverlay?: boolean }) => void;

export interface BargeInDeps {
  turn: TurnState;
  /** Records which running work the new turn interrupts. */
  noteHoldOverWork(): void;
  /** Forgets the previous turn's display and screenshot pixels, and closes its teaching board. */
  resetScene(): void;
  /** Drops queued narration lines and the pending end of a lesson. */
  supersedeNarration(): void;
  stopTts(reason: "superseded"): unknown;
  /** True while a task is acting in another app. */
  isRunLive(): boolean;
  /** `keepAct` leaves the pointer of a task that is acting. */
  clearOverlays(how: { keepAct: boolean }): void;
  discardTurnPrefetches(): void;
  /** Releases a file chooser that a request opened. */
  movedOnFromPickers(): unknown;
}

export function createBargeIn(deps: BargeInDeps): BargeIn {
  const { turn } = deps;
  return function bargeInNewTurn({ keepOverlay = false } = {}) {
    attempt(() => deps.noteHoldOverWork());
    turn.talkTurnGen += 1;
    turn.talkTurnId = randomUUID();
    attempt(() => turn.talkTurnAbort?.abort());
    // Made now, so that Stop also reaches a question whose words are still being heard.
    turn.talkTurnAbort = new AbortController();
    Object.assign(turn, emptyCapture());
    turn.ackLive = false;
    turn.stageHeld = false;
    turn.planOverviewSpoken = false;
    attempt(() => deps.resetScene());
    attempt(() => deps.supersedeNarration());
    attempt(() => deps.stopTts("superseded"));
    if (!keepOverlay) attempt(() => deps.clearOverlays({ keepAct: deps.isRunLive() }));
    attempt(() => deps.discardTurnPrefetches());
    attempt(() => deps.movedOnFromPickers());
  };
}
