import { expect, test } from "vitest";
import { CARD_ACTIONS, type LaneCardKind } from "#main/editing/cards/actions.ts";
import type { QuestionKind } from "../context.ts";
import { answerFor } from "./answers.ts";

test.each<[LaneCardKind, QuestionKind]>([
  ["plan", "start"],
  ["budget", "budget"],
  ["confirm", "confirm"],
  ["import", "import"],
  ["export", "export"],
  ["carry-on", "carry-on"],
  ["organise", "organise"],
  ["story-price", "price"],
  ["storyboard", "storyboard"],
  ["proof", "proof"],
  ["proof-look", "proof-look"],
  ["proof-hand", "proof-hand"],
  ["broll", "broll"],
])("a button of the %s card, read aloud, answers its question", (card, kind) => {
  const answers = CARD_ACTIONS[card].map(({ label }) => answerFor(kind, label));
  expect(answers[0]).toBe("yes");
  expect(answers.slice(1).filter(Boolean)).toEqual(["no"]);
});

test.each([
  ["अच्छा, शुरू करो", "yes"], // as "achha, shuru karo"
  ["शुरू कीजिये", "yes"], // as "shuru kijiye"
  ["नहीं चाहिए", "no"], // as "nahi chahiye"
  ["Not right now.", "no"], // as "No, not right now."
])("“%s” answers the question whether to start an edit: %s", (words, answer) => {
  expect(answerFor("start", words, { named: false })).toBe(answer);
});
