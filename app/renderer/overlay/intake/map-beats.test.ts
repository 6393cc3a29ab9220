/*
 * Runs mapBeats and filterDuplicateBeats on hand-made beats, with no scene mounted. The first
 * tests check how a reply's beats turn into playable ones: closing point tags, then targets found
 * by token, by name or not at all. The last one feeds beats that are already playable to the
 * duplicate filter and counts what is left.
 */
import { expect, test } from "vitest";
import type { OverlayShow, SceneBeat } from "#bridge/types/overlay.ts";
import { emptyDedup, filterDuplicateBeats } from "./dedup.ts";
import { mapBeats, type ScriptBeat } from "./map-beats.ts";

const viewBox = { w: 2000, h: 1000 };
const map = (beats: SceneBeat[], more: Partial<OverlayShow> = {}) =>
  mapBeats({ beats, viewBox, ...more });
const msg = (text: string): SceneBeat => ({ kind: "msg", text });
const target = (token: string, label: string): SceneBeat => ({ kind: "target", token, label });

// Both notes of the first case end in a tag, but only Share at 40,50 is played; the second tag is
// cut from its text and lost.
test.each([
  {
    said: "a point at a note's end is played last",
    beats: [msg("Press it [POINT:40,50:Share]"), msg("Then wait [POINT:1,2:x]")],
    mapped: [msg("Press it"), msg("Then wait"), { kind: "point", x: 40, y: 50, label: "Share" }],
  },
  {
    said: "a note that is only a point says nothing",
    beats: [msg("[POINT:40,50:Share]")],
    mapped: [{ kind: "point", x: 40, y: 50, label: "Share" }],
  },
  {
    said: "a point of its own leaves the notes alone",
    beats: [msg("Here [POINT:1,2:x]"), { kind: "point", none: true } as const],
    mapped: [msg("Here [POINT:1,2:x]"), { kind: "point", none: true }],
  },
])("$said", ({ beats, mapped }) => {
  expect(map(beats)).toEqual(mapped);
});

const share = (x: number, more = {}) => ({
  bounds: { x, y: 500, w: 120, h: 40 },
  role: "AXButton",
  label: "Share",
  ...more,
});

// Both elements have the same name, so only the token can lead to x 900.
test("a target becomes the outline of its element", () => {
  const axTargets = { n1: share(100), n2: share(900) };
  const [outline] = map([target("n2", "Share")], { axTargets });
  expect(outline).toMatchObject({ kind: "shape", box: { x: 900 }, __token: "n2" });
});

// “gone” is no key of axTargets, so the name decides, trimmed and in lower case. c covers
// 1,800,000 of 2,000,000, above the 35% limit. The centre of b lies 14 from the pointer and that
// of a 1690, which gives a nearness of 0.99 against 0.24.
test("picks the element near the pointer among two with the same name, and never a window", () => {
  const axTargets = {
    a: share(100),
    b: share(1800),
    c: share(0, { bounds: { x: 0, y: 0, w: 2000, h: 900 } }),
  };
  const [outline] = map([target("gone", "share ")], { axTargets, cursorPos: { x: 1850, y: 510 } });
  expect(outline).toMatchObject({ box: { x: 1800 } });
});

test("keeps an unresolved target as a placeholder that can be found later by name", () => {
  const axTargets = { n1: share(0, { bounds: { x: 0, y: 0, w: 1900, h: 900 } }) };
  const [waits] = map([target("n1", "Share")], { axTargets });
  expect(waits).toMatchObject({ __unresolvedPlaceholder: true, __token: "n1" });
  // Neither leaves a placeholder: a withheld target is dropped at once, and n9 has no name to
  // search by later.
  expect(map([{ kind: "target", withheld: "moved" }, target("n9", "")])).toEqual([]);
});

const line = (text: string): ScriptBeat => ({ kind: "narrate", text });
const ring: ScriptBeat = {
  kind: "shape",
  shape: "circle",
  coords: [
    [9, 9],
    [19, 9],
  ],
  label: "",
};
test.each([
  { said: "a line said twice in a row", beats: [line("Hi."), line("Hi.")], left: 1 },
  { said: "a line again after ink", beats: [line("Hi."), ring, line("Hi.")], left: 3 },
  { said: "the same ring twice", beats: [ring, { ...ring }], left: 1 },
  {
    said: "the same ring in the next step",
    beats: [ring, { kind: "step", text: "" } as const, ring],
    left: 3,
  },
])("$said leaves $left", ({ beats, left }) => {
  // Each case starts with an empty memory, so no beat counts as a repeat of another case's.
  expect(filterDuplicateBeats(beats, emptyDedup())).toHaveLength(left);
});
