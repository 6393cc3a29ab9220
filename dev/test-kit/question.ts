/**
 * NAME     question: records of spoken questions
 * PURPOSE  What answers a question takes its record, which no hold has made in a test.
 * SCOPE    asked, stop; createTestBargeIn, for what a new question ends
 */
import type { SceneLedger } from "#main/moxel/grounding/scene-ledger/index.ts";
import type { Question } from "#main/moxel/question/question.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import { type BargeInDeps, createBargeIn } from "#main/moxel/talk/barge-in.ts";
import { createTurnState } from "#main/moxel/talk/turn-state.ts";
import { createTestClock } from "./clock.ts";

const questions = createQuestions(createTestClock());

/** `ledger`: the controls of the app in front. */
export function asked(words = "", ledger: SceneLedger | null = null): Question {
  const question = questions.open({ by: "keys", words });
  question.drawnOn.ledger = ledger;
  return question;
}

/** Aborts a question of `asked`. */
export const { stop } = questions;

const noop = () => {};

export const createTestBargeIn = (given: Partial<BargeInDeps>) =>
  createBargeIn({
    turn: createTurnState(),
    noteHoldOverWork: noop,
    resetScene: noop,
    supersedeNarration: noop,
    stopTts: noop,
    isRunLive: () => false,
    clearOverlays: noop,
    discardTurnPrefetches: noop,
    movedOnFromPickers: noop,
    ...given,
  });
