import { expect, test } from "vitest";
import { isStopDuringRun } from "./index.ts";

test.each([
  "How do I cancel my subscription?",
  "Can I cancel the booking for free?",
  "Where do I cancel my Netflix?",
  "Did they cancel the meeting?",
  "What does the stop button do?",
  "Remind me to cancel my gym membership",
])("“%s” lets a running task go on", (words) => {
  expect(isStopDuringRun(words)).toBe(false);
});
