import { expect, test } from "vitest";
import { asksToStopListening } from "./small-words.ts";

test.each([
  ["Stop listening.", true],
  ["OK, thanks Moxel. Please turn the microphone off now.", true],
  ["Arrête d’écouter, s’il te plaît.", true],
  ["Hör bitte nicht mehr zu.", true],
  ["你好", false],
  ["How do I turn off the microphone?", false],
  ["Why did he stop listening to the radio?", false],
  ["End the conversation with Anna politely.", false],
])("“%s”: %s", (words, ends) => {
  expect(asksToStopListening(words)).toBe(ends);
});
