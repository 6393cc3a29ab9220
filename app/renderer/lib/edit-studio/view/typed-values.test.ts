import { expect, test } from "vitest";
import { changedList, clock, itemValue, parseClock, rangeFrom, tagsAdd } from "./typed-values.ts";

test.each([
  [0, "0:00"],
  [1.96, "0:02"],
  [7.5, "0:07.5"],
  [59.96, "1:00"],
  [65, "1:05"],
  [3600, "1:00:00"],
  [3723.2, "1:02:03.2"],
  [-1, ""],
])("writes %s seconds as %j, and reads it back", (seconds, text) => {
  expect(clock(seconds)).toBe(text);
  if (text) expect(parseClock(text)).toBeCloseTo(seconds, 0);
});

test.each([
  ["75", 75],
  [" 90 ", 90],
  ["0,5", 0.5],
  ["100:00", 6000],
  ["1:02:03", 3723],
  ["1:60", NaN],
  ["123:00:00", NaN],
  ["1:2:3:4", NaN],
  ["1.2345", NaN],
  ["soon", NaN],
])("reads %j as %s seconds", (text, seconds) => {
  expect(parseClock(text)).toBe(seconds);
});

test.each([
  { name: "adds several, each once", value: [], typed: "a, b\nA", expected: { value: ["a", "b"] } },
  {
    name: "collapses spaces",
    value: ["x"],
    typed: " two \t words ",
    expected: { value: ["x", "two words"] },
  },
  { name: "refuses what is there", value: ["b"], typed: "B", expected: { why: "already there" } },
  { name: "refuses nothing", value: [], typed: " , ", expected: { why: "empty" } },
  {
    name: "refuses more than fit",
    value: ["a", "b"],
    typed: "c, d",
    expected: { why: "at most 3" },
  },
  {
    name: "refuses a long word",
    value: [],
    typed: "b".repeat(65),
    expected: { why: "at most 64 characters each" },
  },
])("a list $name", ({ value, typed, expected }) => {
  expect(tagsAdd({ value, max: 3 }, typed)).toEqual(expected);
});

test.each([
  { from: "0:10", to: "1:00", expected: { value: { fromS: 10, toS: 60 } } },
  { from: "0:10", to: "0:10", expected: { why: "to", bad: "to" } },
  { from: "2:00", to: "3:00", expected: { why: "from", bad: "from" } },
  { from: "0:10", to: "2:01", expected: { why: "to", bad: "to" } },
  // As the boxes show the recording's end, and the stretch's own start.
  { from: "0:10", to: "2:00", expected: { value: { fromS: 10, toS: 119.96 } } },
  { from: "0:07.5", to: "1:00", expected: { value: { fromS: 7.45, toS: 60 } } },
  { from: "x", to: "y", expected: { why: "from", bad: "from" } },
  { from: "0:10", to: "", expected: { why: "incomplete" } },
  { from: "", to: " ", expected: { value: null } },
])("a stretch from $from to $to", ({ from, to, expected }) => {
  const row = { max: 119.96, clear: "Whole recording", value: { fromS: 7.45, toS: 70 } };
  expect(rangeFrom(row, from, to)).toEqual(expected);
});

test("a row over one item of a list sends the whole list", () => {
  const title = { kind: "headline", words: "Lake", fromS: 0, toS: 4 };
  const role = { kind: "lower-third", words: "Ann", role: "Rower" };
  const list = [title, role];
  const words = { list, index: 0, key: "words", base: {}, removable: true };
  expect(itemValue({ item: words }, " Sea ")).toEqual([{ ...title, words: "Sea" }, role]);
  expect(itemValue({ item: words }, " ")).toEqual([role]);

  const last = { list, index: 1, key: "role", base: {} };
  expect(itemValue({ item: last }, "")).toEqual([title, { kind: "lower-third", words: "Ann" }]);

  const added = { list, index: -1, key: "words", base: { kind: "overlay" } };
  expect(itemValue({ item: added }, "Hello")).toEqual([
    ...list,
    { kind: "overlay", words: "Hello" },
  ]);
  expect(itemValue({ item: added }, "")).toBeUndefined();

  const times = { list, index: 0, key: ["fromS", "toS"] as const, base: {} };
  expect(itemValue({ item: times }, { fromS: 2, toS: 3 })).toEqual([
    { ...title, fromS: 2, toS: 3 },
    role,
  ]);
  expect(list).toEqual([title, role]);
});

test("rows drawn from the same list keep each other's changes", () => {
  const ann = { kind: "lower-third", text: "Ann", fromS: 1, toS: 5 };
  const list = [{ kind: "headline", text: "Lake" }, ann];
  const row = (index: number, kind: string, key: string, removable = false) => ({
    item: { list, index, key, base: { kind }, removable },
  });
  const role = row(1, "lower-third", "sub");
  const renamed = changedList(row(1, "lower-third", "text", true), "Eva", list);
  expect(changedList(role, "Rower", renamed)).toEqual([
    list[0],
    { ...ann, text: "Eva", sub: "Rower" },
  ]);
  const added = changedList(row(-1, "overlay", "text", true), "Hello", list);
  const moved = changedList(row(0, "headline", "text", true), "", added);
  expect(changedList(role, "Rower", moved)).toEqual([
    { ...ann, sub: "Rower" },
    { kind: "overlay", text: "Hello" },
  ]);
  const gone = changedList(row(1, "lower-third", "text", true), "", list);
  expect(changedList(role, "Rower", gone)).toEqual([list[0]]);
});
