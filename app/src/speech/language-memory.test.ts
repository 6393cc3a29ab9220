/*
 * Feeds short reports to a fresh memory and checks which language it settles on and which one it
 * gives a single turn.
 */
import { expect, test } from "vitest";
import { SpokenLanguage } from "./language-memory.ts";

/** Each report is "language ms", optionally followed by its source. */
function after(...reports: string[]): SpokenLanguage {
  // The prior is set in every case, yet the rows that expect null show that it never counts as
  // settled.
  const memory = new SpokenLanguage({ prior: "de-AT" });
  for (const [language, ms, source = "detected"] of reports.map((report) => report.split(" ")))
    memory.observe({ language, source, durationMs: Number(ms) });
  return memory;
}

// Two counted detections in a row settle a language. The 900 ms of "de" are ignored and leave the
// "fr" pair intact, while 1500 ms break it.
test.each([
  { reports: ["fr 800", "fr 800"], settled: null },
  { reports: ["fr-CA 3200"], settled: "fr" },
  { reports: ["fr 1500", "de 900", "fr 1500"], settled: "fr" },
  { reports: ["fr 1500", "de 1500", "fr 1500"], settled: null },
  { reports: ["es 4000", "en 1200"], settled: "es" },
  { reports: ["es 4000", "en 9000 assumed"], settled: "es" },
])("$reports settles $settled", ({ reports, settled }) => {
  expect(after(...reports).current()).toBe(settled);
});

test("trusts a turn's short detection only if it is the settled language", () => {
  const short = { language: "de", languageSource: "detected", durationMs: 800 };
  expect(after().turnLanguage(short)).toBeNull();
  expect(after("de 4000").turnLanguage(short)).toBe("de");
  expect(after("es 4000").turnLanguage({ ...short, durationMs: 1500 })).toBe("de");
});
