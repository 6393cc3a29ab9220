import { expect, test } from "vitest";
import { runInApp, type StagedCall } from "#dev/test-kit/agent/staged-app.ts";
import type { ScreenControlReply } from "#main/services/gateway/wire.ts";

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
  const replies: ScreenControlReply["content"] = [
    { type: "text", text: "QUESTION: Should I publish the site now?" },
    { type: "tool_use", id: "1", name: "type", input: { text: "rm -r pictures\n" } },
    { type: "text", text: "DONE: published" },
  ];
  const usage = { input_tokens: 1, output_tokens: 1, cache_read_tokens: 0, cache_write_tokens: 0 };
  const events = await runInApp(TERMINAL, [], {
    model: async () => ({ content: replies.splice(0, 1), stop: "end", usage }),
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
