/*
 * Runs punchInsOf on four one-word sentences, with and without a removal by hand, and compares the
 * words that punch-ins begin on.
 */
import { expect, test } from "vitest";
import type { EditParams } from "#main/shared/video-wire.ts";
import { punchInsOf } from "./punch-ins.ts";

test("a punch-in that the user takes away is not replaced by another one nearby", () => {
  const words = ["One.", "Two.", "Three.", "Four."].map((w, at) => ({
    w,
    start: at * 5,
    end: at * 5 + 4,
  }));
  const edit = {
    params: { zooms: { mode: "punch", every_s: 8 } } as EditParams,
    recording: {
      duration: 20,
      edges: {},
      rate: { num: 25, den: 1 },
      words,
      silences: [],
      loudness: [],
      loudest: 0,
    },
    kept: [{ from: 0, to: 500 }],
  };
  const punchedWords = (removed: number[]) =>
    punchInsOf(edit, { looks: { faces: {}, jumps: {} }, hand: { removed, added: [] } }).map(
      ({ word }) => word,
    );
  // Word 1 starts at frame 125; word 2 follows 125 frames later, under the 200 of 8 seconds, and
  // word 3 after 250.
  expect(punchedWords([])).toEqual([1, 3]);
  // The removed word 1 still counts for the spacing, so word 2 stays out.
  expect(punchedWords([1])).toEqual([3]);
});
