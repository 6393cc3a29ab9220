import { expect, test } from "vitest";
import { createHastyClock } from "#dev/test-kit/clock.ts";
import { createCaretWatch } from "./caret-watch.ts";

const parts = [
  "Dear Nora, the plum trees are in bloom since Tuesday, and we ",
  "would love to show you the orchard before the rain comes on ",
  "Friday; bring boots, a warm coat and whoever else feels like ",
];
const [first = "", second = ""] = parts;
const all = parts.join("");

interface Seen {
  text: string;
  selected?: string;
  id?: string;
  controlType?: string;
}

const third = { typed: all, latest: parts[2]?.length ?? 0 };

/** The watch sees the first two parts arrive, then `last`. */
async function hasMoved(last: Seen, before = [first, first + second], { typed, latest } = third) {
  let now: Seen = { text: "" };
  const watch = createCaretWatch({
    clock: createHastyClock(),
    readField: async () => ({
      source: "text-pattern",
      text: now.text + (now.selected ?? ""),
      caret: now.text.length,
      selLength: now.selected?.length ?? 0,
    }),
    readSelection: async () => ({ controlType: "Edit", id: "message", ...now }),
  });
  for (const [at, text] of before.entries()) {
    now = { text };
    expect(await watch(parts.slice(0, at + 1).join(""), parts[at]?.length ?? 0)).toBe(false);
  }
  now = last;
  return watch(typed, latest);
}

test.each<[string, Seen]>([
  ["the app selects its completion of the last word", { text: all, selected: "coming along" }],
  ["the app corrects words", { text: all.replace("whoever else", "whomever else") }],
  ["a form writes in capitals", { text: all.toUpperCase() }],
  ["a terminal wraps the line", { text: all.replace("like", `li\r\n${" ".repeat(30)}ke`) }],
  ["a link becomes a short chip", { text: all.replace("bring boots, a warm coat", "\ufffc") }],
  ["the field lags behind, or is full", { text: all.slice(0, 140) }],
  ["the field passes its text on and empties itself", { text: "" }],
  ["the field keeps only the latest words", { text: parts[2] ?? "" }],
  ["a list of suggestions has the focus", { text: "", id: "nora", controlType: "ListItem" }],
])("a text goes on when %s", async (_name, seen) => {
  expect(await hasMoved(seen)).toBe(false);
});

test("a text goes on in an app whose caret was never seen after it", async () => {
  expect(await hasMoved({ text: "Untitled document" }, ["", ""])).toBe(false);
});

test("erasing goes on while the app still shows what was erased", async () => {
  const erased = { typed: first.slice(0, -30), latest: 0 };
  expect(await hasMoved({ text: first }, [first], erased)).toBe(false);
});

test.each<[string, Seen]>([
  ["selects everything", { text: "", selected: all }],
  ["selects the last word", { text: all.slice(0, -6), selected: "like " }],
  ["clicks into another field", { text: "", id: "subject" }],
  ["clicks into another field, where a part lands", { text: parts[2] ?? "", id: "subject" }],
  ["clicks elsewhere in the document", { text: "Minutes of the meeting of 3 March" }],
])("a text ends when the user %s", async (_name, seen) => {
  expect(await hasMoved(seen)).toBe(true);
});
