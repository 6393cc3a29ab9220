/*
 * Checks that ink keeps off words it is not about, in two ways: each page with its own asks and
 * note, then two pages with the kinds of mark tried on their named elements. Both build the page
 * with markPage and collect the hits with inkOnWords.
 */
import { expect, test } from "vitest";
import { roleOf } from "#dev/helpers/ax-tree.ts";
import { fitMark } from "#page/lib/moxel/ink-fit/index.ts";
import { KINDS, markFor } from "#page/lib/moxel/mark-kit/index.ts";
import { inkOnWords, markedPages, markPage } from "./marked-pages.ts";

test.each(markedPages)("$name: his ink lies on no word that it is not about", (page) => {
  const marked = markPage(page);
  expect(marked.marks).toHaveLength(page.asks.length);
  expect(inkOnWords(marked)).toEqual([]);
});

test.each(["letter", "photo"])("%s: so does every kind of mark on every thing", (name) => {
  const page = markedPages.find((one) => one.name === name);
  if (!page) throw new Error(`There is no page named ${name}.`);
  const { note: _, ...rest } = page;
  // Without asks or a note this yields just the page's words and measures, so each mark below is
  // judged alone.
  const marked = markPage({ ...rest, asks: [] });
  const { k, size: viewBox, words } = marked;
  const elements = marked.desktop
    .lay()
    .windows.flatMap(({ sheet }) => sheet.elements)
    .filter(({ kind, name: called }) => kind !== "window" && called);
  const found = KINDS.flatMap((kind) =>
    elements.flatMap((element) => {
      const { x, y, width, height } = element.at;
      const box = { x: x * k, y: y * k, w: width * k, h: height * k };
      const mark = markFor({ box, role: roleOf(element).role }, { k, viewBox, kind });
      // A kind that yields no mark for this element has nothing to measure.
      if (!mark) return [];
      const marks = [fitMark(mark, words, { k, viewBox })];
      return inkOnWords({ ...marked, marks }).map((hit) => `${element.name}: ${hit}`);
    }),
  );
  expect(found).toEqual([]);
});
