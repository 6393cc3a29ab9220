/*
 * Lays out real notes and measures the ink that comes back, with no stored drawings to compare
 * against. Notes come mostly through written, which throws on an unwritable text, and heights,
 * extent and distance turn lists of points into numbers. Each stroke carries its word and its
 * letter's place g, by which neighbours and a root's body are picked out. In these pixels y grows
 * downwards, so a smaller y is higher.
 */
import { expect, test } from "vitest";
import type { Point } from "../../script/beats/beat.ts";
import { canWrite, layout, type LayoutOptions, type Note, type NoteStroke } from "./index.ts";

const PANGRAM = "The quick brown fox jumps over a lazy dog, click 1234567890 first!";

test.each(["neat", "casual"])("in %s print there is white between any two letters", (hand) => {
  for (const seed of [1, 2, 3]) {
    const { strokes, pen } = written(PANGRAM, { hand, seed });
    for (const stroke of strokes) {
      const next = strokes.filter(({ word, g }) => word === stroke.word && g === stroke.g + 1);
      // Points lie on the middle of the ink, so half a pen on either side comes off the distance.
      // A word's last letter has no next one: the least of nothing is Infinity, and it passes.
      const white = Math.min(...next.map((other) => distance(stroke.pts, other.pts))) - pen;
      expect(white, `word ${stroke.word}, letter ${stroke.g}`).toBeGreaterThan(0.2 * pen);
    }
  }
});

test("the same note in the same place has the same ink; a seed carries it elsewhere", () => {
  expect(written("ink", { x: 9.6, y: 5 })).toEqual(written("ink", { x: 9.6, y: 5 }));
  expect(written("ink", { x: 9, y: 5 }).strokes).not.toEqual(
    written("ink", { x: 8, y: 5 }).strokes,
  );
  // With a seed given the place takes no part in the random draws, so the two notes may differ
  // only by the shift of 100 and 50, up to rounding.
  const [here, there] = [{ seed: 7 }, { seed: 7, x: 100, y: 50 }].map((at) => written("ink", at));
  const moved = there?.strokes.map(({ pts }) => pts.map(([x, y]) => [x - 100, y - 50]));
  here?.strokes.forEach(({ pts }, i) =>
    pts.forEach(([x, y], j) => {
      expect(moved?.[i]?.[j]?.[0]).toBeCloseTo(x, 6);
      expect(moved?.[i]?.[j]?.[1]).toBeCloseTo(y, 6);
    }),
  );
});

test("a joined hand writes on from letter to letter, but not through capitals, figures or dots", () => {
  // A join merges two letters' strokes into one, so the count of strokes shows where the pen was
  // lifted.
  const strokesOf = (text: string) => written(text, { hand: "joined" }).strokes.length;
  expect(strokesOf("one")).toBe(1);
  expect(strokesOf("and")).toBe(1);
  expect(strokesOf("min")).toBe(3); // up to the i, its dot, and on
  expect(strokesOf("née")).toBe(2);
  expect(strokesOf("no2")).toBe(2);
  expect(strokesOf("On")).toBe(2);
  expect(strokesOf("sun")).toBe(2);
});

test("a long note wraps, shrinks a little, and is cut with three dots at last", () => {
  const wrapped = written(PANGRAM, { size: 40, maxWidth: 500 });
  expect(wrapped).toMatchObject({ size: 40, truncated: false });
  expect(wrapped.lines).toBeGreaterThan(2);
  for (const line of wrapped.lineBoxes) expect(line.w).toBeLessThanOrEqual(500);

  // One line fewer than size 40 needs forces fit to shrink, by 0.94 a step: 37.6, 35.3 and so on,
  // at the lowest 29.4, since the next step would fall below 0.72 of 40.
  const shrunk = written(PANGRAM, { size: 40, maxWidth: 500, maxLines: wrapped.lines - 1 });
  expect(shrunk).toMatchObject({ lines: wrapped.lines - 1, truncated: false });
  expect(shrunk.size).toBeLessThan(40);

  const cut = written(PANGRAM, { size: 40, maxWidth: 300, maxLines: 1 });
  expect(cut).toMatchObject({ lines: 1, truncated: true });
  // addDots appends its strokes to the last word, so the dots are the note's last three.
  expect(cut.strokes.slice(-3).every(({ pts }) => extent(pts, 0) < 5)).toBe(true);

  // A word is not split: one wider than the limit gets a line of its own and overruns it.
  expect(written("incomprehensibilities ok", { maxWidth: 50 }).lineBoxes[0]?.w).toBeGreaterThan(50);
  // Four break characters in a row set one flag in splitWords, so no empty line appears.
  expect(written("one\r\n\r\ntwo three").lines).toBe(2);
});

test("a root's bar runs over its whole body, whatever stands there", () => {
  for (const text of ["√2", "√(b² − 4ac)", "√l"]) {
    const { strokes, pen } = written(text, { size: 100 });
    // rootOf puts the bar after the tick and the body, and numbers the whole body as letter 1.
    const bar = strokes.at(-1)?.pts ?? [];
    const body = strokes.filter(({ g }) => g === 1).flatMap(({ pts }) => pts);
    expect(Math.max(...heights(bar))).toBeLessThan(Math.min(...heights(body)) - pen);
    expect(Math.max(...bar.map(([x]) => x))).toBeGreaterThan(Math.max(...body.map(([x]) => x)));
  }
});

test("reports unsupported characters and writes nothing", () => {
  expect(layout("50 ₿ or ₿")).toEqual({ ok: false, missing: ["₿"] });
  expect(layout(" \n ")).toEqual({ ok: false, missing: [] });
  expect([canWrite("E = mc²"), canWrite("日本")]).toEqual([true, false]);
});

function written(text: string, options: LayoutOptions = {}): Note {
  const note = layout(text, options);
  if (!note.ok) throw new Error(`can't write ${note.missing.join(" ")}`);
  return note;
}

function heights(pts: NoteStroke["pts"]): number[] {
  return pts.map(([, y]) => y);
}

function extent(pts: readonly Point[], axis: 0 | 1): number {
  const values = pts.map((point) => point[axis]);
  return Math.max(...values) - Math.min(...values);
}

/**
 * Compares points and not the segments between them, so the result is only as fine as their
 * spacing.
 */
function distance(a: readonly Point[], b: readonly Point[]): number {
  return Math.min(...a.map(([x, y]) => Math.min(...b.map((p) => Math.hypot(p[0] - x, p[1] - y)))));
}

test("a joined hand dots and crosses as it goes: the pen never jumps back across the word", () => {
  const note = layout("invitation", { hand: "joined", size: 100 });
  const strokes = note.ok ? note.strokes.map(({ pts }) => pts) : [];
  // How far left the pen goes from the end of one stroke to the start of the next; a move to the
  // right is negative.
  const back = strokes
    .slice(1)
    .map((pts, i) => (strokes[i]?.at(-1)?.[0] ?? 0) - (pts[0]?.[0] ?? 0));
  // Without any pair of strokes the greatest jump would be -Infinity and the next check would pass
  // on nothing.
  expect(back.length).toBeGreaterThan(0);
  expect(Math.max(...back)).toBeLessThan(20);
});

test.each([
  ["Polish", "Pole trójkąta", "ciężar", "różnica"],
  ["Turkish", "ağırlık", "İki kenar"],
  ["Romanian", "înălțime", "jumătate"],
  ["Hungarian", "erő", "sűrűség"],
  ["Croatian", "međa"],
])("%s notes are handwritten, like the others of their drawing", (_language, ...notes) => {
  // Keeping the unwritable notes makes a failure name them. Decomposition splits ą into a letter
  // and a mark, but ł, đ and ı stay whole and need forms of their own.
  expect(notes.filter((note) => !canWrite(note))).toEqual([]);
});
