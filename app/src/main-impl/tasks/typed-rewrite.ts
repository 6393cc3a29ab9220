/**
 * NAME     typed-rewrite: changes the selected text for a typed question
 * PURPOSE  "Make this shorter" does the same, whether it is said or typed.
 * SCOPE    createTypedRewrite, for rewrite.ts
 */
import type { Question } from "#main/moxel/question/question.ts";
import { createRewrite, type RewriteDeps } from "#main/moxel/routing/turn/rewrite-turn.ts";
import type { Clock } from "#main/shared/clock.ts";
import { selectionFor } from "../talk/selected-text.ts";
import type { Talk } from "../talk/contract.ts";

interface Deps {
  rewrite: RewriteDeps;
  clock: Pick<Clock, "now">;
  talk: Pick<Talk, "armTurn" | "turn" | "sayTurnLine">;
  /** Answers the question. `isShown`: on the screen, too, for a text that is not typed. */
  reply: (text: string, question: Question, isShown: boolean) => void;
  tellFailure: (error: unknown) => void;
}

/** Resolves false if no text is selected that the words may be meant to change, or the model says that they aren't. */
export function createTypedRewrite({ clock, talk, reply, ...deps }: Deps) {
  return async function typedRewrite(question: Question): Promise<boolean> {
    const { signal, work } = question;
    let said: string[] | null = [];
    let failure: unknown = null;
    const { isRewriteCandidate, step } = createRewrite({
      ...deps.rewrite,
      showAnswer: () => {},
      // A rewrite that could not be typed is read out after the reply.
      sayTurnLine(line, lang) {
        if (said) said.push(line);
        else talk.sayTurnLine(line, lang);
      },
      tellFailure: (error) => void (failure = error),
    });
    const { candidate, intent } = await selectionFor(question, isRewriteCandidate);
    if (!candidate || signal.aborted) return false;

    talk.armTurn(question);
    const { talkTurnGen: gen } = talk.turn;
    const now = clock.now();
    const handled = await step({
      question,
      isIncomplete: false,
      isStale: () => gen !== talk.turn.talkTurnGen,
      heldSince: now,
      releasedAt: now,
      durationMs: 0,
      overApp: work?.app ?? null,
      app: work?.app ?? "",
      scene: null,
      regionBox: null,
      logTurn: null,
      verdict: intent,
      candidate,
    });
    const text = said.join(" ");
    said = null;
    if (!handled || signal.aborted) return false; // the lane ends a question that was stopped
    if (failure) deps.tellFailure(failure);
    else reply(text, question, handled.reason !== "typing");
    return true;
  };
}
