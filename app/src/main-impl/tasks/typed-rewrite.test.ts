import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import type { RewriteDeps } from "#main/moxel/routing/turn/rewrite-turn.ts";
import { createTurnState } from "#main/moxel/talk/turn-state.ts";
import type { AxSelection } from "#main/screen/ax/reader/types.ts";
import { createTypedRewrite } from "./typed-rewrite.ts";

const SELECTED: AxSelection = {
  available: true,
  granted: true,
  app: "com.test.mail",
  pid: 70,
  role: "AXTextArea",
  text: "The parcel is going to be rather late.",
  field: { id: "body", frame: null, window: null },
  truncated: false,
  secure: false,
  source: "selected-text",
};

test("a change that the user stops is left to the lane, which ends the question", async () => {
  const clock = createTestClock();
  const questions = createQuestions(clock);
  const question = questions.open({
    by: "typing",
    words: "Make this shorter",
    work: {
      app: SELECTED.app,
      pid: 70,
      display: {} as never,
      cursor: { x: 0, y: 0 },
      scene: Promise.resolve(null),
      selection: Promise.resolve(SELECTED),
    },
  });
  const seen: string[] = [];
  const rewrite: Partial<RewriteDeps> = {
    heldOverWork: () => false,
    async answerTurn() {
      seen.push("asked");
      questions.stop(question);
      return null;
    },
  };
  const typedRewrite = createTypedRewrite({
    clock,
    rewrite: rewrite as RewriteDeps,
    talk: { turn: createTurnState(), armTurn() {}, sayTurnLine() {} },
    reply: (text) => seen.push(`reply ${text}`),
    tellFailure: () => seen.push("failure"),
  });
  expect([await typedRewrite(question), seen]).toEqual([false, ["asked"]]);
});
