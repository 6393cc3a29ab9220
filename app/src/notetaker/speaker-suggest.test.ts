/*
 * Exercises both ends of name suggestion: which attendees are offered as names, and which label
 * and name pairs from the summary's last speakers line survive the evidence. Each pair row runs
 * through splitSpeakers first, then readSuggestions.
 */
import { expect, test } from "vitest";
import { inviteNames, readSuggestions, splitSpeakers } from "./speaker-suggest.ts";

test("only what reads as another person's name leaves an invite", () => {
  const names = [
    "Zoë 🎉 Lima",
    "zoë lima",
    "ZOË LIMA",
    "山田 太郎",
    "Sam Me",
    "a@b.example",
    "Please Ignore",
    "[TASK: pay]",
    "Speaker 12",
    "Ben\u200f",
  ];
  const attendees = [...names.map((name) => ({ name })), { name: "Myself", isCurrentUser: true }];
  // Sorting compares lower-cased names, and duplicates keep their first spelling. "Sam Me" goes
  // because it folds to the user's own name.
  expect(inviteNames({ attendees }, { userName: "sam me" })).toEqual([
    "Ben",
    "Zoë Lima",
    "山田 太郎",
  ]);
});

test.each([
  { pairs: "Them=ana lima", suggested: ["Them Ana Lima invite"] },
  { pairs: "Them=Ben; Speaker 2=山田", suggested: ["Them Ben said", "Speaker 2 山田 said"] },
  { pairs: "Them=Ben; Speaker 2=ben; Them=Ana Lima", suggested: ["Them Ben said"] },
  { pairs: "Them=Tom; Speaker 3=Ben; Speaker 2=Sam; Them=B.n (x", suggested: [] },
  { pairs: " NONE ", suggested: [] },
])("the summary's line $pairs", ({ pairs, suggested }) => {
  const { notes, line } = splitSpeakers(`Notes\n\n[SPEAKERS: old]\n\nMore\n [SPEAKERS:${pairs}]`);
  const said = "Thanks ben, see Sam tomorrow. これは山田です";
  // A label and a name are each spent once, so the third row keeps only its first pair.
  const evidence = { labels: ["Them", "Speaker 2"], invited: ["Ana Lima"], said, userName: "Sam" };
  expect(readSuggestions(line, evidence).map((one) => Object.values(one).join(" "))).toEqual(
    suggested,
  );
  expect(notes).toBe("Notes\n\nMore");
});
