/*
 * Cancels a turn while its facts are still being gathered, and checks that `answerTurn` resolves
 * null and reports the question as ended once.
 */
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import { createTurnAnswerer } from "./answer-turn.ts";
import type { TalkEngine } from "./talk-mode/types.ts";
import { createTurnState } from "./turn-state.ts";

test("a question that is cut off stops waiting for its document at once, and is over", async () => {
  const turn = createTurnState();
  const questions = createQuestions(createTestClock());
  const question = questions.open({ by: "keys" });
  // Without a current question `answerTurn` returns null before `commit`, and `questionEnded`
  // would not be called.
  questions.begin(question);
  const questionEnded = vi.fn();
  const { answerTurn, cancelTurn } = createTurnAnswerer({
    turn,
    questions,
    questionEnded,
    engine: {} as TalkEngine,
    view: { settle: async () => null },
    gatherFacts() {
      // Runs after the pending promise callbacks, so the turn is already waiting on the promise
      // below, which never settles.
      setImmediate(cancelTurn);
      return new Promise(() => {}); // a slow file
    },
    options: () => ({}),
    afterPlan: () => null,
    endUnanswered() {},
  });
  expect(await answerTurn(question, { intent: "general" })).toBeNull();
  expect(questionEnded).toHaveBeenCalledExactlyOnceWith(question);
});
