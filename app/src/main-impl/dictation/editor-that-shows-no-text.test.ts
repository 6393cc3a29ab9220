import { expect, test } from "vitest";
import { dictateInto } from "#dev/test-kit/dictating.ts";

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
