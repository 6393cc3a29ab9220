import { expect, test } from "vitest";
import { isBrakeDuringRun, isStopDuringRun } from "./index.ts";

/** In the languages that Moxel speaks himself, and in which he takes tasks. */
test.each([
  ["en", "Hands off!"],
  ["en", "Let go!"],
  ["en", "Get off my mouse!"],
  ["en", "Kill it!"],
  ["es", "¡Para!"],
  ["es", "Detente"],
  ["es", "Déjalo"],
  ["fr", "Arrête !"],
  ["fr", "Non, attends !"],
  ["it", "Fermati!"],
  ["pt", "Pare!"],
  ["ja", "やめて"],
  ["ja", "いや、待って"],
  ["zh", "停下"],
])("a running task ends at a stop in %s: %s", (_language, words) => {
  expect(isStopDuringRun(words) || isBrakeDuringRun(words)).toBe(true);
});

test.each(["Brich ab", "别做了", "Cancel"])(
  "“%s” ends a task even while its card asks",
  (words) => {
    expect(isStopDuringRun(words)).toBe(true);
  },
);
