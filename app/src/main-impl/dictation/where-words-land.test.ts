import { expect, test } from "vitest";
import { asHeard, dictate, dictateInto } from "#dev/test-kit/dictating.ts";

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

test.each([
  { said: "done", value: "Is it", left: "Is it done." },
  { said: "$50 each", value: "They cost", left: "They cost $50 each." },
  { said: "¿Cómo estás?", value: "Hola.", left: "Hola. ¿Cómo estás?" },
  { said: "आप कैसे हैं", value: "नमस्ते", left: "नमस्ते आप कैसे हैं." },
  { said: "आप कैसे हैं", value: "मैं ठीक हूँ।", left: "मैं ठीक हूँ। आप कैसे हैं." },
  { said: "明日は雨です", value: "今日は晴れです。", left: "今日は晴れです。明日は雨です." },
])("“$said” after “$value”", async ({ said, value, left }) => {
  const it = dictate([said, 600]);
  Object.assign(it.field, { value, cursor: value.length });
  await it.play();
  expect(it.field.value).toBe(left);
});

test("a sentence that is too long for one recording stays in its paragraph", async () => {
  const sentence = Array.from({ length: 70 }, (_, i) => `word${i}`).join(" ");
  const it = dictate([sentence, 600], asHeard);
  await it.play();
  expect(it.field.value).toBe(`Dear Ada, ${sentence}`);
});

test.each(["delete that", "delete last sentence"])(
  "who says “%s” of their first words and thinks for a while begins anew, not two lines further down",
  async (said) => {
    const it = dictate(["ask pria today", 600, said, 3000, "ask her tomorrow", 600]);
    Object.assign(it.field, { value: "", cursor: 0 });
    await it.play();
    expect(it.field.value).toBe("ask her tomorrow.");
  },
);

test.each([
  { field: "a document", role: "AXTextArea", height: 20, onMac: "\n\n", onWindows: "\n\n" },
  { field: "a page's text box", role: "AXTextField", height: 90, onMac: "\n\n", onWindows: "\n\n" },
  { field: "a form's field", role: "AXTextField", height: 32, onMac: " ", onWindows: " " },
  { field: "an unreadable field", role: "", height: 0, onMac: "\n\n", onWindows: " " },
])("a pause begins a paragraph only where that stays in $field", async (place) => {
  for (const lineBreaks of [true, false]) {
    const it = dictate(["ask pria today", 3000, "ask her tomorrow", 600]);
    it.typing.lineBreaks = lineBreaks;
    Object.assign(it.focused, place);
    await it.play();
    const between = lineBreaks ? place.onMac : place.onWindows;
    expect(it.field.value).toBe(`Dear Ada, ask Priya today.${between}ask her tomorrow.`);
  }
});

test("the next message begins afresh in a chat app that shows typed text late", async () => {
  const it = dictateInto("|");
  const { field, type, goTo } = it.editor;
  let shown = { ...field };
  let stale = 0;
  // The first reads after a change still return the old text.
  Object.defineProperty(it.editor, "field", {
    get: () => (stale-- > 0 ? shown : (shown = { ...field })),
  });
  it.editor.type = (words, erase) => {
    shown = { ...field };
    stale = 3;
    return type(words, erase);
  };
  await it.hold("I am on my way to the station");
  stale = 0;
  expect(it.text()).toBe("I am on my way to the station.");
  goTo("|"); // sent
  await it.hold("see you there later");
  stale = 0;
  expect(it.text()).toBe("See you there later.");
});

test.each([
  { holds: [["we met on Monday", 900, "it went well"]] },
  { holds: [["we met on Monday"], ["it went well"]] },
])(
  "sentences stand apart in an editor that takes the keys in an empty field and draws the text itself: $holds",
  async ({ holds }) => {
    const it = dictateInto("|");
    const { type } = it.editor;
    let page = "";
    it.editor.type = (words, erase = 0) => {
      page = page.slice(0, page.length - erase) + words;
      return type("");
    };
    for (const said of holds) await it.hold(...said);
    expect(page).toBe("We met on Monday. It went well.");
  },
);

test("an app that shows the text late is no such editor", async () => {
  const it = dictateInto("|");
  const { type } = it.editor;
  let late = "";
  it.editor.type = (words) => {
    late += words;
    return type("");
  };
  const show = () => {
    it.editor.type = type;
    type(late);
  };
  await it.hold("could you bring the", 600, "Smith family", 500, show);
  expect(it.text()).toBe("Could you bring the Smith family.");
});
