/*
 * Runs a table of cases against the pages: each builds a spec from the default one, asks a single
 * page for its rows, summary and phrase in a given context, and compares only what the case
 * states. Rows are looked up by id, so a case can name the held reason or the note of one row and
 * leave the others alone. The tests after the table check values that pages work out: times for a
 * new title, language choices, zoom rhythms and the caption preview. They share `specWith`, which
 * lays changes over the default spec.
 */
import { expect, test } from "vitest";
import { defaultSpec, type EditSpec, setField } from "#main/jobs/edit-spec/index.ts";
import { EditStudioSections, type SectionId, type StudioContext } from "./index.ts";

/**
 * What a case leaves out is not compared. The rows are built for every case all the same, so a
 * page that throws on a spec or context fails even where only its summary is stated.
 */
interface Case {
  /**
   * Shown in the test's title after the page, so one name can serve two pages, as "captions only"
   * does for cuts and clips.
   */
  name: string;
  /**
   * Picks the page out of `EditStudioSections` and opens the test's title.
   */
  page: SectionId;
  /**
   * Paths and values laid over the default spec in the order written. They come after the rhythm
   * that the runner sets to null, so a case can give a rhythm of its own.
   */
  set?: Record<string, unknown>;
  /**
   * Left out, the page gets an empty context: no editor, no source, no picked files and no known
   * abilities of the computer.
   */
  ctx?: StudioContext;
  summary?: string;
  /**
   * An empty string is a real expectation, that the page has nothing to say about this edit;
   * leaving the field out skips the check.
   */
  phrase?: string;
  /** By row: its held reason, or each held option with its reason. Null for a live row. */
  held?: Record<string, string | Record<string, string> | null>;
  /**
   * Undefined as a value is checked as well: `cameraFiles: undefined` means that the row asks for
   * nothing once two cameras were picked.
   */
  notes?: Record<string, string | undefined>;
  /** The rows, in order. */
  rows?: string[];
}

/**
 * The value that `isCaptionsOnly` looks for. Cases of three pages use it, because each answers
 * this scope in its own way: cuts holds its switches, clips makes none, and colour keeps its look.
 */
const captionsOnly = { "cut.scope": "captions-only" };
/**
 * The sizes in this sentence are those of `tightRoom`, 1280×720 for the source and 1920×1080 for
 * the frame, so the two have to be changed together.
 */
const NO_ROOM = "the 1280×720 recording already fills the 1920×1080 frame, so a zoom would go soft";
/**
 * The room is listed under the shape it holds for, so the case that uses this context also sets
 * `shape.aspect` to "16:9".
 */
const tightRoom: StudioContext = {
  source: { width: 1280, height: 720 },
  caps: { zoomRooms: { "16:9": { room: false, out: { width: 1920, height: 1080 } } } },
};
/**
 * The two entries in `held` are what the expected note counts as "2 steps wait in the check
 * project"; adding one here changes that sentence.
 */
const proof = {
  ran: true,
  masks: "proven",
  proven: ["Noise Reduction"],
  held: [{ what: "Eyes" }, { what: "Lips" }],
};
/**
 * Expected where the context has no `lutKeys`. The HDR case sets `lutKeys` to true and expects the
 * same row to be live.
 */
const LUT_UNREAD =
  "held until Final Cut’s Custom LUT is read from one of your own projects (a one-time step after your next colour edit)";

/**
 * Most cases put two settings against each other to show which one wins. In the first, cameras and
 * a reference video are both on, yet the rows end at the camera switch, because captions only
 * drops the two rows that pick files. In the titles case two lower thirds count as "2 titles" in
 * the summary, while the page shows one and its note says "And 1 more". In the clips case a reel
 * is asked for with a count of 1, so the summary speaks of one short and the reel row is held.
 */
const CASES: Case[] = [
  {
    name: "captions only",
    page: "cuts",
    set: { ...captionsOnly, cameras: true, "style.reference": "style" },
    summary: "Captions only, nothing cut",
    phrase: "nothing cut",
    rows: ["scope", "pauses", "fillers", "retakes", "clarity", "cameras"],
    held: { scope: null, pauses: "captions only cuts nothing" },
  },
  {
    name: "only tightened",
    page: "cuts",
    set: {
      "cut.pauses": false,
      "cut.fillers": false,
      "cut.retakes": false,
      "cut.clarity": "heavy",
    },
    summary: "Nothing taken out, heavy tighten",
    phrase: "a tighter cut",
  },
  {
    name: "two cameras were picked",
    page: "cuts",
    set: { cameras: true, "cut.retakes": false, "cut.clarity": "light" },
    ctx: { picked: { cameras: ["left.mov", "", "right.mov"] } },
    summary: "Pauses, fillers, light tighten",
    phrase: "cut and tighten the pauses and fillers",
    notes: { cameraFiles: undefined },
  },
  {
    name: "no captions",
    page: "captions",
    set: { "captions.look": "none" },
    summary: "Off",
    phrase: "",
    held: { animate: "no captions on the picture", ownFile: "no captions on the picture" },
  },
  {
    name: "Premiere Pro, a look that lights its words",
    page: "captions",
    set: { "captions.look": "karaoke", "captions.animate": "scale" },
    ctx: { editor: "premiere" },
    summary: "Karaoke, each word growing",
    phrase: "karaoke captions",
    held: {
      animate: {
        Fill: "words move one by one only in a Final Cut edit",
        Grow: "words move one by one only in a Final Cut edit",
        Fade: "words move one by one only in a Final Cut edit",
      },
      title: {
        "Final Cut’s Subtitle": "only a Final Cut edit takes a caption title",
        "My caption pack": "only a Final Cut edit takes a caption title",
      },
      wordBox: null,
      keywords: "that look already lights every word in turn",
    },
  },
  {
    name: "a missing caption pack",
    page: "captions",
    set: { "captions.title": "pack", "captions.burnLang": "fr" },
    ctx: { caps: { captionTitle: { pack: "missing" }, fonts: [] } },
    held: {
      animate: {
        Highlight: "only captions in the spoken language get them",
        Fill: "your captioner couldn’t find that look on this Mac",
        Grow: "your captioner couldn’t find that look on this Mac",
        Fade: "your captioner couldn’t find that look on this Mac",
      },
      emoji: "only captions in the spoken language get them",
      wordBox: "that look keeps each caption one colour",
    },
    notes: {
      font: "Checked against the fonts on this Mac",
      glossary: "Kept as you spell them",
    },
  },
  {
    name: "no outside editor",
    page: "captions",
    ctx: { editorOnly: true },
    held: {
      animate: {
        Highlight: "that look keeps each caption one colour",
        Fill: "not in this version",
        Grow: "not in this version",
        Fade: "not in this version",
      },
    },
    notes: {
      font: "Checked against this PC’s fonts when the plan is made",
      glossary: "Not used yet: only proofreading, translating or a new script use it",
    },
  },
  {
    name: "chapters, a write-up and two texts in Premiere Pro",
    page: "titles",
    set: {
      "outputs.write": true,
      "motion.chapterDissolves": true,
      "outputs.clips.count": 2,
      texts: [
        { kind: "lower-third", text: "Ana", sub: "Guide", fromS: 1, toS: 4 },
        { kind: "lower-third", text: "Bo", fromS: 5, toS: 9 },
      ],
    },
    ctx: { editor: "premiere" },
    summary: "Chapters, a write-up and 2 titles",
    phrase: "chapters plus a write-up",
    rows: [
      "chapters",
      "write",
      "headline",
      "overlay",
      "lower-third",
      "lower-third.sub",
      "lower-third.when",
      "clipHeadline",
    ],
    held: {
      chapters: "the dissolves at chapter changes need them",
      "lower-third": "Premiere Pro takes no titles from this edit yet",
      clipHeadline: "Premiere Pro takes no titles from this edit yet",
    },
    notes: { "lower-third": "And 1 more set by your words" },
  },
  {
    name: "a recording too small for the frame",
    page: "zoom",
    set: { "shape.aspect": "16:9", "motion.mask": true, "motion.fade": true },
    ctx: tightRoom,
    summary: "Held: no room to zoom at this shape",
    phrase: "fades from black",
    held: { zooms: NO_ROOM, every: NO_ROOM, mask: NO_ROOM, fade: null },
  },
  {
    name: "smooth zooms that hide the cuts, in Resolve",
    page: "zoom",
    set: { "motion.zooms": "ease", "motion.mask": true, "motion.fade": true },
    ctx: { editor: "resolve", caps: { zoomTitle: { name: "  ", proven: false } } },
    summary: "Smooth zooms, jump cuts hidden, fades",
    phrase: "smooth zooms that hide the jump cuts plus fades",
    held: {
      zooms: null,
      zoomTitle: "waits until a render proves it zooms; punch-ins use Final Cut’s own zoom",
      zoomThrough: "a Final Cut transition for now",
      towardFace: "waits until Final Cut proves where it moves the picture",
    },
  },
  {
    name: "only hidden jump cuts",
    page: "zoom",
    set: { "motion.zooms": "off", "motion.mask": true, "motion.rhythm": { everyS: 6, scale: 1.2 } },
    summary: "No zooms, jump cuts hidden",
    phrase: "punch-ins that hide the jump cuts",
    held: { every: "turn punch-ins on first", close: null },
  },
  {
    name: "an isolated voice where Final Cut takes it",
    page: "sound",
    set: { "sound.level": "youtube", "sound.isolate": true },
    ctx: { caps: { voiceIsolation: true, soundEffects: { whoosh: true, hit: false } } },
    summary: "YouTube loudness, voice isolated",
    phrase: "YouTube loudness with the voice isolated",
    held: { effects: { "On titles": "none found on this Mac", Both: "none found on this Mac" } },
  },
  {
    name: "an isolated voice where Final Cut takes none",
    page: "sound",
    set: { "sound.isolate": true },
    summary: "Automatic loudness, voice isolated",
    phrase: "a clean voice at a steady level",
    held: { isolate: "your sound engineer cleans up background noise and hum instead" },
  },
  {
    name: "a loudness of the user's own in Premiere Pro",
    page: "sound",
    set: { "sound.level": -16, "sound.muteWords": ["damn"] },
    ctx: { editor: "premiere" },
    summary: "-16 LUFS loudness",
    phrase: "-16 LUFS loudness",
    held: { isolate: null, bleepMode: "only a Final Cut edit mutes words for now" },
    notes: { isolate: "Your editor does it after the import" },
  },
  {
    name: "a made edit says what plays",
    page: "sound",
    set: { "sound.isolate": true },
    ctx: { made: true, editor: "resolve" },
    phrase: "the voice at a steady level",
  },
  {
    name: "off",
    page: "music",
    summary: "Off",
    phrase: "",
    held: { on: null, from: "turn the music on first", mood: "turn the music on first" },
  },
  {
    name: "loops with a mood",
    page: "music",
    set: { "sound.music.on": true, "sound.music.mood": "calm" },
    summary: "From your loops, calm",
    phrase: "music from your loops",
  },
  {
    name: "before Final Cut's LUT was read",
    page: "colour",
    set: { "colour.grade": "warm", "colour.look": "teal-amber" },
    ctx: { source: { encoding: "s-log3" } },
    summary: "Held: Warmer, Teal & Amber",
    phrase: "",
    held: { grade: LUT_UNREAD, "fcp.match-color": null },
    notes: { grade: "Made from this recording’s own colour, as a look you can switch off" },
  },
  {
    name: "an HDR recording matched to a video",
    page: "colour",
    set: { "colour.grade": "reference", "colour.look": "steel" },
    ctx: { source: { encoding: "hlg" }, caps: { lutKeys: true, nativeRuling: "no" } },
    summary: "Matched to a video, Steel",
    phrase: "colour matched to a video with the Steel look",
    held: { grade: null, "fcp.match-color": "Final Cut’s own features are switched off" },
    notes: {
      grade:
        "Only its colour is used; your recording stays as it is. This HDR recording is brought down to Rec. 709 first, by Final Cut’s own conform",
      reference: "Choose it before you show the plan",
    },
  },
  {
    name: "captions only keeps the look",
    page: "colour",
    set: { ...captionsOnly, "colour.grade": "cool", "colour.look": "steel" },
    ctx: { editor: "resolve" },
    phrase: "the Steel look",
  },
  {
    name: "before the check",
    page: "skin",
    set: { "skin.retouch": "natural" },
    summary: "Natural touch-up, in a check",
    phrase: "",
    notes: {
      retouch:
        "Until Final Cut confirms it once, the touch-up goes in a separate check project, not your edit. Eyes, brows and lips stay sharp; none if there’s no face",
    },
  },
  {
    name: "proven, with the check switched off since",
    page: "skin",
    set: { "skin.retouch": "subtle" },
    ctx: { caps: { skinProof: proof, skinCheckOff: true } },
    summary: "Subtle touch-up",
    phrase: "a subtle touch-up",
    held: { retouch: null },
    notes: {
      retouch:
        "Final Cut confirmed it; 2 steps wait in the check project. Eyes, brows and lips stay sharp; none if there’s no face",
    },
  },
  {
    name: "no outside editor",
    page: "skin",
    set: { "skin.retouch": "stronger" },
    ctx: {
      editorOnly: true,
      caps: { skinProof: { ran: true, masks: "to-look", retry: ["look"] } },
    },
    summary: "Held: Stronger touch-up",
    held: { retouch: "Held in this version. Nothing from your recording leaves this PC" },
  },
  {
    name: "Resolve reads folders where an event was asked for",
    page: "broll",
    set: { "broll.from": "event", "broll.layout": "pip" },
    ctx: { editor: "resolve" },
    summary: "From folders you pick",
    phrase: "cutaways from your footage",
    rows: ["from", "folders", "layout"],
    held: {
      from: { "This event": "DaVinci Resolve has no Final Cut event to read; pick folders" },
      layout: {
        "You in the corner":
          "Only Final Cut Pro takes this layout; DaVinci Resolve plays each cutaway full frame",
        Split: "A split screen waits on a check on a Mac",
      },
    },
  },
  {
    name: "the user in the corner",
    page: "broll",
    set: { "broll.from": "event", "broll.layout": "pip" },
    summary: "From this event, you in the corner",
    phrase: "cutaways from this event",
    rows: ["from", "layout"],
  },
  {
    name: "a folder with a long name",
    page: "broll",
    set: { "broll.from": "folders" },
    ctx: { picked: { broll: ["Everything we filmed on the island in July"] } },
    summary: "From Everything we filmed on the island…",
  },
  {
    name: "captions only",
    page: "clips",
    set: captionsOnly,
    summary: "Captions only, nothing cut",
    phrase: "",
    held: {
      make: null,
      count: "Captions only makes no clips",
      range: "Captions only makes no clips",
      follow: "Captions only keeps the picture as it is",
    },
  },
  {
    name: "one clip makes no reel",
    page: "clips",
    set: { "outputs.clips.count": 1, "outputs.clips.reel": true, "shape.aspect": "9:16" },
    ctx: { editor: "premiere" },
    summary: "The edit and one short",
    phrase: "one short",
    held: {
      reel: "A reel needs two clips or more",
      together: "Final Cut Pro only",
      hookFirst: "Not checked in Final Cut yet",
      layout: {
        "Whole picture, black bars":
          "Only Final Cut Pro fits the whole picture; Premiere Pro fills the frame",
        "Whole picture, blurred bars": "Waits until Final Cut’s blur is checked on a Mac",
        "Two speakers side by side": "Waits until a crop is checked in Final Cut",
        "Screen with you beside it": "Waits until a crop is checked in Final Cut",
        "Gameplay with you above": "Waits until a crop is checked in Final Cut",
      },
      follow: "Only Final Cut Pro follows you; Premiere Pro keeps the middle of the picture",
    },
  },
  {
    name: "a reel of three",
    page: "clips",
    set: {
      "outputs.clips.count": 3,
      "outputs.clips.reel": true,
      "shape.aspect": "1:1",
      "shape.layout": "fit",
    },
    summary: "The edit and a highlight reel",
    phrase: "a highlight reel",
    held: { together: null, follow: "The whole picture is in the frame already" },
  },
  { name: "signed out", page: "brand", summary: "Not available", phrase: "", rows: [] },
];

/**
 * Each `setField` result is handed to the next call, so the spec that comes back carries all the
 * changes. Without fields the result is the default spec itself. Entries apply in the order they
 * are written, which matters when two paths touch the same part.
 */
function specWith(fields: Record<string, unknown> = {}): EditSpec {
  return Object.entries(fields).reduce(
    (spec, [path, value]) => setField(spec, path, value),
    defaultSpec(),
  );
}

// `page` is renamed to `id` because the section itself takes that name below. The rest of the case
// goes into `expected`, and a missing context becomes an empty one, since the pages read members
// from it.
test.each(CASES)("$page: $name", ({ page: id, set, ctx = {}, ...expected }) => {
  const page = EditStudioSections[id];
  // A null rhythm gives every case the same start whatever the default is. Since `set` is spread
  // after it, the case about hidden jump cuts still gets its own rhythm of 6 seconds at 1.2.
  const spec = specWith({ "motion.rhythm": null, ...set });
  // A map keeps the order in which ids were added, so its keys can be compared with the expected
  // order of rows further down.
  const rows = new Map(page.rows(spec, ctx).map((row) => [row.id, row]));
  // Compared with undefined and not tested for truth, because an empty string has to be checked
  // too; the phrase below depends on this.
  if (expected.summary !== undefined) expect(page.summary(spec, ctx)).toBe(expected.summary);
  if (expected.phrase !== undefined) expect(page.phrase(spec, ctx)).toBe(expected.phrase);
  // An empty array is truthy, so the signed-out brand page, which expects no rows, is checked as
  // well. The comparison covers the order and allows no extra row.
  if (expected.rows) expect([...rows.keys()]).toEqual(expected.rows);
  for (const [row, why] of Object.entries(expected.held ?? {})) {
    // The defaults let a row without options, or an id that the page doesn't show, come out as
    // null in `found`.
    const { held, options = [] } = rows.get(row) ?? {};
    // Live options add nothing, and each held one adds a pair of label and reason. The pair sits
    // in an outer array because `flatMap` takes one level away, and the pair has to survive for
    // `Object.fromEntries`.
    const heldOptions = options.flatMap((it) => (it.held ? [[it.label, it.held.why]] : []));
    // Three shapes can come out, the same three that a case can state. A reason on the whole row
    // wins and gives a string; otherwise held options give a record by label; a row with neither
    // gives null, which means live.
    const found = held?.why ?? (heldOptions.length > 0 ? Object.fromEntries(heldOptions) : null);
    // The record is compared as a whole, so an option that is held but not listed fails the case.
    // For cutaways in Resolve, `from` must hold "This event" and nothing else. The row's id is
    // passed as the message, to tell which row failed.
    expect(found, row).toEqual(why);
  }
  // Going through the entries keeps a row whose note is given as undefined, so the absence of a
  // note is compared too.
  for (const [row, note] of Object.entries(expected.notes ?? {}))
    expect(rows.get(row)?.note, row).toBe(note);
});

test("a new lower third stands within a short recording", () => {
  // Only the length of the recording varies between the calls; the spec is the default one both
  // times.
  const row = (duration_s: number | null) =>
    EditStudioSections.titles
      .rows(specWith(), { source: { duration_s } })
      .find(({ id }) => id === "lower-third");
  // The four seconds of the usual stretch don't fit into 2.5, so the title ends with the recording
  // at 2.5 and starts at 0.5, which leaves it two seconds.
  expect(row(2.5)?.item).toMatchObject({ index: -1, base: { fromS: 0.5, toS: 2.5 } });
  // Without a known length nothing limits the title, and it runs from 1 to 5.
  expect(row(null)?.item).toMatchObject({ base: { fromS: 1, toS: 5 } });
});

test("a second line that the user's words asked for is shown, and can be taken away", () => {
  const rows = EditStudioSections.captions.rows(specWith({ "captions.bilingual": "en" }), {});
  const options = rows.find(({ id }) => id === "bilingual")?.options;
  // Null comes first and is the choice that takes the second line away; "en" is there because the
  // spec already has it.
  expect(options?.map(({ value }) => value)).toEqual([null, "en"]);
});

// The rhythm is one field with two members, set by two rows. Each option therefore has to carry
// the whole object, or choosing a pace would lose the zoom's size and the other way round.
test("a rhythm keeps its other half", () => {
  const valuesOf = (rhythm: object | null) => {
    const rows = EditStudioSections.zoom.rows(specWith({ "motion.rhythm": rhythm }), {});
    // Position 1 is the second option of each row. The optional steps turn a missing row or list
    // into undefined instead of an error.
    return ["every", "close"].map((id) => rows.find((it) => it.id === id)?.options?.at(1)?.value);
  };
  // With no rhythm set, a pace of 4 seconds comes with a scale of 1.1, so that choice is complete
  // by itself. `close` has no value to offer at that position.
  expect(valuesOf(null)).toEqual([{ everyS: 4, scale: 1.1 }, undefined]);
  // From 8 seconds at 1.3, the first row changes 8 to 4 and keeps 1.3, and the second changes 1.3
  // to 1.2 and keeps 8.
  expect(valuesOf({ everyS: 8, scale: 1.3 })).toEqual([
    { everyS: 4, scale: 1.3 },
    { everyS: 8, scale: 1.2 },
  ]);
});

test("draws the captions on the edit's frame, with the user's changes", () => {
  const spec = specWith({ "shape.aspect": "9:16", "captions.shadow": "none" });
  // Only the first layer is looked at. If the preview gave none, `layer` would be undefined and
  // the match below would fail.
  const [layer] = EditStudioSections.captions.preview(spec, {});
  // The "none" set for the shadow arrives as null in the layer. Members that aren't named here may
  // have any value.
  expect(layer).toMatchObject({
    kind: "caption",
    lookLabel: "Clean",
    shadow: null,
    place: { edge: "bottom", pct: 38 },
  });
});
