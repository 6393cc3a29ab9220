import { describe, expect, test } from "vitest";
import { VideoTranscriptView as View } from "./index.ts";

/** "Hello there friends. / Um so we sail." with "there" cut, and the pause between them. */
function snapshot(more: object = {}) {
  const said = "Hello there friends. Um so we sail.".split(" ");
  return {
    v: 1,
    words: said.map((w, at) => ({ w, start: at, end: at + 0.9 })),
    sentences: [
      { first: 0, last: 2 },
      { first: 3, last: 6 },
    ],
    removals: [
      { id: "c1", from: 1, to: 1.9, kinds: ["filler"], reasons: [], words: [1, 1], restore: true },
      {
        id: "p1",
        from: 2.9,
        to: 3,
        kinds: ["pause"],
        reasons: [],
        after: 2,
        restore: true,
        tighten: true,
      },
    ],
    suggestions: [{ kind: "filler", first: 3, last: 3, why: "um" }],
    ops: ["cut_words", "cut_sentences", "restore", "tighten_pause"],
    revision: 1,
    duration_s: 7,
    pause_keep_ms: 400,
    ...more,
  };
}

function open(more: object = {}) {
  const snap = View.readSnapshot(snapshot(more));
  return View.create(snap ?? expect.fail("the snapshot was refused"), { runId: "edit-1" });
}

describe("a snapshot with one wrong number", () => {
  const cut = snapshot().removals[0];
  test.each([
    [
      "a sentence that skips a word",
      {
        sentences: [
          { first: 0, last: 2 },
          { first: 4, last: 6 },
        ],
      },
    ],
    ["sentences that stop early", { sentences: [{ first: 0, last: 5 }] }],
    ["a cut beyond the words", { removals: [{ ...cut, words: [1, 7] }] }],
    ["two cuts with one id", { removals: [cut, cut] }],
    ["a word that ends before it starts", { words: [{ w: "a", start: 2, end: 1 }] }],
  ])("is refused: %s", (_, more) => {
    expect(View.readSnapshot(snapshot(more))).toBeNull();
  });

  test("is read without its bad headings and suggestions", () => {
    const read = View.readSnapshot(
      snapshot({
        markers: [
          { at: 0, sentence: 9 },
          { at: 0, sentence: 1, name: "Sea" },
        ],
        suggestions: [{ kind: "retake", sentence: 1, first: 3, last: 5 }],
        pause_keep_ms: 1001,
      }),
    );
    expect(read).toMatchObject({ markers: [{ name: "Sea" }], suggestions: [], pause_keep_ms: 200 });
  });
});

describe("cutting", () => {
  test.each([
    { name: "some words", select: [4, 5], op: { op: "cut_words", first: 4, last: 5 } },
    { name: "a whole sentence", select: [3, 6], op: { op: "cut_sentences", first: 1, last: 1 } },
    {
      name: "all that is left of a sentence, up to its last word",
      select: [0, 2],
      op: { op: "cut_sentences", first: 0, last: 0 },
    },
    {
      name: "one word, where only sentences can be cut",
      select: [4, 4],
      more: { ops: ["cut_sentences"] },
      op: { op: "cut_sentences", first: 1, last: 1 },
    },
  ])("$name", ({ select: [from = 0, to = 0], op, more = {} }) => {
    const m = open(more);
    View.selectRange(m, from, to);
    expect(View.cut(m, "cut")).toEqual({ ok: true });
    expect(View.opsOf(m)).toEqual([expect.objectContaining(op)]);
  });

  test("never takes a word of the user's own change", () => {
    const m = open({ locks: [{ words: [5, 5] }], ops: ["cut_sentences"] });
    View.select(m, 4);
    expect(View.cut(m, "cut")).toMatchObject({ ok: false, why: expect.stringContaining("stays") });
    expect(m.pending).toEqual([]);
  });

  test("takes in the smaller cut that it covers", () => {
    const m = open();
    View.select(m, 4);
    View.cut(m, "strike");
    View.selectRange(m, 3, 5);
    View.cut(m, "cut");
    expect(View.opsOf(m)).toEqual([expect.objectContaining({ first: 3, last: 5 })]);
  });

  test("folds words that are out already, and the arrow keys step over them", () => {
    const m = open();
    View.select(m, 1);
    expect(View.cut(m, "cut")).toEqual({ ok: true });
    expect(m.pending).toEqual([]);
    View.select(m, 0);
    expect(View.move(m, 1)).toEqual({ first: 2, last: 2 });
    expect(View.unhide(m, "c1")).toBe(true);
    expect(View.move(m, -1)).toEqual({ first: 1, last: 1 });
  });
});

test("what names a cut of this version is sent before new cuts, and the same changes go once", () => {
  const m = open();
  View.cutFillers(m);
  View.tightenPauses(m);
  View.restore(m, "c1");
  const ops = View.opsOf(m);
  expect(ops).toEqual([
    { op: "restore", removal_id: "c1" },
    { op: "tighten_pause", removal_id: "p1", keep_ms: 400 },
    { op: "cut_words", first: 3, last: 3, why: "um" },
  ]);
  expect(View.canSend(m)).toBe(true);
  View.markSent(m, ops);
  expect(View.canSend(m)).toBe(false);
  View.restore(m, "p1"); // a pause that comes back whole is not tightened
  expect(View.opsOf(m).map(({ op }) => op)).toEqual(["restore", "restore", "cut_words"]);
});

test("a pause between words that are being cut is not offered", () => {
  const m = open();
  View.selectRange(m, 0, 4);
  View.cut(m, "cut");
  expect([View.counts(m).pauses, View.tightenPauses(m).ok]).toEqual([0, false]);
  View.undo(m);
  expect(View.counts(m).pauses).toBe(1);
});

test("the words of a cut are folded in the version that it makes, those of a strike are not", () => {
  const m = open();
  View.select(m, 4);
  View.cut(m, "strike");
  View.select(m, 6);
  View.cut(m, "cut");
  const hidden = View.markSent(m, View.opsOf(m));
  const removals = [4, 6].map((at) => ({
    ...snapshot().removals[0],
    id: `n${at}`,
    words: [at, at],
  }));
  const next = View.readSnapshot(snapshot({ removals, revision: 2 })) ?? expect.fail();
  const made = View.create(next, { runId: "edit-2", hidden });
  View.select(made, 3);
  expect([View.move(made, 1), View.move(made, 9)]).toEqual([
    { first: 4, last: 4 },
    { first: 5, last: 5 },
  ]);
});

test("bringing back says why nothing came", () => {
  const own = { ...snapshot().removals[0], restore: false };
  const m = open({ removals: [own] });
  const told = (from: number, to: number) => {
    View.selectRange(m, from, to);
    const answer = View.bringBack(m);
    return answer.ok ? "" : answer.why;
  };
  expect(told(0, 2)).toContain("your own change");
  expect(told(4, 5)).toBe("Nothing here is cut.");
});

/** A talk of about ten minutes, with a pause cut after every sentence and a filler at its start. */
function openTalk() {
  const sentences = Array.from({ length: 60 }, (_, at) => ({ first: at * 5, last: at * 5 + 4 }));
  const words = sentences.flatMap(({ first }, at) =>
    "Um we sail out again.".split(" ").map((w, index) => {
      const start = at * 10 + index;
      return { w, start, end: start + 0.9, first };
    }),
  );
  const snapshot = View.readSnapshot({
    v: 1,
    words,
    sentences,
    removals: sentences.map(({ last }, at) => ({
      id: `p${at}`,
      from: at * 10 + 5,
      to: at * 10 + 10,
      kinds: ["pause"],
      reasons: [],
      after: last,
      restore: true,
      tighten: true,
    })),
    suggestions: sentences.map(({ first }) => ({ kind: "filler", first, last: first, why: "um" })),
    ops: ["cut_words", "cut_sentences", "restore", "tighten_pause"],
    revision: 1,
  });
  return View.create(snapshot ?? expect.fail("the snapshot was refused"), { runId: "edit-1" });
}

test.each([
  ["Tighten pauses", View.tightenPauses],
  ["Cut fillers", View.cutFillers],
  ["Bring back all", (m: ReturnType<typeof openTalk>) => View.restoreGroup(m, "pauses")],
] as const)("one click on “%s” leaves changes that a version can be made from", (_, press) => {
  const talk = openTalk();
  expect(press(talk).ok).toBe(true);
  expect(View.canSend(talk)).toBe(true);
});

test("tightened pauses can all come back, also when they fill the version", () => {
  const talk = openTalk();
  View.tightenPauses(talk);
  expect(View.restoreGroup(talk, "pauses").ok).toBe(true);
  expect(View.opsOf(talk).every(({ op }) => op === "restore")).toBe(true);
  expect(View.canSend(talk)).toBe(true);
});
