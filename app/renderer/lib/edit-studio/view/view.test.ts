import { expect, test } from "vitest";
import { defaultSpec, type EditSpec, setField } from "#main/jobs/edit-spec/index.ts";
import { EditStudioEdited } from "../edited/index.ts";
import { EditStudioSections, type StudioContext } from "../sections/index.ts";
import type { Price } from "../studio-state.ts";
import {
  type EditorInput,
  EditStudioView,
  type HandInput,
  type HandModel,
  type MadeInput,
  type Reached,
} from "./index.ts";

const CTX: StudioContext = {
  editor: "finalcut",
  file: { name: "Lake.mov" },
  source: { width: 3840, height: 2160, duration_s: 61, fps: "30000/1001" },
  kit: null,
};

function specWith(fields: Record<string, unknown>): EditSpec {
  return Object.entries(fields).reduce(
    (spec, [path, value]) => setField(spec, path, value),
    defaultSpec(),
  );
}

const build = (more: Partial<EditorInput> = {}) =>
  EditStudioView.build({
    sections: EditStudioSections.list(),
    spec: defaultSpec(),
    ctx: CTX,
    part: "overview",
    ...more,
  });

const span = (start: number, end: number) => ({ start, end });
const SPEC = {
  output: { width: 1920, height: 1080 },
  rate: { num: 25, den: 1 },
  duration: 1500,
  video: [
    { media: "camera", seq: span(0, 500), src: span(0, 500) },
    { media: "camera", seq: span(500, 1500), src: span(700, 1700) },
  ],
  captions: { cues: [{ seq: span(0, 100), text: "Like glass" }] },
};
const LAYOUT = EditStudioEdited.fromSpec(SPEC, {
  held: [
    { what: "Match Color", why: "Final Cut’s own" },
    { what: "A title", why: "" },
  ],
});
const MADE: MadeInput = {
  edit: LAYOUT,
  version: 2,
  history: { back: { version: 1 }, forward: null },
};
const made = (more: Partial<MadeInput> = {}, part = "overview") =>
  build({ part, made: { ...MADE, ...more } });

const price = (state: Price["state"], line: string | null = null, why: string | null = null) => ({
  state,
  line,
  why,
});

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
  const spec = specWith({
    "cut.scope": "captions-only",
    "captions.look": "clean",
    "sound.music.on": true,
  });
  expect(build({ spec }).timeline.lanes.map(({ id }) => id)).toEqual(["captions"]);
});

const still = (at_s: number) => ({
  url: "data:image/jpeg;base64,AAAA",
  at_s,
  width: 16,
  height: 9,
});

test("the transport steps between stills only when there are several", () => {
  const stills = [still(5), still(20), still(40)];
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
  expect(keys.length).toBeGreaterThan(EditStudioSections.ORDER.length);
  expect(new Set(keys).size).toBe(keys.length);
});

test("a made edit's card is held as a whole, and says why once", () => {
  const { card } = made({}, "captions");
  if (card.kind !== "part") throw new Error(card.kind);
  expect(card.held?.why).toBe("ask Moxel to change a made edit");
  expect(
    [...card.rows, ...(card.more?.rows ?? [])].every((row) => row.disabled && !row.reason),
  ).toBe(true);
  expect(card.gallery).toMatchObject({ why: null, whyId: card.held?.id });
  expect(card.gallery?.tiles.every(({ sub, disabled }) => sub === "Held" && disabled)).toBe(true);
});

test("each caption look is drawn as itself", () => {
  const { card } = build({ part: "captions" });
  const tiles = card.kind === "part" ? (card.gallery?.tiles ?? []) : [];
  const looks = tiles.flatMap(({ caption, value }) => (caption ? [[caption.look, value]] : []));
  expect(looks.length).toBe(tiles.length - 1);
  expect(looks.every(([look, value]) => look === value)).toBe(true);
  expect(tiles.every(({ caption }) => !caption?.motion)).toBe(true);
});

test("a made edit shows its version, its cuts and the way back", () => {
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
  expect(JSON.stringify(build({ spec }).card)).toContain("phrase.music");
  expect(JSON.stringify(card)).not.toContain("phrase.music");
  expect(parts.find(({ id }) => id === "music")).toMatchObject({
    on: false,
    sub: "None in this edit",
  });
});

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
  expect(line({ version: 1 })).toMatchObject({ undo: null });
  const making = { busy: false, asked: true, change: "making" as const };
  expect(line({ ask: making })).toMatchObject({ mark: false, undo: null });
  expect(made({ ask: making }).chat).toMatchObject({
    busy: {},
    alone: false,
    field: { busy: true },
  });
  expect(made().chat).toMatchObject({ busy: null, alone: true });
});

const MODEL: HandModel = {
  editable: true,
  fps: 25,
  items: {
    video: [
      { kind: "clip", id: "clip-0", n: 1, start: 0, end: 500, from: 0, to: 33, at: "0:00 to 0:20" },
      { kind: "cut", id: "c1", frame: 500, at: 33, kinds: ["pause"], keep: true },
    ],
    captions: [
      {
        kind: "caption",
        id: "caption-1",
        start: 0,
        end: 100,
        from: 0,
        to: 6,
        text: "Like glass",
        label: "Like glass",
      },
    ],
  },
};
const hands = (more: Partial<HandInput>): HandInput => ({
  model: MODEL,
  stateOf: () => null,
  count: 0,
  ...more,
});

test("Tab goes to the item that was reached last, until the picture shows another", () => {
  const stops = (reached: Reached, frame: number) =>
    made({ hands: hands({ reached }), frame }).tracks.flatMap(({ stop }) => stop ?? []);
  const reached = { video: { id: "c1", frame: 200 } };
  expect(stops({}, 0)).toEqual(["tl.caption-1", "tl.clip-0"]);
  expect(stops(reached, 200)).toEqual(["tl.caption-1", "tl.c1"]);
  expect(stops(reached, 201)).toEqual(["tl.caption-1", "tl.clip-0"]);
});

test("the timeline's items are named for screen readers", () => {
  const names = made({ hands: hands({}) }).tracks.flatMap(({ items = [] }) =>
    items.map(({ name }) => name),
  );
  expect(names).toEqual(["Caption: Like glass", "Clip 1, 0:00 to 0:20", "Cut, a pause at 0:20"]);
});

test("the chosen item's card offers what can be done with it now", () => {
  const cut = (keep: boolean) =>
    made({
      hands: hands({
        select: "c1",
        stateOf: () => ({ kind: "cut", kinds: ["pause"], keep, can: { "bring-back": true } }),
      }),
    }).card;
  expect(cut(true)).toMatchObject({
    id: "hand-cut",
    stops: ["hand.bring-back"],
    hand: { rows: [{ label: "A pause" }] },
  });
  expect(cut(false)).toMatchObject({ stops: [] });
  const locked = made({
    hands: hands({
      full: true,
      select: "caption-1",
      stateOf: () => ({ kind: "caption", words: "Like glass", editable: false }),
    }),
  }).card;
  expect(locked).toMatchObject({
    stops: [],
    hand: {
      rows: [
        {
          line: "That’s all one version can take. Make it before you change more",
          field: { value: "Like glass", disabled: true },
        },
      ],
    },
  });

  const fixed = { model: { ...MODEL, editable: false }, select: "c1" };
  expect(made({ hands: hands(fixed) }).card.kind).toBe("overview");
  const history = { back: null, forward: { version: 2 } };
  expect(made({ hands: hands(fixed), history }).card).toMatchObject({
    kind: "hand",
    line: "Only the newest version can be changed by hand. Redo goes back to it",
    hand: null,
  });
  expect(made({ hands: hands({ ...fixed, omitted: "size" }) }).card).toMatchObject({
    kind: "hand",
    hand: null,
  });
});

test.each([
  { refused: "count", line: "Keep the same number of words" },
  { refused: "long", line: "One of these words is too long" },
  {
    refused: "busy",
    line: "Another of your changes uses one of these words. Make the version first",
  },
] as const)("a caption's words that are refused say why: $refused", ({ refused, line }) => {
  const select = "caption-1";
  const stateOf = () => ({ kind: "caption", words: "Like glass", editable: true }) as const;
  const { card } = made({ hands: hands({ select, stateOf, words: "Like grass", refused }) });
  expect(card).toMatchObject({ hand: { rows: [{ line, field: { invalid: true } }] } });
});

test("nothing is changed by hand while another change is made", () => {
  const can = { earlier: true, later: true };
  const stateOf = () => ({ kind: "punch", can }) as const;
  const ask = { busy: true, asked: false, change: "making" } as const;
  expect(made({ ask, hands: hands({ select: "c1", stateOf }) }).card).toMatchObject({
    hand: {
      rows: [
        { line: "Moxel is making your change…", buttons: [{ disabled: true }, { disabled: true }] },
      ],
    },
  });
});

test("changes made by hand wait for the next version, and hold an ask", () => {
  const { hand, header } = made({ hands: hands({ count: 2 }) });
  expect(hand).toMatchObject({
    words: "2 changes",
    make: { label: "Make version 3", disabled: false },
  });
  expect(header.ask).toMatchObject({ busy: false, why: expect.any(String) });
  expect(made({ hands: hands({ count: 2, sending: true }) }).hand).toMatchObject({
    discard: { disabled: true },
    make: { disabled: true },
  });
});

test.each<{ exporting: NonNullable<MadeInput["exporting"]>; line: string }>([
  { exporting: { state: "running", frac: 1.7, eta_s: 59 }, line: "100% · less than a minute left" },
  { exporting: { state: "running", frac: -0.2, eta_s: 90 }, line: "0% · about 2 min left" },
  { exporting: { state: "running", frac: 0.37, eta_s: 0 }, line: "37%" },
  {
    exporting: {
      state: "done",
      name: "Lake.mp4",
      duration_s: 32,
      bytes: 148_200_000,
      srtMissed: true,
      fontsMissed: "Futura",
    },
    line: "Lake.mp4 · 0:32 · 148 MB · Captions file not saved · Another font in place of Futura",
  },
  { exporting: { state: "failed", words: null }, line: "The export stopped" },
])("an export says $line", ({ exporting, line }) => {
  expect(made({ exporting }).sheet?.line).toBe(line);
});

test("the Export sheet offers what this edit has", () => {
  const idle = {
    exporting: { state: "idle" as const },
    finalCut: { ready: true, done: false, opening: false },
  };
  expect(made(idle).sheet).toBeNull();
  const sheet = made({ ...idle, sheet: {} }).sheet;
  expect(sheet?.rows.map(({ key }) => key)).toEqual([
    "export.codec",
    "export.captions",
    "export.fcp",
  ]);
  expect(sheet?.note).toEqual({
    text: "Not in this movie: Match Color and 1 more",
    detail: "Match Color (Final Cut’s own); A title",
  });
  const bare = { ...LAYOUT, tracks: { ...LAYOUT.tracks, captions: [] } };
  expect(
    made({ ...idle, finalCut: null, edit: bare, sheet: {} }).sheet?.rows.map(({ key }) => key),
  ).toEqual(["export.codec"]);
});

test.each<{ of: string; more: Partial<MadeInput>; line: string; keys: string[] }>([
  {
    of: "changes made by hand",
    more: { hands: hands({ count: 2 }) },
    line: "2 changes aren’t made yet, so they won’t be in this movie",
    keys: ["export.close", "export.make", "export.next"],
  },
  {
    of: "words that a caption didn't take",
    more: { hands: hands({ hasUntaken: true }) },
    line: "Your new caption words aren’t made yet, so they won’t be in this movie",
    keys: ["export.close", "export.next"],
  },
  {
    of: "a change that Moxel has",
    more: { ask: { busy: true, asked: true, change: "waiting" } },
    line: "Your change isn’t made yet, so it won’t be in this movie",
    keys: ["export.close", "export.next"],
  },
])("the Export sheet tells of $of", ({ more, line, keys }) => {
  const { sheet } = made({ exporting: { state: "idle" }, sheet: {}, ...more });
  expect(sheet?.line).toBe(line);
  expect(sheet?.actions.map(({ key }) => key)).toEqual(keys);
});
