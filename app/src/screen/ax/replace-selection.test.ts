import { expect, test } from "vitest";
import { type Editing, eraseBack, insert, move, spanOf } from "#dev/desktop/edit-text.ts";
import { createSelectionReplacer } from "./replace-selection.ts";

/** A text field. `undirected`: as on macOS, Shift and an arrow key first make a selection by mouse grow. */
function fieldWith(text: string, selected: string, { undirected = false, reads = true } = {}) {
  const start = text.indexOf(selected);
  let field: Editing = { value: text, anchor: start, caret: start + selected.length };
  const replace = createSelectionReplacer({
    async insertText(words) {
      field = insert(field, words);
      return { ok: true, tier: "keys" };
    },
    async replaceText(words, count) {
      for (let left = count; left > 0; left--) field = eraseBack(field);
      field = insert(field, words);
      return { ok: true, tier: "keys" };
    },
    async readFieldContext() {
      const { start: cursor, end } = spanOf(field);
      if (!reads) return { ok: false, reason: "no-text-pattern" };
      return { ok: true, value: field.value, cursor, selLength: end - cursor };
    },
    async pressKey(key, modifiers) {
      const shift = modifiers?.shift === true;
      if (shift && undirected) field = { ...field, anchor: field.caret, caret: field.anchor };
      undirected = false;
      field = move(field, key === "left" ? "left" : "right", shift);
      return { ok: true };
    },
  });
  return { replace: (words: string) => replace(words, selected), value: () => field.value };
}

const PAGE = "Dear Ada,\nThe parcel is late.\n\nYours, Sam";
test.each([
  { selected: "The parcel is late.", becomes: "Dear Ada,\nIt is late.\n\nYours, Sam" },
  { selected: "The parcel is late.\n", becomes: "Dear Ada,\nIt is late.\n\nYours, Sam" },
  { selected: "The parcel is late.\n\n", becomes: "Dear Ada,\nIt is late.\n\nYours, Sam" },
  { selected: "\nThe parcel is late.\n", becomes: "Dear Ada,\nIt is late.\n\nYours, Sam" },
])("keeps the line breaks around $selected", async ({ selected, becomes }) => {
  for (const undirected of [false, true]) {
    const field = fieldWith(PAGE, selected, { undirected });
    expect(await field.replace("It is late.")).toMatchObject({ ok: true });
    expect(field.value()).toBe(becomes);
  }
});

test("changes nothing when the field cannot be read back", async () => {
  const field = fieldWith(PAGE, "The parcel is late.\n", { reads: false });
  expect(await field.replace("It is late.")).toEqual({ ok: false, reason: "line-break" });
  expect(field.value()).toBe(PAGE);
});
