import { expect, test } from "vitest";
import { detectLanguage, LanguageSession, LONG_UTTERANCE_MS } from "./language-session.ts";

test.each([
  { text: "東京 this is a test", language: "zh" },
  { text: "東 is the word that I have", language: "en" },
  { text: "今日は会議があります", language: "ja" },
  { text: "会议在周一の", language: "zh" },
  { text: "안녕하세요", language: "ko" },
  { text: "Привет, мир", language: "ru" },
  { text: "Привіт, світе", language: "uk" },
  { text: "यह किताब है", language: "hi" },
  { text: "माझी शाळा", language: "mr" },
  { text: "तो घरी आहे।", language: "mr" },
  { text: "आहे है", language: "hi" },
  { text: "तू येतोस का?", language: "hi" },
  { text: "नमस्ते", language: "hi" },
  { text: "the cat, that. dog", language: "en" },
  { text: "the the the dog", language: null },
  { text: "the and", language: null },
  { text: "(the dog that.. ran", language: null },
  { text: "det som jeg", language: "no" },
  { text: "yang dan itu", language: "id" },
  { text: "por como aqui", language: "es" },
  { text: "bir gibi een van", language: "tr" },
  { text: " ", language: null },
])("“$text” is $language", ({ text, language }) => {
  expect(detectLanguage(text)).toBe(language);
});

type Heard = [code: string, ms?: number];

test.each<{ said: string; heard: Heard[]; language: string | null; confidence: number }>([
  { said: "one short utterance is not enough", heard: [["fr"]], language: null, confidence: 1 },
  {
    said: "two short utterances are enough",
    heard: [["fr-CA"], ["fr"]],
    language: "fr",
    confidence: 2,
  },
  {
    said: "one long utterance is enough",
    heard: [["fr", LONG_UTTERANCE_MS]],
    language: "fr",
    confidence: 2,
  },
  {
    said: "another language lowers the confidence",
    heard: [["fr", 3000], ["fr", 3000], ["fr"], ["de"], ["de"], ["de"], ["de"]],
    language: null,
    confidence: 1,
  },
  {
    said: "another language eventually replaces the held one",
    heard: [["fr", 3000], ["fr", 3000], ["fr"], ["de"], ["de"], ["de"], ["de"], ["de"], ["de"]],
    language: "de",
    confidence: 2,
  },
  {
    said: "a long utterance replaces it at once",
    heard: [
      ["fr", 9000],
      ["fr", 9000],
      ["de", 9000],
    ],
    language: "de",
    confidence: 2,
  },
])("detected: $said", ({ heard, language, confidence }) => {
  const session = new LanguageSession();
  for (const [code, ms] of heard) session.observeDetected(code, ms);
  expect([session.resolve("auto"), session.confidence]).toEqual([language, confidence]);
  expect(session.resolve("es")).toBe("es");
});

test("ignores an invalid language code", () => {
  const session = new LanguageSession();
  for (const code of ["fr", "fr", "fr", "fr"]) session.observeDetected(code);
  for (const code of ["xx", "", null, "not a code"]) session.observeDetected(code, 9000);
  expect([session.detected, session.shouldReeval()]).toEqual(["fr", false]);
  session.observeDetected("fr");
  expect(session.shouldReeval()).toBe(true);
});

test("guesses from the text when the recogniser detects no language", () => {
  const session = new LanguageSession();
  const say = (text: string, ms?: number) => {
    session.update(text, ms);
    return [session.resolve(), session.confidence];
  };
  expect(say("das ist der Hund")).toEqual([null, 1]);
  expect(say("Hund")).toEqual([null, 1]);
  expect(say("und das ist die Katze")).toEqual(["de", 2]);
  expect(say("the dog and the cat")).toEqual(["de", 2]);
  expect(say("the dog and the cat", LONG_UTTERANCE_MS)).toEqual(["en", 4]);
  expect(say("the dog and the cat", LONG_UTTERANCE_MS)).toEqual(["en", 5]);
  session.reset();
  expect([session.detected, session.shouldReeval()]).toEqual([null, false]);
});
