/**
 * NAME     answer-turn: commits a question to the engine
 * PURPOSE  Every caller gets the same screen context, cancellation and clean-up after a failure.
 * SCOPE    createTurnAnswerer, for the routing and for a question about a marked area
 */
import { raceAbort } from "#main/agents/cua/computer-loop/race-abort.ts";
import type { Question } from "#main/moxel/question/question.ts";
import type { Questions } from "#main/moxel/question/questions.ts";
import type { AxScene } from "#main/screen/ax/reader/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { CommitOptions, CommitResult, TalkEngine } from "./talk-mode/types.ts";
import type { TurnState } from "./turn-state.ts";
import type { TurnView } from "./turn-view.ts";

export interface TurnRoute extends Pick<
  CommitOptions,
  "intent" | "directive" | "asked" | "walk" | "quiet"
> {
  /** The words resume `walk`, so their subject is the app. */
  walkResume?: boolean | undefined;
}

/** A lesson that has been planned, and is not drawn yet. */
export interface PlannedLesson {
  question: Question;
  plan: string;
  walkResume: boolean;
}

export interface TurnAnswerer {
  /**
   * Waits for the turn's screenshot and scene read, then commits the question. Resolves null when the
   * turn was cancelled or superseded. Rejects with the provider's error, which the caller reports.
   */
  readonly answerTurn: (question: Question, route: TurnRoute) => Promise<CommitResult | null>;
  /** Aborts the answer to the current question, as Stop does. */
  readonly cancelTurn: () => void;
  readonly isAnswering: () => boolean;
}

interface Deps {
  turn: TurnState;
  questions: Pick<Questions, "current" | "stop">;
  engine: TalkEngine;
  view: Pick<TurnView, "settle">;
  /** Completes what the question tells of the user. Waits for attached documents that are still being read. */
  gatherFacts: (question: Question, scene: AxScene | null) => Promise<void>;
  /** Called when the question is over, answered or not. */
  questionEnded: (question: Question) => void;
  /** What the settings and the voice decide. */
  options: () => CommitOptions;
  afterPlan: (lesson: PlannedLesson) => ReturnType<NonNullable<CommitOptions["afterPlan"]>>;
  /** Ends the current turn on every surface when the engine's last event will not come. */
  endUnanswered: (why: "stopped" | "failed") => void;
}

export function createTurnAnswerer(deps: Deps): TurnAnswerer {
  const { turn, engine, questions } = deps;
  let answering: Question | null = null;

  async function commit(question: Question, route: TurnRoute) {
    const { signal } = question;
    const scene = await deps.view.settle(question);
    // A newer turn has its own open phase by now, which a commit would consume.
    signal.throwIfAborted();
    try {
      const facts = deps.gatherFacts(question, scene);
      await raceAbort(facts, signal, null); // the next question waits for a slow document instead
      signal.throwIfAborted();
      await facts;
      return await engine.commit(question, {
        ...route,
        ...deps.options(),
        axRead: scene,
        // A folder's content is not on the screen, so there is nothing to mark.
        noInk: question.given?.["folder"] !== undefined,
        afterPlan: (plan) => deps.afterPlan({ question, plan, walkResume: !!route.walkResume }),
      });
    } finally {
      attempt(() => deps.questionEnded(question));
    }
  }

  return {
    async answerTurn(question, route) {
      const gen = turn.talkTurnGen;
      if (!questions.current()) return null; // the account has changed
      answering = question;
      try {
        return await commit(question, route);
      } catch (error) {
        if (gen !== turn.talkTurnGen) return null;
        const { aborted } = question.signal;
        attempt(() => deps.endUnanswered(aborted ? "stopped" : "failed"));
        if (aborted) return null;
        throw error;
      } finally {
        if (answering === question) answering = null;
      }
    },
    cancelTurn: () => questions.stop(),
    isAnswering: () => answering?.signal.aborted === false,
  };
}
