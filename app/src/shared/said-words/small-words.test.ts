import { expect, test } from "vitest";
import { answerTo, asksToStopListening, isPlainNo } from "./small-words.ts";

test.each([
  ["Stop listening.", true],
  ["OK, thanks Moxel. Please turn the microphone off now.", true],
  ["Arrête d’écouter, s’il te plaît.", true],
  ["Hör bitte nicht mehr zu.", true],
  ["Mach das Mikro aus.", true],
  ["Éteins le microphone", true],
  ["你好", false],
  ["How do I turn off the microphone?", false],
  ["Why did he stop listening to the radio?", false],
  ["End the conversation with Anna politely.", false],
])("“%s”: %s", (words, ends) => {
  expect(asksToStopListening(words)).toBe(ends);
});

test.each([
  ["delete", "No, keep it", true],
  ["delete", "Keep them, please", true],
  ["delete", "No, wait, leave them", true],
  ["delete", "Nein, behalt sie", true],
  ["delete", "Non, garde-les", true],
  ["delete", "No, consérvalo", true],
  ["delete", "Guárdalo", true],
  ["delete", "No, tienili", true],
  ["delete", "Não, guarda", true],
  ["delete", "nahi, rakho", true],
  ["delete", "いや、残しておいて", true],
  ["delete", "不要，留着", true],
  ["delete", "不要留着", false],
  ["close", "No, keep it", true],
  ["delete", "No, keep the first one", false],
  ["delete", "Nein, nicht behalten", false],
  ["delete", "Non, ne les garde pas", false],
  ["replace", "No, keep both", false],
  ["send", "Nein, behalt es als Entwurf", false],
  ["send", "Don’t send it", true],
  ["send", "Don’t send it to Bob", false],
])("asked to %s, “%s” leaves nothing more to do: %s", (verb, words, isPlain) => {
  expect(isPlainNo(words, { verb })).toBe(isPlain);
  expect(isPlain ? answerTo(words, { verb }) : "no").toBe("no");
});

test.each([
  ["Hallo Moxel, ja", "yes"],
  ["Hola Moxel, no", "no"],
  ["Moxel、はい", "yes"],
  ["Hello Moxel", null],
])("“%s” may begin with his name: %s", (words, expected) => {
  expect(answerTo(words)).toBe(expected);
});
