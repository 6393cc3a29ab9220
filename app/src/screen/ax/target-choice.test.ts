import { expect, test } from "vitest";
import { type Candidate, disambiguate } from "./disambiguate.ts";
import { scoreMerge } from "./hybrid-resolve.ts";

const view = { w: 1000, h: 800 };
const save = (more: Candidate): Candidate => ({
  label: "Save",
  role: "AXButton",
  bounds: { x: 480, y: 385, w: 40, h: 30 },
  ...more,
});

test.each([
  { said: "a button before a word", better: {}, worse: { role: "AXStaticText" } },
  { said: "an enabled one before a disabled one", better: {}, worse: { enabled: false } },
  {
    said: "a control before a sliver",
    better: {},
    worse: { bounds: { x: 495, y: 399, w: 10, h: 2 } },
  },
  {
    said: "a control before a container",
    better: {},
    worse: { bounds: { x: 350, y: 300, w: 300, h: 200 } },
  },
  {
    said: "the one under the cursor before the one in the middle",
    cursor: { x: 20, y: 20 },
    better: { bounds: { x: 0, y: 5, w: 40, h: 30 } },
    worse: {},
  },
])("$said", ({ better, worse, cursor }) => {
  const [first, second] = [save({ label: " SAVE ", ...worse }), save(better)];
  expect(disambiguate([first, save({ label: "Save as" }), second], "save", cursor, view)).toEqual([
    second,
    first,
  ]);
});

test("does not score a single match, keeps the order of ties, and returns none without a match", () => {
  expect(disambiguate([save({})], "save", null, null)).toEqual([save({})]);
  const twins = [save({ help: "a" } as Candidate), save({})];
  expect(disambiguate(twins, "Save", null, view)[0]).toBe(twins[0]);
  expect(disambiguate(twins, "Open", null, view)).toEqual([]);
});

const box = (x: number) => ({ x, y: 0, w: 20, h: 20 });
test.each([
  { said: "nothing", ax: null, vision: null, is: null },
  {
    said: "the app alone",
    ax: { bounds: box(0), label: "Save" },
    vision: { confidence: 1 },
    is: { source: "ax", confidence: 0.85, label: "Save" },
  },
  {
    said: "the picture alone",
    ax: { label: "Save" },
    vision: { bbox: box(9), confidence: 0.5 },
    is: { source: "vision", confidence: 0.4, label: null },
  },
  {
    said: "both near each other",
    ax: { bounds: box(0) },
    vision: { bbox: box(79.9), confidence: 5 / 6 },
    is: { source: "hybrid", confidence: 0.95, agreement: 79.9, bounds: box(0) },
  },
  {
    said: "both apart",
    ax: { bounds: box(0) },
    vision: { bbox: box(80), confidence: 1 },
    is: { source: "ax", disagreement: 80 },
  },
])("a target from $said", ({ ax, vision, is }) => {
  const merged = scoreMerge(ax, vision);
  if (is) expect(merged).toMatchObject(is);
  else expect(merged).toBeNull();
});
