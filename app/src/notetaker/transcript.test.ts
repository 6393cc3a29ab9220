/*
 * Checks how Transcript orders, joins and labels turns, and what is left of a turn once it has
 * been evicted, corrected or cleared.
 */
import { expect, test } from "vitest";
import { Transcript } from "./transcript.ts";

test("formats turns in spoken order and joins one speaker's close fragments", () => {
  const transcript = new Transcript();
  const spoken = [
    ["them", 4000, "Yes."],
    ["you", 1000, " Ready? "],
    ["them", 8000, "Almost."],
    ["them", 12_000, "Now."],
    ["them", 16_001, "Go."],
    ["you", 17_000, "  "],
  ] as const;
  // Fragments join up to 4000 ms after the speaker's previous one: 8000 to 12 000 still joins, 12
  // 000 to 16 001 starts a new line. The blank turn is dropped.
  for (const [channel, startedAt, text] of spoken) transcript.add({ channel, startedAt, text });
  expect(transcript.formatWhole(new Map([["Them", "Ana"]]))).toBe(
    "Me: Ready?\nAna: Yes. Almost. Now.\nAna: Go.",
  );
  expect(transcript.formatWhole(null, 20).split("\n").slice(1)).toEqual(["Them: Go."]);
});

test("a turn that was evicted, corrected or cleared reads as empty and cannot be corrected", () => {
  const transcript = new Transcript(2);
  // There is room for two turns, so adding "three" evicts "one".
  const [first, second, third] = ["one", "two", "three"].map((text, ts) =>
    transcript.add({ text, ts: ts + 1 }),
  );
  if (!first || !second || !third) throw new Error("a turn was not stored");
  third.text = "overwritten";
  // The assignment is ignored. A clone copies only own properties, so the text has to be readable
  // as one.
  expect(structuredClone(third).text).toBe("three");
  expect(transcript.correct(second, "Two.")).toMatchObject({ text: "Two.", ts: 2 });
  expect([first.text, second.text, transcript.correct(second, "again")]).toEqual(["", "", false]);
  // Unlike the turns that add returned, these copies keep their text after clear.
  const copies = transcript.recent();
  transcript.clear();
  expect([third.text, copies.map(({ text }) => text)]).toEqual(["", ["Two.", "three"]]);
});
