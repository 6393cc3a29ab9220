/*
 * Pins down which spoken tasks count as long jobs. One table lists tasks that do, each with the
 * expected reason and minutes; another lists tasks that look similar but stay a single run. The
 * last test checks the items and their count. Since the function tries its reasons in a fixed
 * order, a changed pattern can move a task from one reason to another, which the first table
 * shows.
 */
import { expect, test } from "vitest";
import { jobShape } from "./shape.ts";

const MINUTE = 60_000;

// The minutes are those after clamping: "two hours" gives 2 × 60 = 120, and "9 hours" gives 540,
// which is cut to 120. Tasks without a stated time get the default of 30, or 60 if they are
// continuous. "Enter 2020 rows" is a count although 2020 could be a year, because rows are not
// named by one.
test.each([
  ["Tidy my inbox for the next 45 minutes", "duration", 45],
  ["sort these photos for two hours", "duration", 120],
  ['Click "Next" for the next 10 minutes', "duration", 10],
  ["Work on the guest list for half an hour", "duration", 30],
  ["clean up the sheet for 9 hours", "duration", 120],
  ["For the next hour, tidy my calendar", "duration", 60],
  ["Add these to the sheet:\n1. Ada\n2) Grace\n• Edsger", "list", 30],
  ["Invite these people: Ada, Grace and Edsger.", "list", 30],
  ["Rename the 24 files in this folder", "count", 30],
  ["Enter 2020 rows", "count", 30],
  ["Keep checking the inbox for replies", "continuous", 60],
  ["Go through all the invoices and mark them paid", "go-through", 30],
  ["Copy the total from Numbers into Notes", "apps", 30],
  ["Add a meeting to my calendar and email Sam", "apps", 30],
  ["Copy the email about the invoice from Mail into Excel", "apps", 30],
  ["Find the email that came from Priya and copy the total into Numbers", "apps", 30],
  ["Write an email to each of these: Ada, Grace, Edsger", "list", 30],
  ["Reply to the top 20 emails", "count", 30],
  ["Look for flats to rent for an hour", "duration", 60],
  ["Write a report in Word about tents you find online", "apps", 30],
])("%j is a job: %s", (task, why, minutes) => {
  // A partial match, so a job may also carry items or a count that its row does not mention.
  expect(jobShape(task)).toMatchObject({ job: true, why, boxMs: minutes * MINUTE });
});

// Many rows miss by one condition. "Set a timer for 20 minutes" states a time but has no verb of
// steady work; "Tidy this for 3 minutes" has the verb but too short a time; "Text Ravi: milk, eggs
// and bread" has three parts, but they are a message.
test.each([
  "",
  "Reply to Priya that Friday works",
  "Set a timer for 20 minutes",
  "Book the small room for two hours",
  "Look for a meeting room for two hours",
  "Check the weather for the next 12 hours",
  "Tidy this for 3 minutes",
  "Keep going",
  "Delete these 3 files",
  'Click "Reply", type "See you at 14:30, or later" and click "Send"',
  "Write this: we met at noon, talked about everything that had gone wrong this year, and left",
  "Reply to Tom: sorry, I am late, and thanks",
  "Search for running shoes in Chrome",
  "Add milk to my list",
  "Open the 2024 invoices folder",
  "Delete the 2020 guests",
  "Move 2023 photos to Archive",
  "Book a table for 8 people at seven",
  "Find the top 10 products on Amazon",
  "Print 20 pages",
  "Scroll down 10 pages",
  "Attach these 8 photos to the email",
  "Text Ravi: milk, eggs and bread",
  "Remind me to email Sam",
  "Tell Ravi on Slack that the Zoom link changed",
  "Open the email from Netflix",
  "Open Google Maps",
  "Write a note: call mom, buy milk and pay rent",
  "Share my location for one hour",
  "Rent a car for 12 hours",
  "Get an Uber for 10 minutes from now",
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
])("%j is one run", (task) => {
  expect(jobShape(task).job).toBe(false);
});

test("a job knows its items, also beside a stated time", () => {
  expect(jobShape("For the next hour, write to: Ada, Grace, Edsger!")).toMatchObject({
    items: ["Ada", "Grace", "Edsger"],
    count: 3,
  });
  // The list is cut to 200 before it is counted, so 250 names give a count of 200.
  expect(
    jobShape(`Add: ${Array.from({ length: 250 }, (_, at) => `name ${at}`).join(", ")}`),
  ).toMatchObject({
    count: 200,
  });
});
