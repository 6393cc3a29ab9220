import { expect, test } from "vitest";
import { dictateInto } from "#dev/test-kit/dictating.ts";

test.each([
  "I will call you |about it.",
  "I will call you| about it.",
  "I will call you | about it.",
])(
  "a word dictated into “%s” stands apart from both neighbours and does not end the sentence",
  async (text) => {
    const it = dictateInto(text);
    await it.hold("tomorrow");
    expect(it.text()).toMatch(/^I will call you tomorrow about it\.$/i);
  },
);

test("a name in a form’s field has no full stop, which the recogniser gives to every word", async () => {
  const it = dictateInto("|", { role: "AXTextField" });
  await it.hold("Anna");
  expect(it.text()).toBe("Anna");
});

test("a sentence dictated between two others stands apart from both", async () => {
  const it = dictateInto("We met on Monday.| She will call back.");
  await it.hold("it went well");
  expect(it.text()).toBe("We met on Monday. It went well. She will call back.");
});

test.each([
  ["hashtag holiday pictures", "#holiday pictures"],
  ["at Priya can you look", "@Priya can you look?"],
  ["in brackets see the list below", "(see the list below)"],
])("a later hold begins with a space, also before a sign: %s", async (said, text) => {
  const it = dictateInto("Here are the|", { model: () => ({ text }) });
  await it.hold(said);
  expect(it.text()).toBe(`Here are the ${text}`);
});

const [FIRST, SECOND] = ["we met on Monday", "she will call back"];
test.each([
  { how: "in one hold", isReadable: true, holds: [[FIRST, 900, SECOND]] },
  { how: "in two holds", isReadable: true, holds: [[FIRST], [SECOND]] },
  {
    how: "in one hold, where an app shows no text",
    isReadable: false,
    holds: [[FIRST, 900, SECOND]],
  },
  {
    how: "in two holds, where an app shows no text",
    isReadable: false,
    holds: [[FIRST], [SECOND]],
  },
])("two sentences follow each other after one space: $how", async ({ isReadable, holds }) => {
  const it = dictateInto("|", { isReadable });
  for (const said of holds) await it.hold(...said);
  expect(it.text()).toBe("We met on Monday. She will call back.");
});

test.each([
  { pause: 900, goneTo: "an empty field", text: "|" },
  { pause: 3000, goneTo: "an empty field", text: "|" },
  { pause: 900, goneTo: "a place behind a space", text: "Dear |" },
])("words after a change to $goneTo begin there without a gap", async ({ pause, text }) => {
  const it = dictateInto("|");
  await it.hold("Anna", pause, () => it.editor.goTo(text), "Munich");
  expect(it.text()).toMatch(new RegExp(`^${text.replace("|", "")}Munich`));
});

test("ordinary pauses between sentences make one paragraph, and a long one begins the next", async () => {
  const it = dictateInto("|");
  await it.hold("we met on Monday", 900, "it went rather well", 900, "she will call back today");
  expect(it.text()).toBe("We met on Monday. It went rather well. She will call back today.");
  await it.hold("now the second part", 3000, "it is short");
  expect(it.text()).toMatch(/ Now the second part\.\n\nIt is short\.$/);
});

test("words that go on with the sentence take away the full stop that a breath put there", async () => {
  const it = dictateInto("|", {
    model: (text) => ({ text: text.replace("Go home all", "go home, all") }),
  });
  await it.hold("I think we should", 600, "go home all of us");
  expect(it.text()).toBe("I think we should go home, all of us.");
});
