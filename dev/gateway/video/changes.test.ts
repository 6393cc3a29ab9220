/*
 * Feeds typed requests to changeInWords and checks what comes back: a changed edit, or a refusal
 * with its reason. The tests share one edit and one recording, which works because changeInWords
 * changes a copy. Half of the recording is pauses, so the level at which they are cut decides how
 * long the edit lasts. The last test swaps in words of its own, because it is about sentences and
 * not about length.
 */
import { expect, test } from "vitest";
import { changeInWords } from "./changes.ts";
import type { Recording } from "./edit/cuts.ts";

/** Two minutes, half of them pauses. */
const recording: Recording = {
  duration: 120,
  edges: {},
  rate: { num: 25, den: 1 },
  words: [],
  silences: Array.from({ length: 60 }, (_, at) => [2 * at + 0.5, 2 * at + 1.5]),
  loudness: [],
  loudest: 0,
};
/**
 * Clarity starts at "off", so the tests of length can reach the three tighter levels.
 */
const edit = {
  choices: { clarity: "off", pauses: true, fillers: true, retakes: true },
  hand: { restored: [], tightened: {}, cut: [] },
  fixes: [],
  captions: true,
  punches: { added: [], removed: [] },
};

// A named length may be exceeded by a tenth: 90 seconds allow 99, 80 allow 88 and 70 allow 77. The
// loosest level that fits wins. "20 seconds shorter" names a difference, so it counts as no length
// and moves one level.
test.each([
  ["make it shorter", "light"],
  ["make it 20 seconds shorter", "light"],
  ["make it shorter, about a minute and a half", "light"],
  ["shorten it to 80 seconds", "medium"],
  ["make it shorter, about 70 seconds", "heavy"],
])("%s: the pauses are cut at the level %s", (words, clarity) => {
  const change = changeInWords(edit, words, { recording, removals: [], punchIns: [] });
  expect(change).toMatchObject({ edit: { choices: { clarity } } });
});

// Undefined stands for two results here: a refusal, and an edit changed in some other way. The
// last request is of the second kind, since "shorter" still tightens the pauses.
test.each([
  ["Make the captions yellow", "classic-yellow"],
  ["Can you change the caption style to karaoke, please?", "karaoke"],
  ["change the captions to bold pop", "bold-pop"],
  ["use the neon look for the captions", "neon"],
  ["karaoke captions please", "karaoke"],
  ["could you please switch to neon captions", "neon"],
  ["change the yellow captions", undefined],
  ["make the title yellow and keep the captions", undefined],
  ["make the captions less yellow", undefined],
  ["don't make the captions yellow", undefined],
  ["make the captions yellow and the intro shorter", undefined],
])("%s: the captions' look becomes %s", (words, captionLook) => {
  const change = changeInWords(edit, words, { recording, removals: [], punchIns: [] });
  expect("edit" in change ? change.edit.captionLook : undefined).toBe(captionLook);
});

test("music that the edit doesn't have can't be louder", () => {
  const change = changeInWords(edit, "louder music", { recording, removals: [], punchIns: [] });
  expect(change).toMatchObject({ blocked: [{ why: "there is no music in it" }] });
});

// A minute allows 66 seconds, but the heaviest level still leaves 72, which the reason shows as
// 1:12.
test("a length that the pauses can't give is refused before it is paid for", () => {
  const words = "make it shorter, about a minute";
  const why = "it still lasts 1:12 at its tightest; name a part to cut";
  const change = changeInWords(edit, words, { recording, removals: [], punchIns: [] });
  expect(change).toMatchObject({ blocked: [{ why }] });
});

// "Well." is word 0 and is cut already, so the first sentence left is words 1 to 2. "Bye." is word
// 6.
test("the first or the last sentence that is still in the edit can be cut", () => {
  const words = "Well. Boats float. Tea is warm. Bye."
    .split(" ")
    .map((w, at) => ({ w, start: at, end: at + 0.9 }));
  const cut = {
    id: "a",
    from: 0,
    to: 1,
    kind: "cut" as const,
    why: "",
    words: [0, 0] as [number, number],
  };
  const edited = { recording: { ...recording, words }, removals: [cut], punchIns: [] };
  const cutBy = (said: string) => {
    const change = changeInWords(edit, said, edited);
    return "edit" in change && change.edit.hand.cut.map(({ first, last }) => [first, last]);
  };
  expect(cutBy("Cut the first sentence")).toEqual([[1, 2]]);
  expect(cutBy("take out the last sentence, please")).toEqual([[6, 6]]);
});
