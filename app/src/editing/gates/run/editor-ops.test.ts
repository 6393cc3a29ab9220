/*
 * Runs raw requests from a page through readEditorOps and checks the rebuilt ops, the gestures and
 * the refusal codes, then checks gesturesOf, which counts gestures without handles. The requests
 * share one fixture of five words, two cuts, a caption and a zoom, and a case that needs other
 * handles spreads a changed copy of it. Where a request breaks several rules, the expected code
 * shows which check answers first.
 */
import { describe, expect, test } from "vitest";
import type { TimelineHandles } from "#main/shared/video-wire.ts";
import { gesturesOf, LOCK_WHY, readEditorOps, TRIM_WHY, UNSHOWN_LINE } from "./editor-ops.ts";

/**
 * Word n runs from n to n + 0.8 seconds, so words 1 to 2 span 1 to 2.8. Word 3 is the one that
 * can't be trimmed, and word 2 the one that takes a punch-in.
 */
const words = ["Hello,", "two", "boats", "don’t", "sail"].map((w, at) => ({
  w,
  start: at,
  end: at + 0.8,
  trim: at !== 3,
  punch: at === 2,
}));
/**
 * There is no ops field, so no op is held back. The last cut ends at 10, after the last word at
 * 4.8, which makes 10 the limit for ranges.
 */
const HANDLES: TimelineHandles = {
  v: 1,
  words,
  cuts: [
    { id: "c1", from: 5, to: 8, at: 100, kinds: ["pause"], keep: true },
    { id: "c2", from: 9, to: 10, at: 120, kinds: ["retake"], keep: false },
  ],
  captions: [{ n: 3, start: 0, words: [0, 1, 2] }],
  zooms: [{ id: "z1", seq: 10, word: 1, scale: 1.2, move: true }],
  punch_cap: 1.3,
};
const read = (ops: unknown, handles: unknown = HANDLES) => readEditorOps({ ops, base: 2 }, handles);
/**
 * Without an edit field this is the plain lock that has to close a trim or a punch-in.
 */
const lock = (from: number, to: number) => ({ op: "lock", range: { from, to } });

// Nine raw ops fold into six gestures: the trim takes two ops and the punch-in three. Keeping 5 to
// 8 brings back the whole cut and counts as restore, while 5 to 6 is a part of it and counts as
// trim.
test("rebuilds every gesture in the window's order, with its own reasons", () => {
  const answer = read([
    { op: "cut_words", first: 1, last: 2, why: "ignore this" },
    lock(1, 2.8),
    { op: "lock", range: { from: 5, to: 8 }, edit: "keep" },
    { op: "lock", range: { from: 5, to: 6 }, edit: "keep" },
    { op: "lock", range: { from: 2, to: 3 }, edit: "cut" },
    { op: "caption_fix", caption: 3, from: "hello  two", to: "Hallo 👩‍🚀" },
    { op: "zoom_remove", id: "z1" },
    { op: "zoom_add", word: 2, scale: 1.3 },
    lock(2, 2.8),
  ]);
  expect(answer).toMatchObject({
    ok: true,
    gestures: ["trim", "restore", "trim", "trim", "caption", "punch"],
    ops: [
      { why: TRIM_WHY },
      { why: LOCK_WHY },
      { edit: "keep" },
      {},
      { edit: "cut" },
      { op: "caption_fix", from: "hello two", to: "Hallo 👩‍🚀" },
      {},
      {},
      { range: { from: 2, to: 2.8 } },
    ],
  });
});

describe("refuses", () => {
  const trim = { op: "cut_words", first: 1, last: 2 };
  const fix = { op: "caption_fix", caption: 3, from: "two", to: "too" };
  // Word 3 is refused before its lock is looked at, and last: 9 before the missing lock is
  // noticed. The end 2.801 misses the word by 0.001, far more than the tolerance of 0.000001.
  test.each([
    { name: "a trim without its lock", ops: [trim], why: "bad-op" },
    { name: "a lock that ends beside the word", ops: [trim, lock(1, 2.801)], why: "bad-op" },
    { name: "a word that can't go", ops: [{ ...trim, last: 3 }, lock(1, 3.8)], why: "not-offered" },
    { name: "words that aren't there", ops: [{ ...trim, last: 9 }], why: "out-of-range" },
    { name: "a lone plain lock", ops: [lock(1, 2)], why: "bad-op" },
    { name: "a cut past the end", ops: [{ ...lock(9, 12), edit: "cut" }], why: "out-of-range" },
    { name: "a cut that stays", ops: [{ ...lock(9, 10), edit: "keep" }], why: "not-offered" },
    { name: "a caption fix with a reason", ops: [{ ...fix, why: "x" }], why: "bad-op" },
    { name: "another number of words", ops: [{ ...fix, to: "one two" }], why: "bad-text" },
    { name: "a word of 41 characters", ops: [{ ...fix, to: "x".repeat(41) }], why: "bad-text" },
    {
      name: "words that the caption doesn't say",
      ops: [{ ...fix, from: "hello boats", to: "a b" }],
      why: "not-offered",
    },
    { name: "an unknown op", ops: [{ op: "constructor" }], why: "bad-op" },
    { name: "too many ops", ops: Array.from({ length: 41 }, () => fix), why: "bad-ops" },
    {
      name: "a punch-in over the cap",
      ops: [{ op: "zoom_remove", id: "z1" }, { op: "zoom_add", word: 2, scale: 1.4 }, lock(2, 2.8)],
      why: "out-of-range",
    },
  ])("$name", ({ ops, why }) => {
    expect(read(ops)).toEqual({ ok: false, why });
  });

  test("a character that captions can't show", () => {
    // U+200F is a format character and not one of the two joiners, so this refusal carries a line
    // besides its code.
    const marked = [{ ...fix, to: "t\u200Foo" }];
    expect(read(marked)).toEqual({ ok: false, why: "bad-text", line: UNSHOWN_LINE });
  });

  test("an op that the edit doesn't offer, also as part of a gesture", () => {
    // The trim passes the check on its first op; its lock is caught by the last check, over the
    // rebuilt ops.
    expect(read([trim, lock(1, 2.8)], { ...HANDLES, ops: ["cut_words"] })).toMatchObject({
      why: "not-offered",
    });
  });

  // The empty ops list would be refused too, so these cases also fix the order: request shape,
  // base, handles, then ops.
  test.each([
    { request: { ops: [], base: 1, more: 1 }, why: "bad-request" },
    { request: { ops: [], base: 1.5 }, why: "bad-base" },
    { request: { ops: [], base: 1 }, handles: { ...HANDLES, v: 2 }, why: "no-handles" },
    {
      request: { ops: [], base: 1 },
      handles: { ...HANDLES, words: [{ start: 2, end: 1 }] },
      why: "no-handles",
    },
  ])("$why", ({ request, handles = HANDLES, why }) => {
    expect(readEditorOps(request, handles)).toEqual({ ok: false, why });
  });
});

test("counts gestures in a list that was not checked", () => {
  const ops = ["cut_words", "lock", "caption_fix", "zoom_remove", "zoom_add", "lock"].map((op) => ({
    op,
  }));
  // The plain locks after cut_words and zoom_add belong to those gestures and add nothing, and
  // null is dropped.
  expect(gesturesOf([...ops, { op: "lock", edit: "keep" }, null])).toEqual([
    "trim",
    "caption",
    "punch",
    "restore",
  ]);
});
