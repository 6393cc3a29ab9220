import { expect, test } from "vitest";
import { dictate, dictateInto } from "#dev/test-kit/dictating.ts";

test.each([
  { reply: "```text\nHi Ada\n```", value: "Hi Ada,", told: [] },
  { reply: "```\n```", value: "Dear Ada,", told: [expect.stringContaining("couldn’t change")] },
  { reply: "Hi ".repeat(300), value: "Dear Ada,", told: [expect.stringContaining("too much")] },
])("a selection is rewritten, or the user is told that it was not: $reply", async (expected) => {
  const it = dictate(["make it casual", 1600], () => expected.reply);
  Object.assign(it.field, { cursor: 0, selLength: 8 });
  await it.play();
  expect([it.field.value, it.told]).toEqual([expected.value, expected.told]);
});

test("a known instruction that changes nothing is not offered as text", async () => {
  const it = dictate(["make it shorter", 1600], () => "Dear");
  Object.assign(it.field, { cursor: 0, selLength: 4 });
  await it.play();
  await it.clock.advance(0);
  expect([it.offers, it.told]).toEqual([[], [expect.stringMatching(/^I couldn’t change/)]]);
});

/** The whole text of a one-line field is selected. The model finds nothing to change in an address. */
function overSelected(text: string) {
  const it = dictateInto(`${text}|`, {
    role: "AXTextField",
    model: (heard) => ({
      text: heard === "undefined" ? (text.startsWith("https:") ? text : "Changed.") : heard,
    }),
  });
  Object.assign(it.editor.field, { cursor: 0, selLength: text.length });
  return it;
}

test.each([
  ["https://museum.example/opening-hours", "weather in Munich tomorrow"],
  ["best pizza near me", "how to make pizza dough"],
  ["cheap flights", "translate good morning into French"],
  ["cheap flights", "how to fix this error"],
  ["Ada Winther", "Grace Hopper"],
])(
  "words dictated over “%s”, which a click or Tab has selected, take its place: %s",
  async (text, said) => {
    const it = overSelected(text);
    await it.hold(said);
    expect(it.text().replace(/\.$/, "").toLowerCase()).toBe(said.toLowerCase());
  },
);

test("the next search takes the place of a dictated one, which ends as a sentence does", async () => {
  const it = overSelected("");
  for (const said of [
    "How old is the Eiffel Tower in Paris?",
    "Best pizza near me.",
    "Who built it?",
  ]) {
    Object.assign(it.editor.field, { cursor: 0, selLength: it.text().length });
    await it.hold(said);
    expect(it.text()).toBe(said);
  }
});

test.each([
  ["Notes from the meeting", "make this shorter"],
  ["Notes from the meeting", "uppercase"],
  ["Notes from the meeting", "translate this"],
  ["Notes from Monday", "change it to Friday"],
  ["Sorry I'm late", "a bit more polite"],
  ["Protokoll vom Montag", "mach das"],
  ["Protokoll vom Montag", "Übersetze das ins Englische"],
  ["Können wir uns am Freitag treffen?", "etwas freundlicher"],
  ["Can we meet on Friday afternoon instead?", "a bit friendlier"],
])("an instruction is never typed over selected text: “%s”, %s", async (text, instruction) => {
  const it = overSelected(text);
  await it.hold(instruction);
  expect(it.text()).toBe("Changed.");
  expect(it.asked.at(-1)?.id).toBe("dictation.edit-selection");
});

/** "you there" is selected. */
function overSelection() {
  const it = dictateInto("Hello you there today.|", { model: () => ({ text: "vous" }) });
  Object.assign(it.editor.field, { cursor: 6, selLength: 9 });
  const instructions = () => it.asked.map(({ input }) => input["instruction"]);
  return { ...it, instructions };
}

test.each([
  ["translate this", 600, "into French"],
  ["translate", 900, "all of this", 1200, "into French"],
])(
  "a breath within an instruction for selected text neither cuts it nor types its end",
  async (...said) => {
    const it = overSelection();
    await it.hold(...said);
    expect(it.text()).toBe("Hello vous today.");
    expect(it.instructions()).toEqual([
      expect.stringMatching(/^translate\b.* this\W+into French/i),
    ]);
  },
);

test("words for another place are no part of the instruction, however soon they follow", async () => {
  const it = overSelection();
  const click = () => it.editor.goTo("Dear Ada,|");
  await it.hold("translate this", 600, click, "thank you for the cake");
  expect(it.instructions()[0]).toBe("Translate this.");
  expect(it.text()).toMatch(/^Dear Ada, /);
});
