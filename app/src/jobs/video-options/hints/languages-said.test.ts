import { expect, test } from "vitest";
import { wordLanguages } from "../index.ts";

test.each([
  ["I'm speaking Hindi, add English and German captions", "hi", ["en", "de"]],
  ["polish the sound and add captions", null, []],
  ["captions in Polish", null, ["pl"]],
  ["Mandarin subtitles", null, ["zh"]],
  ["captions in Bengali and Tagalog", null, ["bn", "tl"]],
  ["Bangla captions", null, ["bn"]],
  ["German captions, not English", null, ["de"]],
  ["edit the French interview", "fr", []],
])("%j name languages", (said, spoken, captions) => {
  expect(wordLanguages(said)).toEqual({ spoken, captions });
});

test.each([
  ["subtitle it in German", "de"],
  ["subtitle my talk in Japanese", "ja"],
  ["edit the video and caption it in Spanish", "es"],
  ["add captions to my interview in French", "fr"],
  ["subtitles for the video in Italian", "it"],
])("“%s” names the language of the captions, not the one that is spoken", (words, language) => {
  expect(wordLanguages(words)).toEqual({ spoken: null, captions: [language] });
});
