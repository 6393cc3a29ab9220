import { expect, test } from "vitest";
import { resolveVideoOptions, wordLanguages } from "./index.ts";

test.each([
  ["subtitle it in German", "de"],
  ["subtitle my talk in Japanese", "ja"],
  ["edit the video and caption it in Spanish", "es"],
  ["add captions to my interview in French", "fr"],
  ["subtitles for the video in Italian", "it"],
])("“%s” names the language of the captions, not the one that is spoken", (words, language) => {
  expect(wordLanguages(words)).toEqual({ spoken: null, captions: [language] });
});

test.each([
  ["put English subtitles on this French video", "en"],
  ["the video is in Portuguese, make English captions", "en"],
  ["edit this with Hindi captions", "hi"],
])("“%s” translates the captions in the picture", (words, language) => {
  expect(resolveVideoOptions(words).burnLang).toBe(language);
});
