/**
 * NAME     answer-turn: commits the current turn's words to the engine
 * PURPOSE  Every caller gets the same screen context, cancellation and clean-up after a failure.
 * SCOPE    createTurnAnswerer, for the routing and for a question about a marked area
 */
import { raceAbort } from "#main/agents/cua/computer-loop/race-abort.ts";
import { formatLedger } from "#main/moxel/grounding/scene-ledger/index.ts";
import type { Question } from "#main/moxel/question/question.ts";
import type { Questions } from "#main/moxel/question/questions.ts";
import type { AxScene } from "#main/screen/ax/reader/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { CommitOptions, CommitResult, TalkEngine } from "./talk-mode/types.ts";
import type { TurnState } from "./turn-state.ts";
import type { TurnView } from "./turn-view.ts";

export interface TurnRoute extends Pick<
  CommitOptions,
  "intent" | "directive" | "source" | "asked" | "walk" | "quiet"
> {
  /** The words resume `walk`, so their subject is the app. */
  walkResume?: boolean | undefined;
}

export interface TurnAnswerer {
  /**
   * Waits for the turn's screenshot and scene read, then commits the words. Resolves null when the
   * turn was cancelled or superseded. Rejects with the provider's error, which the caller reports.
   */
  readonly answerTurn: (transcript: string, route: TurnRoute) => Promise<CommitResult | null>;
  /** Aborts the answer to the current question, as Stop does. */
  readonly cancelTurn: () => void;
  /** The words that are being answered right now, or null. */
  readonly answeringWords: () => string | null;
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
  splits: () => Pick<CommitOptions, "planSplit" | "guideSplit">;
  afterPlan: (lesson: {
    transcript: string;
    plan: string;
    walkResume: boolean;
  }) => ReturnType<NonNullable<CommitOptions["afterPlan"]>>;
  /** Ends the current turn on every surface when the engine's last event will not come. */
  endUnanswered: (why: "stopped" | "failed") => void;
}

export function createTurnAnswerer(deps: Deps): TurnAnswerer {
  const { turn, engine, questions } = deps;
  let answering: { transcript: string; signal: AbortSignal } | null = null;

  async function commit(transcript: string, route: TurnRoute, question: Question) {
    const { signal } = question;
    const { scene, ledger } = await deps.view.settle();
    // A newer turn has its own open phase by now, which a commit would consume.
    signal.throwIfAborted();
    Object.assign(question, { words: transcript, given: route.source ?? null });
    try {
      const facts = deps.gatherFacts(question, scene);
      await raceAbort(facts, signal, null); // the next question waits for a slow document instead
      signal.throwIfAborted();
      await facts;
      return await engine.commit(transcript, {
        ...route,
        ...deps.splits(),
        signal,
        question,
        axRead: scene,
        ledger,
        sceneBlock: ledger ? formatLedger(ledger, { said: transcript }) : "",
        // A folder's content is not on the screen, so there is nothing to mark.
        noInk: route.source?.["folder"] !== undefined,
        afterPlan: (plan) => deps.afterPlan({ transcript, plan, walkResume: !!route.walkResume }),
      });
    } finally {
      attempt(() => deps.questionEnded(question));
    }
  }

  return {
    async answerTurn(transcript, route) {
      const gen = turn.talkTurnGen;
      const question = questions.current();
      if (!question) return null; // the account has changed
      const { signal } = question;
      const own = { transcript, signal };
      answering = own;
      try {
        return await commit(transcript, route, question);
      } catch (error) {
        if (gen !== turn.talkTurnGen) return null;
        const { aborted } = signal;
        attempt(() => deps.endUnanswered(aborted ? "stopped" : "failed"));
        if (aborted) return null;
        throw error;
      } finally {
        if (answering === own) answering = null;
      }
    },
    cancelTurn: () => questions.stop(),
    answeringWords: () => (answering && !answering.signal.aborted ? answering.transcript : null),
  };
}
