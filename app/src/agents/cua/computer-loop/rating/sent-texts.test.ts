import { expect, test } from "vitest";
import { does, says, scripted } from "#dev/test-kit/agent/model-replies.ts";
import { runInApp, type StagedCall } from "#dev/test-kit/agent/staged-app.ts";

const MAIL = {
  app: "Mail",
  id: "com.apple.mail",
  shows: [
    { role: "AXButton", label: "Send" },
    { role: "AXTextField", label: "To:", focused: true },
    { role: "AXTextField", label: "Subject:" },
    { role: "AXTextArea", label: "message body" },
  ],
};
const SLACK = {
  app: "Slack",
  id: "com.tinyspeck.slackmacgap",
  shows: [
    { role: "AXComboBox", label: "Search", focused: true },
    {
      role: "AXTextArea",
      label: "Message to Ben",
      bounds: { x: -1000, y: 300, w: 300, h: 40 },
    },
  ],
};
const TERMINAL = {
  app: "Terminal",
  id: "com.apple.Terminal",
  shows: [{ role: "AXTextArea", label: "shell", focused: true }],
};
const long = `rm -r ${"pictures/otter ".repeat(60)}`.trim();

test.each<{ name: string; where: typeof MAIL; calls: StagedCall[]; card: string }>([
  {
    name: "a mail",
    where: MAIL,
    calls: [
      ["type", "ada@example.org"],
      ["left_click", "Subject:"],
      ["type", "Lunch"],
      ["left_click", "message body"],
      ["type", "See you\nat noon"],
      ["left_click", "Send"],
    ],
    card: "It’s ready. Want me to send it to ada@example.org?\n“Send” in Mail\n“Lunch See you at noon”",
  },
  {
    name: "a chat's message",
    where: SLACK,
    calls: [
      ["type", "Ben"],
      ["left_click", "Message to Ben"],
      ["type", "I am running late\n"],
    ],
    card: "Want me to send it?\nIn Slack\n“I am running late”",
  },
  {
    name: "a command that was typed before",
    where: TERMINAL,
    calls: [
      ["type", "rm -r "],
      ["type", "pictures\n"],
    ],
    card: "Can I type this in Terminal?\n“rm -r pictures”\nThe line break runs it as a command.",
  },
])("the card for $name shows all that goes out", async ({ where, calls, card }) => {
  const cards: string[] = [];
  await runInApp(where, calls, { answer: (shown) => cards.push(shown) > 0 });
  expect(cards).toEqual([card]);
});

test("a command that does not fit is counted, and runs only after the question", async () => {
  const cards: string[] = [];
  const answer = (shown: string) => cards.push(shown) < 0;
  const events = await runInApp(TERMINAL, [["type", `${long}\n`]], { answer });
  expect(events.filter((event) => !event.startsWith("type "))).toEqual([
    "asks Can I press Return in Terminal?",
  ]);
  const shown = /“(.+)…”\nand (\d+) more characters/u.exec(cards[0] ?? "");
  expect((shown?.[1]?.length ?? 0) + Number(shown?.[2])).toBe(long.length);
});

test("a yes to a question of the model runs no command", async () => {
  const { model } = scripted(
    says("QUESTION: Should I publish the site now?"),
    does(["type", { text: "rm -r pictures\n" }]),
  );
  const events = await runInApp(TERMINAL, [], {
    model,
    answer: (card) => card.startsWith("Should I"),
  });
  expect(events).toEqual([
    "asks Should I publish the site now?",
    "asks Can I type this in Terminal?",
  ]);
});

test("what was sent is not shown as a part of the next message", async () => {
  const cards: string[] = [];
  const calls: StagedCall[] = [
    ["left_click", "Message to Ben"],
    ["type", "Hi\n"],
    ["type", "Are you there?\n"],
  ];
  await runInApp(SLACK, calls, { answer: (shown) => cards.push(shown) > 0 });
  expect(cards.at(-1)).toBe("Want me to send it?\nIn Slack\n“Are you there?”");
});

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
