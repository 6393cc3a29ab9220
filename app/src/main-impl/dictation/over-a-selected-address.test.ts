import { expect, test } from "vitest";
import { dictateInto } from "#dev/test-kit/dictating.ts";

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
