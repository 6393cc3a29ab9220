/**
 * NAME     contract: what the talk feature offers to the hold, the routing and the voice
 * PURPOSE  Every spoken turn starts, is answered and ends through one engine and one turn record.
 * SCOPE    Types only; `wire.ts` implements Talk.
 */
import type { BargeIn } from "#main/moxel/talk/barge-in.ts";
import type { CommitOptions, CommitResult, TalkEngine } from "#main/moxel/talk/talk-mode/types.ts";
import type { TurnState } from "#main/moxel/talk/turn-state.ts";

export interface Talk {
  readonly turn: TurnState;
  readonly engine: TalkEngine;
  /** Starts a new turn. Follow it with `openTurn`. */
  readonly bargeInNewTurn: BargeIn;
  /** Starts the screenshots, the scene read and the selection read, and pins the turn's display. */
  readonly openTurn: () => void;
  /** Decides the turn's language and whether it will be heard. `heard`: the utterance's language. */
  readonly armTurn: (heard?: string | null) => void;
  /**
   * Waits for the turn's screenshot and scene read, then commits the words. Resolves null when the
   * turn was cancelled or superseded. Rejects with the provider's error, which the caller reports.
   */
  readonly answerTurn: (
    transcript: string,
    route: Pick<CommitOptions, "intent" | "directive" | "source" | "asked" | "walk">,
  ) => Promise<CommitResult | null>;
  /** Shows "thinking" on the status band until speech starts or `releaseThinkingHold` is called. */
  readonly holdThinking: () => void;
  readonly releaseThinkingHold: () => void;
}
