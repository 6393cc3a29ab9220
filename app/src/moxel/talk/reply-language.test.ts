import { expect, test } from "vitest";
import { LeadingLangGate, speakLanguage, turnReplyLanguage } from "./reply-language.ts";

test.each([
  { pin: "fr", heard: "de", expected: { language: "fr", source: "pin" } },
  { pin: "auto", heard: "pt-BR", expected: { language: "pt", source: "spoken" } },
  { pin: "cy", heard: "cy", expected: null },
])("pin $pin and speech in $heard give $expected.language", ({ pin, heard, expected }) => {
  expect(turnReplyLanguage({ pin, heard })).toEqual(expected);
});

test.each([
  ["es-419", "fr", "es"],
  ["cy", "fr-CA", "fr"],
  [null, "auto", "en"],
])("tag %s with fallback %s is voiced in %s", (tag, fallback, expected) => {
  expect(speakLanguage(tag, fallback)).toBe(expected);
});

// The last entry of `passed` is what the flush returns.
test.each([
  { deltas: ["[LA", "NG:es]", "Hola"], passed: ["", "", "Hola", ""], lang: "es" },
  { deltas: ["[LANG:en]", "\n\n", "Hi"], passed: ["", "", "Hi", ""], lang: "en" },
  { deltas: ["[1", "] First"], passed: ["[1", "] First", ""], lang: null },
  { deltas: ["[LANG:en][LA", "NG:es]Hola"], passed: ["", "Hola", ""], lang: "es" },
  { deltas: ["[LANG:de][LANG:]Hallo"], passed: ["Hallo", ""], lang: "de" },
  { deltas: [" ", "[LANG:es"], passed: ["", "", ""], lang: null },
  { deltas: ["See [", "1] and ["], passed: ["See ", "[1] and ", "["], lang: null },
  { deltas: ["Sure. [LANG", ":fr] Oui [LANG:e"], passed: ["Sure. ", " Oui ", ""], lang: null },
  { deltas: ["[LANG:no tag is this long"], passed: ["[LANG:no tag is this long", ""], lang: null },
  { deltas: ["[LANG:e", "\nHi"], passed: ["", "[LANG:e\nHi", ""], lang: null },
])("the gate passes $deltas as $passed", ({ deltas, passed, lang }) => {
  const gate = new LeadingLangGate();
  expect([...deltas.map((delta) => gate.push(delta)), gate.flush()]).toEqual(passed);
  expect([gate.lang, gate.decided]).toEqual([lang, true]);
});
