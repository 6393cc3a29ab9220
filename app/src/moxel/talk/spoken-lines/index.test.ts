import { expect, test } from "vitest";
import { toSpeech } from "#main/tts/speech-text.ts";
import { fixedExpression } from "../expression/index.ts";
import { acksFor, ALL_FIXED_TEXTS, lineFor, SPOKEN_LINES } from "./index.ts";
import { registerLineMoods } from "./moods.ts";

test.each([
  ["ko", "teach"],
  ["en", "chat"],
  ["constructor", "point"],
  [null, "guide"],
])("language %s and intent %s have no acknowledgement", (lang, intent) => {
  expect(acksFor(lang, intent)).toEqual([]);
});

test("a caller cannot change the table through the list that it gets", () => {
  acksFor("en", "point").length = 0;
  expect(acksFor("en", "point")).toContain("Let me find it.");
});

test.each([
  ["taskStart", "en", "On it."],
  ["tasksOffActing", "es", null],
  ["taskStart", "toString", null],
  ["ack", "en", null],
  ["quiet", "en", null],
])("line %s in %s is %s", (name, lang, expected) => {
  expect(lineFor(name, lang)).toBe(expected);
});

test("greetings and acknowledgements may be cached, the running-edit line may not", () => {
  const lines = [
    SPOKEN_LINES.greetStartPc["de"]?.night[0],
    acksFor("hi", "guide")[0],
    lineFor("editStillRunning", "en"),
  ];
  expect(lines.map((line) => line && ALL_FIXED_TEXTS.has(line))).toEqual([true, true, false]);
});

test("Moxel greets in every language, although body language is read from English words", () => {
  registerLineMoods();
  const hellos = Object.values(SPOKEN_LINES.greetFirst).map((line) => fixedExpression(line));
  expect(new Set(hellos.map((it) => it?.sentences[0]?.gesture))).toEqual(new Set(["greet"]));
});

test("every fixed line is already speakable, so its cached audio can be found", () => {
  expect([...ALL_FIXED_TEXTS].filter((line) => toSpeech(line) !== line)).toEqual([]);
});
