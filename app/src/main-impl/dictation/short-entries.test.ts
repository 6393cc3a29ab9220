import { expect, test } from "vitest";
import { dictateInto } from "#dev/test-kit/dictating.ts";

// The recogniser gives all of them a full stop.
test.each([
  "020 7946 0123",
  "+49 89 1234567",
  "14 March 1985",
  "12 High Street",
  "Salt Lake City",
  "Maria del Carmen Lopez",
  "Invoice March 2025",
  "Lunch with Anna",
])("an entry in a one-line field has none: %s", async (entry) => {
  const it = dictateInto("|", { role: "AXTextField" });
  await it.hold(entry);
  expect(it.text()).toBe(entry);
});

test.each([
  "I am on my way",
  "I am on the A1",
  "Ich bin um 8 da",
  "Der Hund hat Hunger",
  "Best pizza near me",
])("a short sentence in a one-line field keeps it: %s", async (sentence) => {
  const it = dictateInto("|", { role: "AXTextField" });
  await it.hold(sentence);
  expect(it.text()).toBe(`${sentence}.`);
});
