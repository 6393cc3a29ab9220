import { expect, test } from "vitest";
import { claimsAction, dropActionClaims } from "./action-claims.ts";

test.each([
  "I’ve opened Settings for you.",
  "Sure, I'll send it now.",
  "Okay, I'm turning it off.",
  "On it!",
  "Done.",
  "Searching now.",
  "Opening Safari.",
  "I’ll pull up your calendar.",
  "I have turned on dark mode.",
])("%s claims an action", (sentence) => {
  expect(claimsAction(sentence, { lane: "chat" })).toBe(true);
});

test.each([
  "Click Share, then press Send.",
  "I've circled the Share button.",
  "Opening a file is easy.",
  "Searching works best with two words.",
  "Click on it.",
  "The file was saved yesterday.",
  "I can open it if you like.",
  "Shall I open it?",
  "When you are done, press Save.",
  "Let me open with an example.",
  "Let me save you some time: the answer is 42.",
  "Let me close the triangle with a third side.",
  "I’ll send the ray from the lamp to the mirror.",
  "Let me turn it on its head.",
])("%s claims none", (sentence) => {
  expect(claimsAction(sentence, { lane: "chat" })).toBe(false);
});

test("a lesson may say “Done.”, and an answer without claims keeps its layout", () => {
  const text = "Add both.\n\nDone.";
  expect(dropActionClaims(` ${text} `, { lane: "teach" })).toEqual({ text, dropped: false });
  expect(dropActionClaims(text, { lane: "point" })).toEqual({ text: "Add both.", dropped: true });
});
