import { expect, test } from "vitest";
import { planLineForSpeech } from "./roadmap.ts";

test.each([
  ["1. Press Share {n12}.", "guide", "Press Share."],
  ["3.14 is pi", "teach", "3.14 is pi"],
  ["2) {n3}", "guide", ""],
] as const)("the plan line %j of a %s is spoken as %j", (line, kind, spoken) => {
  expect(planLineForSpeech(line, kind)).toBe(spoken);
});
