import { expect, test } from "vitest";
import { FirstRunResume } from "./resume.ts";

const NOW = 1_800_000_000_000;
const STEPS = ["welcome", "answers", "about", "keys"];
const DAY_MS = FirstRunResume.MAX_AGE_MS;

function storageWith(text: string | null) {
  return { getItem: () => text, setItem() {}, removeItem() {} };
}

test.each([
  { name: "continues within a day", step: "keys", ageMs: DAY_MS, signedIn: true, opensAt: 3 },
  { name: "forgets an older step", step: "keys", ageMs: DAY_MS + 1, signedIn: true, opensAt: 0 },
  { name: "bears a small clock change", step: "keys", ageMs: -60_000, signedIn: true, opensAt: 3 },
  { name: "distrusts the future", step: "keys", ageMs: -60_001, signedIn: true, opensAt: 0 },
  { name: "asks for an account first", step: "keys", ageMs: 0, signedIn: undefined, opensAt: 1 },
  { name: "ignores an unknown step", step: "tour", ageMs: 0, signedIn: true, opensAt: 0 },
])("$name", ({ step, ageMs, signedIn, opensAt }) => {
  const storage = storageWith(JSON.stringify({ step, at: NOW - ageMs }));
  expect(FirstRunResume.resumeIndex({ storage, steps: STEPS, now: NOW, signedIn })).toBe(opensAt);
});

test.each(["{", "[]", '{"step":"keys","at":"soon"}', null])(
  "starts over when the record is %s",
  (text) => expect(FirstRunResume.saved(storageWith(text), NOW)).toBeNull(),
);
