/*
 * Checks whether a short order is taken as a follow-up to the last answer or as a task for the app
 * in front. Each case sends one sentence through a routing rig, then a second, and searches what
 * the second one caused for "end task". The first table expects no task; the other expects one,
 * because the order names its own target or comes too late.
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createRoutingRig } from "#dev/test-kit/routing-rig.ts";

const TASK_RE = /end task/;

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
  // A new rig for each row keeps an earlier row's answer from serving as context.
  const { hear } = createRoutingRig({ clock: createTestClock() });
  await hear(said.first);
  expect((await hear(said.next)).join()).not.toMatch(TASK_RE);
});

// "Delete the last line" resembles orders in the table above; here the ten minutes that have
// passed make it a task.
test.each([
  { next: "Add an example to my notes", minutes: 0 },
  { next: "Reply to this email that I’m coming", minutes: 0 },
  { next: "Delete the last line", minutes: 10 },
])("“$next”, $minutes minutes after an answer, is still a task", async ({ next, minutes }) => {
  const clock = createTestClock();
  const { hear } = createRoutingRig({ clock });
  await hear("Explain how photosynthesis works");
  // Ten minutes become 600,000 ms on the test clock; rows with 0 leave the time where it is.
  await clock.advance(minutes * 60_000);
  expect((await hear(next)).join()).toMatch(TASK_RE);
});
