import { expect, test } from "vitest";
import { dictateInto } from "#dev/test-kit/dictating.ts";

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
