import { expect, test } from "vitest";
import { answerFor } from "./answers.ts";

test.each([
  ["अच्छा, शुरू करो", "yes"], // as "achha, shuru karo"
  ["शुरू कीजिये", "yes"], // as "shuru kijiye"
  ["नहीं चाहिए", "no"], // as "nahi chahiye"
  ["Not right now.", "no"], // as "No, not right now."
])("“%s” answers the question whether to start an edit: %s", (words, answer) => {
  expect(answerFor("start", words, { named: false })).toBe(answer);
});
