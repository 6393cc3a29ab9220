import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { asked } from "#dev/test-kit/question.ts";
import { createRoutingRig } from "#dev/test-kit/routing-rig.ts";
import { LESSON_FOLLOWUP_MS } from "../talk-intent/index.ts";
import { createTypedIntent } from "./classify.ts";

test.each([
  { first: "Explain how photosynthesis works", next: "Add an example" },
  { first: "Explain how photosynthesis works", next: "Make that shorter" },
  { first: "What is a good slogan for a bakery?", next: "Turn that into a rhyme" },
  { first: "Which planets are there?", next: "Sort them by size" },
  { first: "Which planets are there?", next: "Delete the last one" },
  { first: "What is a good slogan for a bakery?", next: "Change the ending" },
  { first: "Circle the save button", next: "Erase the circle" },
  { first: "Underline the title", next: "Remove the line" },
  { first: "Teach me the Pythagorean theorem", next: "Make the triangle bigger" },
  { first: "Teach me the Pythagorean theorem", next: "Clear the board" },
  { first: "Who was Ada Lovelace?", next: "Move out of the way" },
  { first: "Who was Ada Lovelace?", next: "Switch to German" },
])("after “$first”, “$next” is meant for Moxel, not for the app in front", async (said) => {
  const { hear } = createRoutingRig({ clock: createTestClock() });
  await hear(said.first);
  expect((await hear(said.next)).join()).not.toMatch(/end task/);
});

test.each([
  { next: "Add an example to my notes", minutes: 0 },
  { next: "Reply to this email that I’m coming", minutes: 0 },
  { next: "Delete the last line", minutes: 10 },
])("“$next”, $minutes minutes after an answer, is still a task", async ({ next, minutes }) => {
  const clock = createTestClock();
  const { hear } = createRoutingRig({ clock });
  await hear("Explain how photosynthesis works");
  await clock.advance(minutes * 60_000);
  expect((await hear(next)).join()).toMatch(/end task/);
});

test("keeps a follow-up in the lane of a recent lesson only", async () => {
  const clock = createTestClock();
  const { hear } = createRoutingRig({ clock, lane: ["general", 0.4] });
  await hear("Teach me the Pythagorean theorem");
  expect(await hear("one more example")).toContain("answer teach");
  await clock.advance(LESSON_FOLLOWUP_MS + 1);
  expect(await hear("one more example")).toEqual(["answer general"]);
});

test.each([
  ["Erklär mir die Photosynthese", "teach"],
  ["光合成を説明して", "teach"],
  ["Who painted this?", "general"],
])("typed, “%s” gets the lane %s", async (words, lane) => {
  const clock = createTestClock();
  const { rules, router } = createRoutingRig({
    clock,
    isPackaged: true,
    usualLanguage: "de",
    lane: ["teach", 0.9],
  });
  const typedIntent = createTypedIntent({ rules, router, clock });
  expect((await typedIntent(asked(words), "")).intent).toBe(lane);
});

test.each(["Stop.", "Shut up!", "Arrête !"])("“%s” over an answer gets none", async (words) => {
  const { hear } = createRoutingRig({ clock: createTestClock() });
  await hear("Explain how photosynthesis works");
  expect(await hear(words)).toEqual(["end stop"]);
});
