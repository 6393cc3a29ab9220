import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import { abortError } from "#main/providers/human-error.ts";
import { createTurnAnswerer } from "./answer-turn.ts";
import type { TalkEngine } from "./talk-mode/types.ts";
import { createTurnState } from "./turn-state.ts";

test.each([
  { how: "asks again before it is answered", asksAgain: true, givenBack: 1 },
  { how: "stops it", asksAgain: false, givenBack: 0 },
])("when the user $how, the question's files are given back $givenBack times", async (row) => {
  const turn = createTurnState();
  const questions = createQuestions(createTestClock());
  questions.onBegin(({ signal }) => void (turn.talkTurnSignal = signal));
  questions.begin(questions.open({ by: "keys" }));
  const giveBackAttached = vi.fn();
  const commit = async () => {
    if (row.asksAgain) turn.talkTurnGen += 1;
    throw abortError();
  };
  const { answerTurn, cancelTurn } = createTurnAnswerer({
    turn,
    questions,
    giveBackAttached,
    engine: { commit } as Partial<TalkEngine> as TalkEngine,
    view: { settle: async () => ({ scene: null, ledger: null }) },
    async attachedFor() {
      if (!row.asksAgain) cancelTurn();
      return "lease";
    },
    systemInput: () => ({}),
    splits: () => ({}),
    afterPlan: () => null,
    endUnanswered() {},
  });
  expect(await answerTurn("When does it end?", { intent: "general" })).toBeNull();
  expect(giveBackAttached).toHaveBeenCalledTimes(row.givenBack);
});

test("a question that is cut off stops waiting for its file at once", async () => {
  const turn = createTurnState();
  const questions = createQuestions(createTestClock());
  questions.onBegin(({ signal }) => void (turn.talkTurnSignal = signal));
  questions.begin(questions.open({ by: "keys" }));
  const giveBackAttached = vi.fn();
  const { answerTurn, cancelTurn } = createTurnAnswerer({
    turn,
    questions,
    giveBackAttached,
    engine: {} as TalkEngine,
    view: { settle: async () => ({ scene: null, ledger: null }) },
    attachedFor() {
      turn.talkTurnGen += 1; // the user asks again
      setImmediate(cancelTurn);
      return new Promise(() => {}); // a slow file
    },
    systemInput: () => ({}),
    splits: () => ({}),
    afterPlan: () => null,
    endUnanswered() {},
  });
  expect(await answerTurn("When does it end?", { intent: "general" })).toBeNull();
  expect(giveBackAttached).toHaveBeenCalledOnce();
});
