import { expect, test } from "vitest";
import { classifyFinal, fromLastTag, shortQuestion } from "./final-text.ts";

test.each([
  {
    reply: "I opened the note and typed the list. DONE: The list is in Notes.",
    kind: "done",
    text: "The list is in Notes.",
  },
  { reply: "Ready. DONE:", kind: "done", text: "Ready." },
  {
    reply: "QUESTION: Which one? I can say DONE: once I know.",
    kind: "question",
    text: "Which one? I can say DONE: once I know.",
  },
  { reply: "needs you: sign in first", kind: "needs-user", text: "sign in first" },
  { reply: "It reads done: yes.\nCANNOT : no such file", kind: "cannot", text: "no such file" },
  { reply: "The box says done: three.", kind: "done", text: "The box says done: three." },
  {
    reply: "DONE: The form is filled in.\n\n**NEEDS YOU:** Type your password.",
    kind: "needs-user",
    text: "Type your password.",
  },
  {
    reply: "I found two notes named Taxes. QUESTION: Which one should I use?",
    kind: "question",
    text: "Which one should I use?",
  },
  { reply: "Which folder?", kind: "question", text: "Which folder?" },
])("reads $reply", ({ reply, kind, text }) => {
  expect(classifyFinal(fromLastTag(reply))).toEqual({ kind, text });
});

test("a blank reply is no result", () => {
  expect(classifyFinal(fromLastTag(" \n"))).toBeNull();
});

test.each([
  { text: "Which  one?", max: 30, is: "Which one?" },
  {
    text: "I found two folders named Taxes. Which one should I use?",
    max: 30,
    is: "Which one should I use?",
  },
  { text: "Send it to Sam, Lee and Kim?", max: 20, is: "Send it to Sam…" },
  { text: "🦦🦦🦦🦦🦦🦦🦦🦦🦦🦦", max: 8, is: "🦦🦦🦦🦦🦦…" },
])("shortens $text to $max", ({ text, max, is }) => {
  expect(shortQuestion(text, max)).toBe(is);
});
