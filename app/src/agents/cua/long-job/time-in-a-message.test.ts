/*
 * Checks that times and numbers which belong to an event, a message or a setting do not turn a
 * short task into a long job.
 */
import { expect, test } from "vitest";
import { jobShape } from "./shape.ts";

test.each([
  "Make this an all day event",
  "Mark me as busy all day tomorrow",
  "Set an out of office for the whole day",
  "Tell Sam I'll be out all afternoon",
  "Message Anna that I'll be offline for the next two hours",
  "Email Tom that I worked on it for 6 hours",
  "Create an invoice for 10 hours of work",
  "Turn wifi off for an hour",
  "Turn on night shift for the next two hours",
  "Reply that we are 8 people",
  "Write to the hotel that we need 7 rooms for 12 guests",
  "Find me a recipe for 8 people",
])("%j is one short task", (task) => {
  // "Turn wifi off for an hour" passes because "turn" is no verb of steady work.
  expect(jobShape(task).job).toBe(false);
});
