import { describe, expect, test } from "vitest";
import { readEditorOps } from "#main/editing/gates/run/editor-ops.ts";
import type { TimelineHandles } from "#main/shared/video-wire.ts";
import { EditStudioEdited } from "../edited/index.ts";
import { stopsInto } from "./edges.ts";
import { EditStudioHandEdits, type Pending } from "./index.ts";

const { step, stateOf, opsOf, count, isFull, carry } = EditStudioHandEdits;
const span = (start: number, end: number) => ({ start, end });

/** Two clips of 75 frames at 25 a second, with three seconds cut out between them. */
const LAYOUT = EditStudioEdited.fromSpec({
  output: { width: 1920, height: 1080 },
  rate: { num: 25, den: 1 },
  duration: 150,
  video: [
    { media: "camera", seq: span(0, 75), src: span(0, 75) },
    {
      media: "camera",
      seq: span(75, 150),
      src: span(150, 225),
      zoom: { keys: [{ frame: 170, scale: 1.2 }] },
    },
  ],
  captions: {
    cues: [
      { seq: span(0, 75), text: "the  the cat" },
      { seq: span(75, 150), text: "sat down here" },
      { seq: span(76, 150), text: "again" },
    ],
  },
});
const word = (w: string, start: number, frame?: number) => ({
  w,
  start,
  end: start + 0.5,
  ...(frame !== undefined && { seq: { start: frame } }),
  trim: w !== "down",
  punch: w !== "sat",
});
const HANDLES: TimelineHandles = {
  v: 1,
  words: [
    word("The", 0, 0),
    word("the,", 1, 25),
    word("cat", 2, 50),
    word("um", 3.2),
    word("well", 4),
    word("sat", 6, 75),
    word("down", 7, 100),
    word("here", 8, 125),
  ],
  cuts: [{ id: "gap", from: 3, to: 6, at: 75, words: [3, 4], kinds: ["filler"], keep: true }],
  captions: [
    { n: 1, start: 0, words: [0, 1, 2] },
    { n: 2, start: 3, words: [5, 6, 7] },
  ],
  zooms: [{ id: "push", seq: 100, word: 6, scale: 1.4, move: true }],
  punch_cap: 1.25,
};
const MODEL = EditStudioHandEdits.model(LAYOUT, HANDLES) ?? expect.fail("no model");

/** Makes each gesture, and returns the changes that then wait. A press that isn't offered fails the test. */
function made(...gestures: (readonly [id: string, gesture: string, text?: string])[]): Pending {
  let pending: Pending = [];
  for (const [id, gesture, text] of gestures) {
    const taken = step(MODEL, pending, id, gesture, text);
    if (!taken.ok) return expect.fail(`${id} ${gesture}: ${taken.why}`);
    ({ pending } = taken);
  }
  return pending;
}
const whyNot = (pending: Pending, id: string, gesture: string, text?: string) => {
  const taken = step(MODEL, pending, id, gesture, text);
  return taken.ok ? null : taken.why;
};

describe("the items", () => {
  test("stand in the timeline's order, and a caption is matched once", () => {
    expect(MODEL.items.video.map(({ id, frame }) => [id, frame])).toEqual([
      ["clip-0", 0],
      ["clip-1", 75],
      ["gap", 75],
      ["push", 100],
    ]);
    expect(MODEL.items.captions.map(({ id, n, text }) => [id, n, text])).toEqual([
      ["caption-1", 1, "the the cat"],
      ["caption-2", 2, "sat down here"],
      ["caption-at-76-2", null, "again"],
    ]);
  });

  test.each([
    { name: "no handles", handles: null },
    { name: "another version's handles", handles: { ...HANDLES, v: 2 } },
    { name: "a word without times", handles: { ...HANDLES, words: [{ w: "a" }] } },
  ])("can be chosen but not changed with $name", ({ handles }) => {
    const model = EditStudioHandEdits.model(LAYOUT, handles) ?? expect.fail("no model");
    expect(model.editable).toBe(false);
    expect(model.items.video.map(({ id, frame }) => [id, frame])).toEqual([
      ["clip-0", 0],
      ["clip-1", 75],
      ["cut-at-75", 75],
      ["punch-1", 95],
    ]);
    for (const item of model.byId.values())
      for (const gesture of ["start-later", "bring-back", "later", "words"])
        expect(step(model, [], item.id, gesture, "a b c").ok).toBe(false);
  });
});

describe("a clip", () => {
  test("gets shorter a word at a time, and keeps one", () => {
    const pending = made(["clip-0", "start-later"], ["clip-0", "start-later"]);
    expect(count(pending)).toBe(1);
    expect(whyNot(pending, "clip-0", "end-earlier")).toBe("not-offered");
    expect(opsOf(MODEL, pending)).toMatchObject([
      { op: "cut_words", first: 0, last: 1 },
      { op: "lock", range: { from: 0, to: 1.5 } },
    ]);
    expect(made(["clip-0", "start-later"], ["clip-0", "start-earlier"])).toEqual([]);
  });

  test("takes a word that can't go by itself out with its stretch", () => {
    const pending = made(["clip-1", "end-earlier"], ["clip-1", "end-earlier"]);
    expect(opsOf(MODEL, pending)).toMatchObject([
      { op: "lock", range: { from: 7, to: 8.5 }, edit: "cut" },
    ]);
  });

  test("grows into the cut beside it, up to where its neighbour has grown", () => {
    const grown = made(["clip-0", "end-later"], ["clip-1", "start-earlier"]);
    expect(opsOf(MODEL, grown)).toMatchObject([
      { range: { from: 3, to: 3.7 }, edit: "keep" },
      { range: { from: 5.75, to: 6 }, edit: "keep" },
    ]);
    let pending = grown;
    for (let taken = step(MODEL, pending, "clip-0", "end-later"); taken.ok;) {
      ({ pending } = taken);
      taken = step(MODEL, pending, "clip-0", "end-later");
    }
    const [, longest] = opsOf(MODEL, pending);
    expect(longest).toMatchObject({ range: { from: 3 } });
    expect(longest?.op === "lock" && longest.range.to).toBeLessThanOrEqual(5.75);
    expect(whyNot([], "clip-0", "start-earlier")).toBe("not-offered");
  });

  test("stops growing into a cut that comes back whole", () => {
    const pending = made(["clip-0", "end-later"], ["clip-0", "start-later"], ["gap", "bring-back"]);
    expect(pending.map(({ key }) => key)).toEqual(["clip-0:start", "gap"]);
    expect(whyNot(pending, "clip-1", "start-earlier")).toBe("not-offered");
    expect(stateOf(MODEL, pending, "gap")).toMatchObject({
      back: true,
      can: { "bring-back": false },
    });
  });
});

test.each([
  {
    name: "words that aren't whole milliseconds",
    words: [[1.00044, 1.30041] as const, [1.4, 1.60049] as const],
  },
  { name: "a pause", words: [] },
])("every stop lies inside a cut with $name, and the last is its end", ({ words }) => {
  const cut = { from_s: 1.00004, to_s: 2.00004, words: [0, words.length - 1] as const };
  const said = words.map(([start, end]) => ({ ...word("a", start), frame: null, start, end }));
  const forward = stopsInto({ words: said }, cut, "forward");
  const back = stopsInto({ words: said }, cut, "back");
  expect(forward.at(-1)).toBe(cut.to_s);
  expect(back.at(-1)).toBe(cut.from_s);
  expect(forward.length).toBeGreaterThan(2);
  expect(forward).toEqual(forward.toSorted((a, b) => a - b));
  expect(back).toEqual(back.toSorted((a, b) => b - a));
});

describe("a caption's words", () => {
  test("are sent from the first place where they are said", () => {
    const pending = made(["caption-1", "words", " The  a cat "]);
    expect(opsOf(MODEL, pending)).toEqual([
      { op: "caption_fix", caption: 1, from: "The the,", to: "The a" },
    ]);
    expect(stateOf(MODEL, pending, "caption-1")).toMatchObject({ words: "The a cat" });
    expect(made(["caption-1", "words", "a b c"], ["caption-1", "words", "The the, cat"])).toEqual(
      [],
    );
  });

  test.each([
    { text: "the cat", why: "count" },
    { text: `the the ${"x".repeat(41)}`, why: "long" },
    { text: "the the dog", why: "busy" },
  ])("$why", ({ text, why }) => {
    const trimmed = made(["clip-0", "end-earlier"]);
    expect(whyNot(trimmed, "caption-1", "words", text)).toBe(why);
    expect(whyNot(trimmed, "caption-at-76-2", "words", "then")).toBe("none");
  });
});

test("a punch-in moves to the next word that can have one, and back", () => {
  const later = made(["push", "later"]);
  expect(opsOf(MODEL, later)).toMatchObject([
    { op: "zoom_remove", id: "push" },
    { op: "zoom_add", word: 7, scale: 1.25 },
    { op: "lock", range: { from: 8, to: 8.5 } },
  ]);
  expect(whyNot(later, "push", "later")).toBe("not-offered");
  expect(made(["push", "later"], ["push", "earlier"])).toEqual([]);
  expect(made(["push", "earlier"])).toMatchObject([{ word: 4 }]); // "sat" can't have one
});

test("the main process takes every change as it is sent", () => {
  const pending = made(
    ["clip-0", "start-later"],
    ["clip-0", "end-later"],
    ["clip-0", "end-later"],
    ["clip-1", "start-earlier"],
    ["clip-1", "end-earlier"],
    ["caption-1", "words", "The the dog"],
    ["push", "earlier"],
  );
  const read = readEditorOps({ ops: opsOf(MODEL, pending), base: 2 }, HANDLES);
  expect(read).toMatchObject({
    ok: true,
    gestures: ["trim", "trim", "trim", "trim", "caption", "punch"],
  });
  expect(
    readEditorOps({ ops: opsOf(MODEL, made(["gap", "bring-back"])), base: 2 }, HANDLES),
  ).toMatchObject({ ok: true, gestures: ["restore"] });
});

test("no more changes are offered than the main process takes at once", () => {
  const words = Array.from({ length: 90 }, (_, at) => word("a", at, at));
  const captions = words.map((_, at) => ({ n: at, start: at / 25, words: [at] }));
  const cues = words.map((_, at) => ({ seq: span(at, at + 1), text: "a" }));
  const layout = EditStudioEdited.fromSpec({
    output: { width: 16, height: 9 },
    rate: { num: 25, den: 1 },
    duration: 90,
    video: [{ media: "camera", seq: span(0, 90), src: span(0, 90) }],
    captions: { cues },
  });
  const model = EditStudioHandEdits.model(layout, { ...HANDLES, words, captions });
  if (!model) return expect.fail("no model");
  let pending: Pending = [];
  const answers = captions.map(({ n }) => {
    const taken = step(model, pending, `caption-${n}`, "words", "b");
    if (taken.ok) ({ pending } = taken);
    return taken.ok ? null : taken.why;
  });
  expect(answers.findIndex((why) => why === "full")).toBe(40);
  expect([isFull(model, []), isFull(model, pending)]).toEqual([false, true]);
  expect(
    readEditorOps({ ops: opsOf(model, pending), base: 1 }, { ...HANDLES, words, captions }).ok,
  ).toBe(true);
});

describe("in another version", () => {
  /** The first clip has lost its first word, and the engine has numbered the rest anew. */
  const spec = (first: number) => ({
    output: { width: 1920, height: 1080 },
    rate: { num: 25, den: 1 },
    duration: 150 - first,
    video: [
      { media: "camera", seq: span(0, 75 - first), src: span(first, 75) },
      { media: "camera", seq: span(75 - first, 150 - first), src: span(150, 225) },
    ],
    captions: {
      cues: [
        { seq: span(0, 75 - first), text: "the cat" },
        { seq: span(75 - first, 150 - first), text: "sat down here" },
      ],
    },
  });
  const next =
    EditStudioHandEdits.model(EditStudioEdited.fromSpec(spec(25)), {
      ...HANDLES,
      words: HANDLES.words.map((said, at) => {
        const { seq, ...rest } = said;
        return at === 0 || !seq ? rest : { ...rest, seq: { start: seq.start - 25 } };
      }),
      cuts: [
        { id: "first", from: 0, to: 1, at: 0, words: [0, 0], kinds: ["cut"], keep: true },
        { id: "pause", from: 3, to: 6, at: 50, words: [3, 4], kinds: ["filler"], keep: true },
      ],
      captions: [
        { n: 7, start: 0, words: [1, 2] },
        { n: 8, start: 2, words: [5, 6, 7] },
      ],
      zooms: [{ id: "push-2", seq: 75, word: 6, scale: 1.4, move: true }],
    }) ?? expect.fail("no model");

  test.each([
    { change: ["gap", "bring-back"], op: { range: { from: 3, to: 6 }, edit: "keep" } },
    { change: ["clip-1", "start-earlier"], op: { range: { from: 5.75, to: 6 }, edit: "keep" } },
    { change: ["clip-1", "start-later"], op: { op: "cut_words", first: 5, last: 5 } },
    { change: ["push", "later"], op: { op: "zoom_remove", id: "push-2" } },
    { change: ["caption-2", "words", "sat down there"], op: { caption: 8, to: "there" } },
    { change: ["clip-0", "end-earlier"], op: null },
    { change: ["caption-1", "words", "the the dog"], op: null },
  ] as const)("$change goes on waiting where its item is the same", ({ change, op }) => {
    const { pending } = carry(MODEL, next, { pending: made(change), typed: null });
    expect(opsOf(next, pending).slice(0, 1)).toMatchObject(op ? [op] : []);
  });

  test("words that were refused become a change once there is room, and words being typed stay", () => {
    const typed = { id: "caption-2", text: "sat down there", refused: "full" } as const;
    const kept = carry(MODEL, next, { pending: [], typed });
    expect(kept).toMatchObject({ pending: [{ id: "caption-8" }], typed: null });
    const typing = { id: "caption-2", text: "sat do", refused: null };
    expect(carry(MODEL, next, { pending: [], typed: typing })).toEqual({
      pending: [],
      typed: { ...typing, id: "caption-8" },
    });
  });
});
