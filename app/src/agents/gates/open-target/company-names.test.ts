import { expect, test } from "vitest";
import { openPermit } from "./index.ts";

const permitIn = (front: string, task: string) =>
  openPermit(task, {
    front,
    defaultMail: "com.apple.mail",
    defaultBrowser: "com.apple.Safari",
  });

test.each([
  { task: "Delete the mail from Amazon", app: "Mail" },
  { task: "Forward the confirmation from Booking.com to Ada", app: "Mail" },
  { task: "Archive the LinkedIn notifications", app: "Mail" },
  { task: "Colour the Netflix row red", app: "Microsoft Excel" },
  { task: "Make the Nike logo bigger", app: "Keynote" },
  { task: "Put lunch with Kayak in my calendar", app: "Calendar" },
  { task: "Add Costco to my shopping list", app: "Reminders" },
  { task: "Move the Airbnb photos into a new folder", app: "Finder" },
])("“$task” stays in $app", ({ task, app }) => {
  expect(permitIn(app, task)).toMatchObject({ app, needsOpen: false });
});

test.each([
  "Search for a lamp on Amazon",
  "Open LinkedIn",
  "Go to booking.com",
  "Google how to tie a tie",
])("“%s” goes to the browser", (task) => {
  expect(permitIn("Mail", task)).toMatchObject({ app: "Safari", needsOpen: true });
});
