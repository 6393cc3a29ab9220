/**
 * NAME     contract: typed questions and their answers
 * PURPOSE  Every place that takes typed text sends it to one answer lane.
 * SCOPE    Types only; the `answer` feature.
 */
import type { TypedFolderAsk } from "#main/answer/folder-ask.ts";
import type { AnswerLane, OnAnswer, TypedTurnParts } from "#main/answer/lane.ts";
import type { AttachedDocument } from "#main/knowledge/choose/documents.ts";
import type { Question } from "#main/moxel/question/question.ts";
import type { Parts } from "../core/parts.ts";

export interface Answer {
  /** Call when a question box opens. The next question is about the app that the user is in now. */
  readonly boxOpened: () => void;
  /** Routes typed text: it stops a walkthrough, or becomes a question. `queued` is the record of one that had to wait. */
  readonly askTyped: (words: string, queued?: Question) => Promise<unknown> | undefined;
  /** Call when a question is queued, and pass the result on when it is asked. */
  readonly recordTyped: (words: string) => Question;
  readonly answerLane: AnswerLane;
  readonly onAnswer: OnAnswer;
  /** The steps of a typed turn that other features supply. */
  readonly typedParts: Parts<Partial<TypedTurnParts>>;
  readonly parts: Parts<AnswerParts>;
}

export interface AnswerParts {
  /** Stops the walkthrough on screen if the text asks for that. Returns true if it did. */
  stopWalk: (words: string) => boolean;
  /**
   * Offers typed words to the card that asks something. Null if they don't answer it. Resolves to null if they did, but
   * also ask for something. `typedSince`: when the first letter was typed.
   */
  answerCard: (words: string, typedSince: number) => Promise<object | null> | null;
  /** The attached documents that go along with a question. */
  attachedFor: (question: Question) => Promise<readonly AttachedDocument[]>;
  /** Call when a question is over, answered or not. */
  questionEnded: (question: Question) => void;
  /** Handles questions about a folder. A newer question cancels the read. */
  folderAsk?: TypedFolderAsk;
}
