/**
 * NAME     conversation-ask: the model call of a conversational turn
 * PURPOSE  What is said hands-free is answered with the same facts as a question that is asked in another way.
 * SCOPE    createConversationAsk
 * NOTES    The model may be asked before the user has finished. Words that were guessed wrong are no question.
 */
import type { Question, ReplyLanguage, UserFacts, Work } from "#main/moxel/question/question.ts";
import type { Questions } from "#main/moxel/question/questions.ts";
import type { ProviderHandle } from "#main/providers/index.ts";
import { streamKnownFields } from "#main/providers/unknown-field.ts";
import type { TurnResult } from "#main/speech/stt-session.ts";
import type { AskRequest } from "./loop.ts";

const MAX_TOKENS = 400;

interface Deps {
  questions: Questions;
  /** Called for every turn, so that changed settings apply at once. */
  provider: () => Pick<ProviderHandle, "stream">;
  replyLanguage: (meta?: TurnResult) => ReplyLanguage | null;
  /** What the user is working on. */
  work: () => Work;
  userFacts: (question: Question) => Promise<UserFacts>;
  /** Called when the question is over, answered or not. */
  questionEnded: (question: Question) => void;
}

export interface ConversationAsk {
  ask: (request: AskRequest) => Promise<string>;
  /** Call when the reply to these words starts. They replace the question before them. */
  replyStarted: (reply: { turnId: string; userText: string }) => Question;
}

export function createConversationAsk(deps: Deps): ConversationAsk {
  const { questions } = deps;
  let latest: Question | null = null;
  let isAsked = false;

  function questionOf(id: string, words: string): Question {
    const isLonger = isAsked && latest?.words !== words; // the user has gone on with it after a pause
    if (latest?.id !== id || latest.signal.aborted || isLonger) {
      latest = questions.open({ by: "hands-free", id, work: deps.work() });
      isAsked = false;
    }
    latest.words = words;
    return latest;
  }

  /** Nobody has heard the answer to half a question. */
  function forgetAnswer({ id, words }: Question): void {
    for (const exchange of questions.exchanges())
      if (exchange.id === id && exchange.words === words) exchange.written = "";
  }

  async function answer(
    question: Question,
    { text, turnId, signal, onDelta, meta }: AskRequest,
  ): Promise<string> {
    const replyLanguage = deps.replyLanguage(meta);
    question.replyLanguage = replyLanguage;
    const history = questions.history({ plain: true });
    const exchange = questions.answering(question);
    signal.addEventListener("abort", () => {
      if (question === latest && !isAsked) exchange.written = "";
    });
    question.user = await deps.userFacts(question);
    signal.throwIfAborted();
    const answered = streamKnownFields(deps.provider(), {
      prompt: {
        id: "talk.conversation",
        input: { words: text, ...question.user, ...(replyLanguage && { replyLanguage }) },
        history,
      },
      feature: "moxel",
      meterFeature: "conversation",
      turnId,
      maxTokens: MAX_TOKENS,
      effort: "medium", // with less, the model does not think and gets arithmetic wrong
      signal: AbortSignal.any([signal, question.signal]),
      onToken(piece) {
        if (signal.aborted || question.signal.aborted) return;
        exchange.written += piece;
        onDelta(piece);
      },
    });
    // Stopped, or replaced by a question that was asked in another way: no failure to tell of.
    return answered.catch((error: unknown) =>
      question.signal.aborted ? "" : Promise.reject(error),
    );
  }

  return {
    replyStarted({ turnId, userText }) {
      const before = questions.current();
      const question = questionOf(turnId, userText);
      if (before?.id === turnId && before !== question) forgetAnswer(before);
      questions.begin(question);
      isAsked = true;
      return question;
    },
    async ask(request) {
      const question = questionOf(request.turnId, request.text);
      try {
        return await answer(question, request);
      } finally {
        deps.questionEnded(question);
      }
    },
  };
}
