import { expect, test } from "vitest";
import {
  extractLeadingLang,
  extractTrailingPoint,
  extractTrailingTask,
  stripLangTags,
  withoutTrailingTask,
} from "./index.ts";

test.each([
  { text: " [LANG:es] Hola", lang: "es", rest: " Hola" },
  { text: "[lang: pt-BR ]Olá", lang: "pt-BR", rest: "Olá" },
  { text: "[LANG:?!]Hello", lang: null, rest: "Hello" },
  { text: "Hello [LANG:es]", lang: null, rest: "Hello [LANG:es]" },
])("the language of $text", ({ text, lang, rest }) => {
  expect(extractLeadingLang(text)).toEqual({ lang, rest });
});

test("a language tag inside a line is taken out", () => {
  expect(stripLangTags("One[LANG:fr] deux")).toBe("One deux");
});

test.each([
  {
    said: "wrapped on the last line",
    reply: "Sure.\n**[TASK: book a room]**\n",
    task: "book a room",
    words: "Sure.",
  },
  {
    said: "alone in a closing fence",
    reply: "Sure.\n```text\n[TASK:book it]\n```",
    task: "book it",
    words: "Sure.",
  },
  {
    said: "at the end of a sentence's line",
    reply: "I'll do it `[task:book it]`",
    task: "book it",
    words: "I'll do it",
  },
  {
    said: "with a short line after it",
    reply: "Sure.\n[TASK:book it]\nOne moment.",
    task: "book it",
    words: "Sure. One moment.",
  },
  {
    said: "with a closing fence after it",
    reply: "```\nls\n```\n[TASK:list]\n```",
    task: "list",
    words: "```\nls\n```",
  },
  {
    said: "with more than a line after it",
    reply: "[TASK:book it]\nOne.\nTwo.",
    task: null,
    words: "One.\nTwo.",
  },
  {
    said: "inside a sentence",
    reply: "Say [TASK:x] to start.",
    task: null,
    words: "Say to start.",
  },
  {
    said: "that holds a long letter",
    reply: `Sure.\n[TASK:send ${"word ".repeat(999)}now]`,
    task: `send ${"word ".repeat(999)}now`,
    words: "Sure.",
  },
  { said: "nowhere", reply: "Just words.", task: null, words: "Just words." },
])("a task tag $said", ({ reply, task, words }) => {
  expect(extractTrailingTask(reply)?.text ?? null).toBe(task);
  expect(withoutTrailingTask(reply)).toBe(words);
});

test("a note's closing point becomes its beat", () => {
  expect(extractTrailingPoint("Press it. [POINT:10,20:Send] ")).toEqual({
    kind: "point",
    x: 10,
    y: 20,
    label: "Send",
  });
  expect(extractTrailingPoint("[POINT:10,20:Send] Press it.")).toBeNull();
});
