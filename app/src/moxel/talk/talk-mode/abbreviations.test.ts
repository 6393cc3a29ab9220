import { expect, test } from "vitest";
import { earlySentence, splitNarrateSentences } from "./early-speech.ts";

// Each of these is one sentence. Cut in two, it is said with a pause, and shown as two subtitles.
const ABBREVIATED = [
  "La capital de EE. UU. es Washington.",
  "Usa una fruta, p. ej. una manzana.",
  "Prenez un fruit, p. ex. une pomme.",
  "Äpfel, Birnen usw. sind Obst.",
  "Köln wurde 50 v. Chr. gegründet.",
  "Friedrich II. war König von Preußen.",
  "Das kostet 5 Euro inkl. Versand.",
  "It takes 5 min. and costs nothing.",
];
const NAMED = [
  "That's Samuel L. Jackson in the picture.",
  "The bill was signed by George W. Bush in 2001.",
  "C'est M. Dupont qui a signé.",
];

test.each([...ABBREVIATED, ...NAMED])("says “%s” in one go", (sentence) => {
  expect(splitNarrateSentences(sentence)).toEqual([sentence]);
  expect(earlySentence(`${sentence} A`, "general")).toMatchObject({ text: sentence });
});
