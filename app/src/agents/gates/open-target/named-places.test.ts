import { expect, test } from "vitest";
import { openPermit } from "./index.ts";

test.each([
  ["Put this in Notes", "Notes"],
  ["Add this to Notes", "Notes"],
  ["Copy that to Notes", "Notes"],
  ["Add this to Contacts", "Contacts"],
  ["Text Mum happy birthday", "Messages"],
  ["Text Tom I’m on my way", "Messages"],
  ["Message Ben that I’m on my way", "Messages"],
])("“%s” works in %s", (task, app) => {
  expect(openPermit(task, { front: "com.apple.TextEdit" })?.app).toBe(app);
});

test("“Summarise this note” stays with what is in front", () => {
  expect(openPermit("Summarise this note", { front: "com.apple.TextEdit" })?.app).toBe("TextEdit");
});
