import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import type { RewriteDeps } from "#main/moxel/routing/turn/rewrite-turn.ts";
import type { CommitResult } from "#main/moxel/talk/talk-mode/types.ts";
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

/** Resolves to the replies. `replacement`: what the model makes of the text. Null if the user stops it. */
async function makeShorter(replacement: string | null) {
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
  const rewrite: Partial<RewriteDeps> = {
    heldOverWork: () => false,
    async answerTurn() {
      if (replacement === null) questions.stop(question);
      const raw = JSON.stringify({ kind: "rewrite", replacement, say: "" });
      return replacement === null ? null : ({ raw } as Partial<CommitResult> as CommitResult);
    },
    tellActingOff: () => false,
    copies: { begin() {}, offer: () => false },
    deliveries: { begin() {} },
    languageOf: () => "en",
    sendVoiceTask() {},
  };
  const replies: unknown[] = [];
  const typedRewrite = createTypedRewrite({
    clock,
    rewrite: rewrite as RewriteDeps,
    talk: { turn: createTurnState(), armTurn() {}, sayTurnLine() {} },
    reply: (text, _question, isShown) => replies.push({ text, isShown }),
    tellFailure: () => replies.push("failure"),
  });
  return { isHandled: await typedRewrite(question), replies };
}

test.each([
  { what: "a text that is typed", replacement: "It’s late.", text: /^On it/, isShown: false },
  { what: "one that can't be typed", replacement: "It’s\nlate.", text: /late\.$/, isShown: true },
])("$what is replied to, and shown if it stands nowhere else", async (change) => {
  const { replacement, isShown } = change;
  const text: unknown = expect.stringMatching(change.text);
  expect(await makeShorter(replacement)).toEqual({
    isHandled: true,
    replies: [{ text, isShown }],
  });
});

test("a change that the user stops is left to the lane, which ends the question", async () => {
  expect(await makeShorter(null)).toEqual({ isHandled: false, replies: [] });
});
