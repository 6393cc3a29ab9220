/*
 * Pins exact fingerprints, so a change to the hash or its text preparation shows up.
 */
import { expect, test } from "vitest";
import { stepFingerprint } from "./replay.ts";

test("a step's fingerprint is the same on every computer", () => {
  expect(stepFingerprint({ title: " Open ", targetLabel: "FILE" })).toBe("5dbd8fee");
  // No title and no label leave just "|", character code 124, which is 7c padded to eight digits.
  expect(stepFingerprint({ title: "" })).toBe("0000007c");
});
