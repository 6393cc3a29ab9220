/*
 * Runs edit specs through the public functions of this folder, from the check of one field to the
 * hash of a whole spec. The first tests hand raw values to validateSpec and compare the stored
 * form or the exact error list. Later ones lay presets over a user's spec, turn a spec into
 * options and back, and read a spec from spoken words. FULL feeds most of the later tests: it sets
 * nearly every field away from its default, so a value that gets lost on the way shows up. The
 * tests share it and count on it staying unchanged.
 */
import { describe, expect, test } from "vitest";
import { valueAt } from "#page/lib/common/records.ts";
import { FIELDS } from "./fields.ts";
import {
  applyLayers,
  defaultSpec,
  forAnotherRecording,
  keepFixed,
  optionsFromSpec,
  setField,
  specFromOptions,
  specFromWords,
  specHash,
  validateSpec,
} from "./index.ts";

/**
 * Builds the nesting from the last key outwards: "captions.lines" with 2 becomes { captions: {
 * lines: 2 } }.
 */
const withValue = (path: string, value: unknown) =>
  path.split(".").reduceRight<unknown>((inner, key) => ({ [key]: inner }), value);
/**
 * Only the version goes along with the field under test, so an error in the result can only come
 * from that field.
 */
const check = (path: string, value: unknown) =>
  validateSpec({ v: 1, ...(withValue(path, value) as object) });

describe("a field", () => {
  // A valid headline of two seconds. Rows change one or two of its parts, so the verdict of a row
  // hangs on those parts.
  const text = { kind: "headline", text: "Boats", fromS: 1, toS: 3 };
  test.each([
    { path: "captions.shadow", given: "#12ab34", stored: "#12AB34" },
    { path: "captions.shadow", given: "#1a3", stored: undefined },
    { path: "captions.glow", given: "none", stored: "none" },
    { path: "captions.font", given: "  Avenir   Next ", stored: "Avenir Next" },
    { path: "captions.font", given: "../fonts/x", stored: undefined },
    { path: "captions.lines", given: 2, stored: 2 },
    { path: "captions.lines", given: 3, stored: undefined },
    {
      path: "motion.rhythm",
      given: { everyS: 4.2, scale: 1.234 },
      stored: { everyS: 4, scale: 1.23 },
    },
    { path: "motion.rhythm", given: { everyS: 4 }, stored: undefined },
    { path: "sound.level", given: -14.2, stored: -14 },
    { path: "sound.level", given: "podcast", stored: "podcast" },
    { path: "sound.level", given: -5, stored: undefined },
    { path: "sound.muteWords", given: ["Damn", "DAMN", "fu*"], stored: ["damn", "fu*"] },
    { path: "sound.muteWords", given: ["f*"], stored: undefined },
    { path: "sound.muteWords", given: ["two words"], stored: undefined },
    { path: "outputs.clips.prompt", given: "  ", stored: null },
    { path: "outputs.clips.prompt", given: "the storm\nand after", stored: undefined },
    { path: "outputs.clips.range", given: { fromS: 5, toS: 12 }, stored: undefined },
    { path: "captions.glossary", given: ["Kåre=kore"], stored: ["Kåre=kore"] },
    { path: "texts", given: [text], stored: [text] },
    { path: "texts", given: [{ ...text, toS: 1.4 }], stored: undefined },
    {
      path: "texts",
      given: [{ ...text, fromS: 1.8, toS: 2.3 }],
      stored: [{ ...text, fromS: 1.8, toS: 2.3 }],
    },
    { path: "texts", given: [{ ...text, sub: "" }], stored: undefined },
    {
      path: "texts",
      given: [{ ...text, kind: "lower-third", sub: "" }],
      stored: [{ ...text, kind: "lower-third" }],
    },
    { path: "texts", given: [{ ...text, overrides: { size: 3 } }], stored: undefined },
    {
      path: "shape.scenes",
      given: [
        { fromS: 0, toS: 5, layout: "split" },
        { fromS: 5, toS: 9, layout: "fit" },
      ],
      stored: [
        { fromS: 0, toS: 5, layout: "split" },
        { fromS: 5, toS: 9, layout: "fit" },
      ],
    },
    {
      path: "shape.scenes",
      given: [
        { fromS: 0, toS: 5, layout: "split" },
        { fromS: 4, toS: 9, layout: "fit" },
      ],
      stored: undefined,
    },
  ])("$path takes $given as $stored", ({ path, given, stored }) => {
    const { ok, spec, errors } = check(path, given);
    // Undefined in a row means refused. Null does not: a prompt of blanks is accepted and stored
    // as null.
    expect(ok).toBe(stored !== undefined);
    // A refused field must give exactly one error, and that error must name the full path.
    if (spec) expect(valueAt(spec, path)).toEqual(stored);
    else expect(errors).toEqual([expect.stringContaining(`${path} must be`)]);
  });
});

// Order and number of the errors count here. A value that is no object ends the check at once,
// while faults inside an object are collected. The last row already has eight languages, the most
// that fit, so there is no room to add the burned-in "ko".
test.each([
  { given: null, errors: ["an edit spec must be an object"] },
  { given: [], errors: ["an edit spec must be an object"] },
  { given: { cameras: "yes" }, errors: ["v must be 1", "cameras must be true or false"] },
  {
    given: { v: 1, file: "/a", captions: "bold", sound: { music: { path: "/b" } } },
    errors: [
      "file is not part of an edit spec",
      "captions must be an object",
      "sound.music.path is not part of an edit spec",
    ],
  },
  {
    given: { v: 1, fixed: { captions: true, cameras: "yes", editor: false } },
    errors: ["fixed names captions, which is not a field", "fixed.cameras must be true or false"],
  },
  {
    given: {
      v: 1,
      captions: { languages: ["en", "de", "fr", "es", "it", "pt", "hi", "ja"], burnLang: "ko" },
    },
    errors: ["captions.burnLang must be one of the caption languages"],
  },
])("reports every fault of $given", ({ given, errors }) => {
  // A single fault leaves no spec at all, so a caller can't go on with a half-checked one.
  expect(validateSpec(given)).toEqual({ ok: false, spec: null, errors });
});

// Here burnLang "fr" joins the two languages and zoomThrough turns chapters on. The pack item
// falls away because the title is not "pack", and the LUT name because the grade is not "lut".
test("choices bring others with them, or make them void", () => {
  const { spec } = validateSpec({
    v: 1,
    captions: { languages: ["en", "de"], burnLang: "fr", title: "finalcut", packItem: 3 },
    colour: { grade: "warm", lutName: "Dusk" },
    motion: { zoomThrough: true },
  });
  expect(spec).toMatchObject({
    captions: { languages: ["en", "de", "fr"], packItem: null },
    colour: { lutName: null },
    outputs: { chapters: true },
  });
});

// Later layers win. The preset first turns the look from "neon" to "news", then keepFixed(mine)
// puts "neon" back. The font was never fixed, so the preset's "Avenir" stays.
test("a preset never changes what the user set, when the fixed fields lie on top", () => {
  const mine = setField(defaultSpec(), "captions.look", "neon");
  const preset = { captions: { look: "news", font: "Avenir" }, motion: { zooms: "off" } };
  const laid = applyLayers(mine, preset, keepFixed(mine));
  expect(laid).toMatchObject({
    captions: { look: "neon", font: "Avenir" },
    motion: { zooms: "off" },
    fixed: { "captions.look": true },
  });
  // Layering must not write into the spec it starts from: the font of mine is still null after the
  // preset's font was laid on it.
  expect(mine.captions.font).toBeNull();
  expect(() => setField(mine, "captions.look", "/Users/me/look")).toThrow("captions.look must be");
  // The path is checked as well as the value: a name outside the field table throws and nothing is
  // written.
  expect(() => setField(mine, "__proto__.look", "x")).toThrow("is not a field");
  // One partial layer is enough, but the result is still validated, and the error says which step
  // refused it.
  expect(() => applyLayers({ cameras: 1 })).toThrow("these layers make no edit spec: cameras must");
});

/** Every field away from its default, as far as they go together. */
const FULL = {
  v: 1,
  fixed: { "shape.aspect": true },
  editor: "resolve",
  language: "de",
  cameras: true,
  native: ["fcp.match-color"],
  texts: [
    {
      kind: "lower-third",
      text: "Ada",
      sub: "Sailor",
      fromS: 1,
      toS: 4,
      overrides: { color: "#FFFFFF" },
    },
  ],
  shape: {
    aspect: "9:16",
    layout: "split",
    follow: true,
    scenes: [{ fromS: 2, toS: 6, layout: "fit" }],
  },
  cut: { scope: "edit", clarity: "heavy", pauses: false, fillers: true, retakes: false },
  captions: {
    look: "karaoke",
    title: "pack",
    packItem: 2,
    animate: "scale",
    languages: ["de", "en"],
    burnLang: "en",
    script: "roman",
    bilingual: "fr",
    proofread: true,
    keywords: true,
    emoji: true,
    font: "Futura",
    audience: "kids",
    position: "top",
    uppercase: false,
    motion: "none",
    shadow: "none",
    glow: "#00FF00",
    wordBox: true,
    lines: 2,
    speakers: true,
    ownFile: true,
    glossary: ["Ottervale"],
  },
  motion: {
    zooms: "ease",
    rhythm: { everyS: 6, scale: 1.2 },
    zoomTitle: false,
    mask: true,
    fade: true,
    chapterDissolves: true,
    zoomThrough: true,
    push: true,
    towardFace: true,
  },
  sound: {
    level: "off",
    isolate: true,
    clean: false,
    ride: true,
    muteWords: ["damn"],
    bleepMode: "mute",
    effects: "both",
    music: {
      on: true,
      from: "file",
      mood: "calm",
      under: "low",
      gainDb: -12,
      duckDb: -4,
      fadeInS: 1,
      fadeOutS: 2,
    },
  },
  colour: { grade: "lut", lutName: "Dusk", look: "steel", strength: 0.5 },
  skin: { retouch: "subtle" },
  broll: { from: "folders", layout: "pip" },
  style: { mine: true, reference: "colour" },
  outputs: {
    chapters: true,
    write: true,
    clips: {
      count: 3,
      aspect: "1:1",
      reel: false,
      length: "60-90",
      genre: "vlog",
      shape: "tip",
      prompt: "the storm",
      keywords: ["sail"],
      range: { fromS: 60, toS: 300 },
      headline: true,
      together: true,
      hookFirst: true,
    },
  },
};

describe("options", () => {
  test("every field survives the way to the options and back", () => {
    const { spec } = validateSpec(FULL);
    // Guards the round trip below. If FULL held a default somewhere, a field dropped on the way
    // would come back as that same default and the loss would go unseen.
    for (const [path, { def }] of FIELDS) {
      // FULL leaves these four at their defaults. A scope of "captions-only", for one, would strip
      // the editing options, as the next test shows.
      const sameByNeed = ["preset", "cut.fillers", "cut.scope", "outputs.clips.reel"].includes(
        path,
      );
      if (!sameByNeed) expect(valueAt(spec, path), path).not.toEqual(def);
    }
    const options = optionsFromSpec(spec);
    // The fixed marks travel as said: FULL fixes shape.aspect but neither the caption look nor the
    // zooms.
    expect(options.said).toEqual({ aspect: true, captions: false, zooms: false });
    // The editor comes from the context, not from the options. Without it the spec would fall back
    // to "finalcut" and differ.
    expect(specFromOptions(options, { editor: "resolve" })).toEqual(spec);
  });

  test("captions only leave the picture as it is", () => {
    // FULL asks for heavy clarity, zooms and b-roll, so the "off" and null values below come from
    // the scope alone. The colour look and the texts stay.
    const options = optionsFromSpec(applyLayers(FULL, { cut: { scope: "captions-only" } }));
    expect(options).toMatchObject({
      captionsOnly: true,
      clarity: "off",
      zooms: "off",
      broll: null,
      look: "steel",
      zoomTitle: false,
      texts: [{ from_s: 1, to_s: 4 }],
    });
    // These keys must be absent altogether; being off or null is not enough.
    const editing = [
      "cutParts",
      "grade",
      "lutName",
      "reference",
      "said",
      "zoomMask",
      "transitions",
      "layout",
    ];
    // Filtering the keys, rather than testing one by one, makes a failure list the keys that
    // should not be there.
    expect(Object.keys(options).filter((key) => editing.includes(key))).toEqual([]);
  });

  test("no captions and no clips carry none of their choices", () => {
    const spec = applyLayers(FULL, {
      captions: { look: "none" },
      outputs: { clips: { count: 0 } },
    });
    const options = optionsFromSpec(spec);
    // These three stay in the options with their empty values, which is why the pattern below
    // spares "clips" and "clipsAspect".
    expect(options).toMatchObject({ clips: 0, clipsAspect: null, reel: false });
    // The lookahead lets "clips" itself and names that start with "clipsAspect" through and
    // catches longer names such as clipsPrompt.
    const left =
      /^(?:clips(?!$|Aspect)|captionOverrides|glossary|ownSubtitles|proofread|captionFont)/;
    expect(Object.keys(options).filter((key) => left.test(key))).toEqual([]);
  });

  // Neither row sets a title: "fill" brings the "finalcut" title with it, "highlight" leaves it
  // null.
  test.each([
    { animate: "fill", title: "finalcut" },
    { animate: "highlight", title: null },
  ])("words that $animate play in the title $title", ({ animate, title }) => {
    expect(optionsFromSpec(applyLayers({ captions: { animate } })).captionTitle).toBe(title);
  });

  test("an option that no field can hold refuses the spec", () => {
    // The mood is reported before the clip count although clips is given first, because errors
    // follow the order of the field table.
    expect(() => specFromOptions({ clips: 11, musicMood: "soggy" }, {})).toThrow(
      /these options make no edit spec: sound.music.mood must be .*; outputs.clips.count must be/,
    );
  });
});

test("a spec for another recording keeps no seconds of this one", () => {
  const spec = applyLayers(FULL);
  const other = forAnotherRecording(spec);
  // One text in both lists together proves two things: the copy lost its text and the original
  // kept its own.
  expect(other.texts.concat(spec.texts)).toHaveLength(1);
  expect(other.outputs.clips.range).toBeNull();
  // Only the scenes go. Aspect, layout and follow hold no seconds and must survive.
  expect(other.shape).toEqual({ ...spec.shape, scenes: [] });
});

test("equal specs have one hash, whatever the order of their keys", () => {
  const spec = applyLayers(FULL);
  // Moves captions to the end of the object, so the content is equal and just the key order
  // differs.
  const { captions, ...rest } = spec;
  expect(specHash({ ...rest, captions })).toBe(specHash(spec));
  expect(specHash(setField(spec, "cameras", false))).not.toBe(specHash(spec));
});

test("the words set fields that no preset may change, refusals too", () => {
  const spec = specFromWords("neon captions in German, no music and no retouching", {
    editor: "resolve",
  });
  expect(spec).toMatchObject({
    editor: "resolve",
    captions: { look: "neon", languages: ["de"] },
    sound: { music: { on: false } },
  });
  // A refusal such as "no music" leaves the value at its default, so the mark in fixed is the one
  // trace of what was said. The language is set without being fixed.
  expect(Object.keys(spec.fixed).toSorted()).toEqual([
    "captions.look",
    "skin.retouch",
    "sound.music.on",
  ]);
});
