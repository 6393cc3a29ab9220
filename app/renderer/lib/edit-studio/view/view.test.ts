/*
 * Checks the model that EditStudioView.build makes for the studio: header, price, summary card,
 * timeline, transport and chat. The helpers build and made take just the fields a test cares
 * about, build for a plan and made for an edit that has a version, and the test then reads a part
 * of the model they return. Playheads and spans are percentages of the shown length, so they
 * depend on it: 61 seconds for the recording in CTX, 1500 frames for the made edit.
 */
import { expect, test } from "vitest";
import { build, CTX, MADE, made, SPEC, span } from "#dev/test-kit/studio-view.ts";
import { defaultSpec } from "#main/jobs/edit-spec/index.ts";
import { EditStudioEdited } from "../edited/index.ts";
import { EditStudioSections, type StudioContext } from "../sections/index.ts";
import type { Price } from "../studio-state.ts";
import { EditStudioView, type MadeInput } from "./index.ts";

const price = (state: Price["state"], line: string | null = null, why: string | null = null) => ({
  state,
  line,
  why,
});

// The dot in a priced line is where it breaks in two, cost before and time after. A stale price
// gives its first line to the warning, so the cost stays and the time is dropped.
test.each([
  {
    price: price("priced", "About 73 credits, 169 at most · ready in 3 min"),
    lines: ["About 73 credits, 169 at most", "ready in 3 min"],
  },
  { price: price("priced", "Free"), lines: ["Free"] },
  { price: price("priced"), lines: ["Show the plan", "to see what it costs"] },
  {
    price: price("stale", "73 credits · ready in 3 min"),
    lines: ["Changed since this price", "73 credits"],
  },
  { price: price("making"), lines: ["This edit is being made"] },
  { price: price("made"), lines: ["This edit is made"] },
  { price: price("failed"), lines: ["I couldn’t price this edit"] },
  { price: { state: "pricing" as const }, lines: ["Working out the price…"] },
])("the price is told in two short lines: $lines", ({ price: given, lines }) => {
  expect(build({ price: given }).footer.lines).toEqual(lines);
});

test("the header names the recording and the editors that this computer takes", () => {
  const { file, editor } = build({ ctx: { ...CTX, editors: ["finalcut"] } }).header;
  expect(file).toMatchObject({
    line: "Lake.mov · 1:01 · 4K 29.97p",
    meta: "1:01 · 4K 29.97p · Final Cut Pro",
  });
  expect(editor?.options.map(({ held }) => held?.why)).toEqual([
    undefined,
    "edits go to Final Cut Pro for now",
    "edits go to Final Cut Pro for now",
  ]);
  const alone = build({ ctx: { ...CTX, editorOnly: true, source: { width: 1280, height: 720 } } });
  expect(alone.header).toMatchObject({ editor: null, file: { meta: "1280×720" } });
});

test("the edit reads as one sentence, and says so when nothing is added", () => {
  const sections = EditStudioSections.list().map((page) => ({
    ...page,
    // Fixed phrases replace the sections' own, so the test checks how phrases are joined and not
    // their wording.
    phrase: () =>
      ({ cuts: "cut the pauses", captions: "bold captions", music: "music" })[page.id as string] ??
      "",
  }));
  const read = (count: number) => {
    const { card } = build({
      sections: sections.filter(({ id }) =>
        ["cuts", "captions", "music"].slice(0, count).includes(id),
      ),
    });
    // The lead is the sentence of an empty plan; otherwise the words come in pieces that read as
    // one text when joined. Another kind of card returns its kind, which then shows in the
    // failure.
    return card.kind === "overview"
      ? (card.lead ?? card.words.map(({ text }) => text).join(""))
      : card.kind;
  };
  expect([0, 1, 2, 3].map(read)).toEqual([
    "Your recording, as it is.",
    "Cut the pauses.",
    "Cut the pauses and bold captions.",
    "Cut the pauses, bold captions and music.",
  ]);
});

// The step between labels grows with the length: 5 seconds for 40, 10 for 61, two hours for nine.
// The last label is the last whole step that fits, so 61 seconds end at 1:00 and nine hours at
// 8:00:00. A length of 0 gives no ticks.
test.each([
  { duration_s: 61, labels: ["0:00", "0:10", "0:20", "0:30", "0:40", "0:50", "1:00"] },
  {
    duration_s: 40,
    labels: ["0:00", "0:05", "0:10", "0:15", "0:20", "0:25", "0:30", "0:35", "0:40"],
  },
  { duration_s: 9 * 3600, labels: ["0:00", "2:00:00", "4:00:00", "6:00:00", "8:00:00"] },
  { duration_s: 0, labels: [] },
])("the ruler of $duration_s seconds", ({ duration_s, labels }) => {
  const { ticks } = build({ ctx: { ...CTX, source: { duration_s } } }).timeline;
  expect(ticks.map(({ label }) => label)).toEqual(labels);
});

test("titles stand where they will be, within the recording", () => {
  const title = (text: string, fromS: number, toS: number) => ({
    kind: "headline",
    text,
    fromS,
    toS,
  });
  // 30.5 is half of 61 seconds, so Lake starts at 50, and its end at 90 seconds is brought back to
  // 100. Late begins just where the recording ends and gets no span.
  const spec = { ...defaultSpec(), texts: [title("Lake", 30.5, 90), title("Late", 61, 70)] };
  const titles = (ctx: StudioContext) =>
    build({ spec, ctx }).tracks.find(({ id }) => id === "titles");
  expect(titles(CTX)).toMatchObject({
    on: true,
    spans: [{ label: "Hook headline: Lake", from: 50, to: 100, at: "0:31 to 1:01" }],
  });
  expect(titles({})).toMatchObject({
    spans: [],
    note: expect.stringContaining("once the recording’s length is read"),
  });
});

test("captions only leaves just the words on the timeline", () => {
  const spec = defaultSpec();
  spec.cut.scope = "captions-only";
  spec.captions.look = "clean";
  // Music is switched on to show that the scope outranks it: its lane must be missing all the
  // same.
  spec.sound.music.on = true;
  expect(build({ spec }).timeline.lanes.map(({ id }) => id)).toEqual(["captions"]);
});

/**
 * previewOf leaves out a still without this JPEG data prefix or without a numeric at_s.
 */
const still = (at_s: number) => ({
  url: "data:image/jpeg;base64,AAAA",
  at_s,
  width: 16,
  height: 9,
});

test("the transport steps between stills only when there are several", () => {
  const stills = [still(5), still(20), still(40)];
  // One step back from the first still is -1, which wraps round to the last one, at 40 seconds; 40
  // of 61 is 65.57 percent.
  const last = build({ stills, moment: -1 });
  expect(last.transport).toMatchObject({ at: "00:00:40:00", next: { id: "next" } });
  expect(last.timeline.playhead).toBeCloseTo(65.57);
  const one = build({ stills: [still(5)], reduceMotion: true }).transport;
  expect(one).toMatchObject({ prev: null, play: null, next: null });
});

test("every control of every page has its own key", () => {
  const keys = EditStudioSections.ORDER.flatMap((part) => {
    const { card } = build({ part, more: [part] });
    if (card.kind !== "part") throw new Error(`${part} has no card`);
    return [...card.rows, ...(card.more?.rows ?? [])].flatMap(EditStudioView.stopsOf);
  });
  // An empty list would have no duplicates either, so the number of keys is checked first.
  expect(keys.length).toBeGreaterThan(EditStudioSections.ORDER.length);
  expect(new Set(keys).size).toBe(keys.length);
});

test("a made edit's card is held as a whole, and says why once", () => {
  const { card } = made({}, "captions");
  if (card.kind !== "part") throw new Error(card.kind);
  expect(card.held?.why).toBe("ask Moxel to change a made edit");
  // The reason stands on the card alone: the rows are disabled without repeating it, and the
  // gallery points to it by whyId.
  expect(
    [...card.rows, ...(card.more?.rows ?? [])].every((row) => row.disabled && !row.reason),
  ).toBe(true);
  expect(card.gallery).toMatchObject({ why: null, whyId: card.held?.id });
  expect(card.gallery?.tiles.every(({ sub, disabled }) => sub === "Held" && disabled)).toBe(true);
});

test("each caption look is drawn as itself", () => {
  const { card } = build({ part: "captions" });
  const tiles = card.kind === "part" ? (card.gallery?.tiles ?? []) : [];
  // The pair is wrapped twice because flatMap takes one level off. Tiles without a caption fall
  // away, and the next check allows exactly one of them.
  const looks = tiles.flatMap(({ caption, value }) => (caption ? [[caption.look, value]] : []));
  expect(looks.length).toBe(tiles.length - 1);
  expect(looks.every(([look, value]) => look === value)).toBe(true);
  expect(tiles.every(({ caption }) => !caption?.motion)).toBe(true);
});

test("a made edit shows its version, its cuts and the way back", () => {
  // Frame 750 of 1500 puts the playhead at 50.
  const { timeline, header, tracks, footer } = made({
    frame: 750,
    exporting: { state: "choosing" },
  });
  expect(timeline).toMatchObject({
    length: "1:00 edited",
    note: "Version 2 · 1 cut",
    playhead: 50,
  });
  expect(header.history).toMatchObject({
    undo: { name: "Undo: back to version 1", disabled: false },
    redo: null,
  });
  expect(header.preset).toBeNull();
  expect(tracks.filter(({ on }) => on).map(({ id }) => id)).toEqual(["captions", "video"]);
  expect(footer.actions).toMatchObject([{ id: "export", disabled: true }]);
  expect(made().footer.actions).toEqual([]);
});

test("a version without cuts and punch-ins isn't said to have them", () => {
  // One clip shows source frames 0 to 1500 at those same frames, so nothing is cut out, and it has
  // no crop.
  const video = [{ media: "camera", seq: span(0, 1500), src: span(0, 1500) }];
  const edit = EditStudioEdited.fromSpec({ ...SPEC, video });
  // The spec is the plan of version 1, before "keep the pauses" and "no punch-ins".
  const { card, timeline } = made({ edit, version: 3 });
  expect(timeline.note).toBe("Version 3");
  if (card.kind !== "overview") return expect.fail(card.kind);
  const said = card.words.map(({ text }) => text).join("");
  expect(said).not.toMatch(/pauses|punch-ins/);
});

test("music that was asked for and not found isn't said to have been made", () => {
  const spec = defaultSpec();
  spec.sound.music.on = true;
  const { card, parts } = build({ spec, made: MADE });
  // The same spec is read twice. As a plan, its card has the music phrase, which proves that the
  // searched text is the right one; with MADE the phrase must be gone, although the spec still
  // asks for music.
  expect(JSON.stringify(build({ spec }).card)).toContain("phrase.music");
  expect(JSON.stringify(card)).not.toContain("phrase.music");
  expect(parts.find(({ id }) => id === "music")).toMatchObject({
    on: false,
    sub: "None in this edit",
  });
});

// The button goes away once done is set, but stays after a failure, so that opening can be tried
// again.
test.each([
  { state: { ready: true, done: false, opening: false }, words: "", actions: ["open-fcp"] },
  {
    state: { ready: true, done: false, opening: true },
    words: "Opening in Final Cut Pro…",
    actions: ["open-fcp"],
  },
  { state: { ready: true, done: true, opening: false }, words: "In Final Cut Pro", actions: [] },
  {
    state: { ready: true, done: false, failed: true as const, opening: false },
    words: "Couldn’t open in Final Cut Pro",
    actions: ["open-fcp"],
  },
])("Final Cut Pro: $words", ({ state, words, actions }) => {
  const { footer } = made({ finalCut: state });
  expect(footer.words).toBe(words);
  expect(footer.actions.map(({ id }) => id)).toEqual(actions);
});

test("Undo stands under Moxel's newest line while its version is shown and nothing is live", () => {
  const thread = [
    { who: "me" as const, text: " Shorter " },
    { who: "moxel" as const, text: "Version 2 is ready.", tone: "done" as const, version: 2 },
  ];
  const line = (more: Partial<MadeInput>) => made({ thread, ...more }).chat?.items.at(-1);
  expect(line({})).toMatchObject({
    skin: "purple",
    mark: true,
    undo: { key: "chat.undo", id: "undo" },
  });
  // The line tells of version 2, so with version 1 on show an undo under it would belong to
  // another version.
  expect(line({ version: 1 })).toMatchObject({ undo: null });
  const making = { busy: false, asked: true, change: "making" as const };
  // A change in the making takes both the mark and the undo from the older line.
  expect(line({ ask: making })).toMatchObject({ mark: false, undo: null });
  expect(made({ ask: making }).chat).toMatchObject({
    busy: {},
    alone: false,
    field: { busy: true },
  });
  expect(made().chat).toMatchObject({ busy: null, alone: true });
});
