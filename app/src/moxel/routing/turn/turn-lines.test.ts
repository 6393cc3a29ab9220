import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import { createTurnState } from "#main/moxel/talk/turn-state.ts";
import { createTurnLines, SELECTION_UNREAD_AGAIN_MS } from "./turn-lines.ts";

function setUp() {
  const clock = createTestClock();
  const turn = { ...createTurnState(), talkTurnSpoken: true };
  const shown: unknown[] = [];
  const staged = createTurnLines({
    turn,
    clock,
    questions: createQuestions(clock),
    showScene: ({ beats }) => shown.push(...beats.map((beat) => "text" in beat && beat.text)),
    acksFor: (_lang, lane) => (lane === "teach" ? ["A", "B"] : []),
    lineFor: () => "Unread",
  });
  return { ...staged, clock, turn, shown };
}

test("acknowledgements rotate, and skip small talk and unspoken turns", () => {
  const { stageAck, turn, shown } = setUp();
  stageAck("teach");
  stageAck("chat");
  stageAck("teach");
  turn.talkTurnSpoken = false;
  stageAck("teach");
  expect(shown).toEqual(["A", "B"]);
});

test("an unread selection is mentioned once for an app, until the interval has passed", async () => {
  const { stageSelectionUnread, clock } = setUp();
  const intent = { intent: "teach", confidence: 0.5, reason: "fallback" } as const;
  const mention = (app: string) => stageSelectionUnread({ intent, unread: true }, app);
  expect(["mail", "mail", "notes"].map(mention)).toEqual([true, false, true]);
  await clock.advance(SELECTION_UNREAD_AGAIN_MS);
  expect(mention("notes")).toBe(true);
});
