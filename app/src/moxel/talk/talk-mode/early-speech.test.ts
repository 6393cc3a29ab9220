import { expect, test } from "vitest";
import {
  earlySentence,
  extractStreamedShapeBeats,
  restAfterLead,
  splitNarrateSentences,
} from "./early-speech.ts";

// "|" marks where the text is expected to be split.
test.each([
  "Use a fruit, e.g. an apple, as in fig. 3 here.",
  "Pi is 3.14 or 3. 14 roughly.",
  "Press K.|Then wait.",
  "Open it.|iPhone shows a list.",
  "Ask J. R. R. Tolkien or the U.S. Navy.",
  "It was No. 5 for Apple Inc. in Dec. 2026.|Is it?|No.|It isn't.",
  "Die Frist endet am 12. Dezember.|Im 3. Quartal sind es 5.|Das ist gut.",
  "Fristen er den 12. december.|Du har 2 dage.",
  "Well... maybe not...|Try it!!|now?|Yes",
  "यह जून है।|गर्मी है।",
])("splits %s", (marked) => {
  expect(splitNarrateSentences(` ${marked.replaceAll("|", " \n")} `)).toEqual(marked.split("|"));
});

test.each([
  "La capital de EE. UU. es Washington.",
  "Usa una fruta, p. ej. una manzana.",
  "Prenez un fruit, p. ex. une pomme.",
  "Äpfel, Birnen usw. sind Obst.",
  "Köln wurde 50 v. Chr. gegründet.",
  "Friedrich II. war König von Preußen.",
  "Das kostet 5 Euro inkl. Versand.",
  "It takes 5 min. and costs nothing.",
  "That's Samuel L. Jackson in the picture.",
  "The bill was signed by George W. Bush in 2001.",
  "C'est M. Dupont qui a signé.",
])("says “%s” without a pause at its abbreviation", (sentence) => {
  expect(splitNarrateSentences(sentence)).toEqual([sentence]);
  expect(earlySentence(`${sentence} A`, "general")).toMatchObject({ text: sentence });
});

test("splits Chinese and Japanese, which have no spaces, but not within a quote", () => {
  const sentences = ["六月です。", "「暑い。」と言った。", "なぜ！？", "夏だ"];
  expect(splitNarrateSentences(sentences.join(""))).toEqual(sentences);
});

test.each([
  ["[LANG:e", null],
  ["[LANG:en]That is a bar chart. ", null],
  ["[LANG:en]That is a bar chart. I", { text: "That is a bar chart.", lang: "en" }],
  ["It is by J. K", null],
  ["Sure. That is it", false],
  ["[LANG:en]\n```moxel", false],
  ["You have two options: 1. Leave", false],
  ["You have two options. - Leave", false],
  ["That is **the** one. It", false],
  ["I'll open Safari now. It", false],
  ["这是一张柱状图。", null],
  ["这是一张柱状图。它", { text: "这是一张柱状图。", lang: null }],
  ["はい。「本当！？」と", false],
])("the early sentence of %j is %j", (buffer, verdict) => {
  expect(earlySentence(buffer, "general")).toEqual(verdict);
});

test("a lesson says nothing early", () => {
  expect(earlySentence("That is a bar chart. I", "teach-draw")).toBe(false);
});

test.each([
  ["One  two.\nThree.", "One two.", "Three."],
  ["One two.", "One two.", ""],
  ["one two. Three.", "One two.", null],
  ["One", "One two.", null],
  ["One", " ", null],
])("the rest of %j after %j is %j", (visible, lead, rest) => {
  expect(restAfterLead(visible, lead)).toBe(rest);
});

test.each([
  { name: "an unfinished line", text: "```moxel\n[NARRATE:a]\n[NARRATE:b]", count: 1 },
  {
    name: "a fence that closes the last line",
    text: "```MOXEL \r\n[NARRATE:a]```\n[NARRATE:b]\n",
    count: 1,
  },
  { name: "another kind of block", text: "```js\n[NARRATE:a]\n", count: 0 },
  {
    name: "two opening steps",
    text: "```moxel\n[STEP]\n[STEP]\n[NARRATE:a]\n",
    count: 0,
    sawStep: true,
  },
])("streams $count beats with $name", ({ text, count, sawStep = false }) => {
  expect(extractStreamedShapeBeats(text)).toMatchObject({ beats: { length: count }, sawStep });
});
