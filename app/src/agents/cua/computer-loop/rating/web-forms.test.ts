import { expect, test } from "vitest";
import { runInApp, type StagedCall } from "#dev/test-kit/agent/staged-app.ts";

/** The model works on a page with a search, a form and its button. */
async function fillIn(button: string, ...calls: StagedCall[]): Promise<string[]> {
  const page = { x: -1600, y: 0, w: 1600, h: 900 };
  const shows = [
    { role: "AXWebArea", label: "Evening class", bounds: page },
    { role: "AXTextField", label: "Search this site" },
    { role: "AXTextField", label: "Your name" },
    { role: "AXButton", label: button },
  ];
  const url = "https://class.example/12";
  const events = await runInApp({ app: "Safari", id: "com.apple.Safari", url, shows }, calls);
  return events.slice(2); // the click into the field, and the text
}
const name: StagedCall[] = [
  ["left_click", "Your name"],
  ["type", "Ada Lovelace"],
];
const submits = "asks Want me to submit it?";

test.each([
  { button: "Register", events: [submits, "click"] },
  { button: "Create your free account", events: [submits, "click"] },
  { button: "Verbindlich anmelden", events: [submits, "click"] },
  { button: "S’inscrire", events: [submits, "click"] },
  { button: "Confirm appointment", events: [submits, "click"] },
  { button: "Schedule Event", events: [submits, "click"] },
  { button: "Termin buchen", events: [submits, "click"] },
  { button: "Prendre rendez-vous", events: [submits, "click"] },
  { button: "Next", events: ["click"] },
])("after the name was written, “$button” gives $events", async ({ button, events }) => {
  expect(await fillIn(button, ...name, ["left_click", button])).toEqual(events);
});

test("Return in a field sends the form, too", async () => {
  const events = await fillIn("Register", ...name, ["key", "Return"]);
  expect(events).toEqual(["asks Can I press Return in Safari?", "press return"]);
});

test("a search on the page does not fill in its form", async () => {
  const search: StagedCall[] = [
    ["left_click", "Search this site"],
    ["type", "pottery"],
  ];
  expect(await fillIn("Register", ...search, ["left_click", "Register"])).toEqual(["click"]);
});
