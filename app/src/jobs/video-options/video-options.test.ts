/*
 * Checks how a user's words become the options of an edit, and what is then made of those options.
 * The first tables send a phrase through a single reader, such as hintsFromWords or wordLanguages,
 * and compare what it found. Later tests go through resolveVideoOptions, which merges picks, words
 * and defaults into one record, and hand that record to the spec conversion, the spoken
 * description, the engine's plan or the lists of what an editor can't carry. The tests share
 * constants and small helpers but no changing state, so their order does not matter.
 */
import { describe, expect, test } from "vitest";
import fc from "fast-check";
import type { RecordingFacts } from "#main/shared/video-wire.ts";
import { optionsFromSpec, specFromOptions, specFromWords } from "../edit-spec/index.ts";
import {
  captionPasses,
  colourChange,
  describeOptions,
  finalCutOnly,
  hintsFromWords,
  jobEditor,
  nativeAsks,
  notCarried,
  planParams,
  resolveVideoOptions,
  storyParamsFromWords,
  textsSaid,
  unsupportedAsks,
  type VideoOptions,
  wordLanguages,
} from "./index.ts";

/**
 * As the context argument, this changes how the same words are read: "punch in on the cuts" sets
 * zoomMask with it, and zooms to "punch" without it.
 */
const STUDIO = { studio: true };

// Both answers have three states: false takes the thing off, true wants it on or changed, and null
// leaves it as it is. Refusing a degree, as in "don't make it so warm", is null and not false, or
// the whole grade would be lost over a small correction. The grade and the film look are answered
// apart, so removing one leaves the other null.
test.each([
  ["no colour grade", false, null],
  ["Remove the grade and make it shorter", false, null],
  ["take the colour grading off", false, null],
  ["remove the film look", null, false],
  ["put the grade back", true, null],
  ["make the colours warmer", true, null],
  ["don't make it so warm", null, null],
  ["don't want the grade so strong", null, null],
  ["no grade changes, just make it shorter", null, null],
  ["make it shorter", null, null],
])("a change in the words “%s” has the grade %s and the film look %s", (words, grade, look) => {
  expect(colourChange(words)).toEqual({ grade, look });
});

describe("the words", () => {
  // A row names the fields it is about, and toMatchObject ignores the others. A null in a row is a
  // check of its own: the words must leave that hint unset. For clips, a number that belongs to a
  // length is not a count: "two one minute vertical clips" gives 2, while "15-30 second clips"
  // falls back to 3 with clipsExplicit false. Fifty clips are held to 10. A shape said of the
  // clips goes to clipsShape and leaves the edit's own aspect null.
  test.each([
    ["make it 9:16", { aspect: "9:16", clips: null }],
    ["make it 9x16", { aspect: "9:16" }],
    ["I want it 4 by 5", { aspect: "4:5" }],
    ["edit this and cut three vertical clips", { aspect: null, clips: 3, clipsShape: "9:16" }],
    ["a square edit and two 9:16 shorts", { aspect: "1:1", clips: 2, clipsShape: "9:16" }],
    ["pull some clips from this", { clips: 3, clipsExplicit: false }],
    ["make a reel of the best bits", { clips: 3, clipsExplicit: false, reel: true }],
    ["give me fifty short clips", { clips: 10, clipsExplicit: true }],
    ["make five 30-second clips", { clips: 5, clipsExplicit: true }],
    ["cut two one minute vertical clips", { clips: 2, clipsShape: "9:16" }],
    ["cut a 30 second clip from this", { clips: 1 }],
    ["make 15-30 second clips", { clips: 3, clipsExplicit: false }],
    ["shorten the 5 minute clip", { clips: null }],
    ["cut a clip for Instagram", { clips: 1, clipsExplicit: true, level: "instagram" }],
    ["edit this clip", { clips: null }],
    ["edit it, but no short clips", { clips: null }],
    ["don't make a reel", { clips: null, reel: false }],
    ["dissolve between the clips", { clips: null }],
    ["I don't want a vertical video, keep it landscape", { aspect: "16:9" }],
    ["not vertical, please", { aspect: null }],
    ["no, square", { aspect: "1:1" }],

    ["add podcast captions", { captions: "podcast", level: null }],
    ["podcast captions, loud enough for YouTube", { captions: "podcast", level: "youtube" }],
    ["the right loudness for Spotify and music streaming", { level: null }],
    ["don't add any captions", { captions: "none" }],
    ["no subtitles, but bold captions", { captions: "none" }],
    ["take the captions off", { captions: "none" }],
    ["keep the captions off my face", { captions: null }],
    ["don't lose the captions", { captions: null }],
    ["I don't want to lose the captions", { captions: null }],
    ["don't put the captions at the top", { captions: null }],
    ["drop the captions a bit lower", { captions: null }],
    ["no captions over my face", { captions: null }],
    ["no neon captions", { captions: null }],
    ["don't use karaoke, make them bold captions", { captions: "bold-highlight" }],
    ["no, karaoke", { captions: "karaoke" }],
    ["neon captions instead of karaoke", { captions: "neon" }],
    ["classic yellow, bold captions", { captions: "classic-yellow" }],
    ["bold pop captions", { captions: "bold-pop" }],
    ["big bold captions", { captions: "bold-highlight" }],
    ["just captions please", { captionsOnly: true }],
    ["put subtitles on it, but don't cut anything", { captionsOnly: true, clarity: "off" }],
    ["add captions, but don't cut too much", { captionsOnly: null, clarity: null }],
    ["captions from look three of my caption pack", { captionTitle: "pack", packItem: 3 }],

    ["cut the pauses and the ums", { clarity: "medium", zooms: null }],
    ["as tight as possible, no zooms", { clarity: "heavy", zooms: "off" }],
    ["slow zooms and no chapters", { zooms: "ease", chapters: false }],
    ["remove the chapters", { chapters: false }],
    ["captions off, zooms off, chapters off", { captions: "none", zooms: "off", chapters: false }],
    ["remove the zooms and the music", { zooms: "off", music: false }],
    ["remove the pauses and the captions should be boxed", { captions: "boxed" }],
    ["retouch my skin a little", { retouch: "subtle" }],
    ["don't retouch my face", { retouch: false }],
    ["a cinematic look with cinematic captions", { look: "soft-print", captions: "subtitle" }],

    ["use my Kodak Gold LUT and make it warmer", { grade: "lut", lutName: "kodak gold" }],
    ["put a LUT on it", { grade: "lut", lutName: null }],
    [
      "match the style of my other video and match the colours of that video",
      { reference: "style", grade: "reference" },
    ],
    ["make it a bit warmer", { grade: "warm" }],
    ["make the colours match my other video", { grade: "reference" }],

    ["add quiet, calm music", { music: true, musicLevel: "low", musicMood: "calm" }],
    ["put my own song under it", { music: true, musicFrom: "file" }],
    ["no music", { music: false }],
    ["no music. Actually, add some music", { music: true }],
    ["leave out the music", { music: false }],
    ["take the music out", { music: false }],
    ["fade the music out at the end", { music: true }],
    ["don't take the music out", { music: null }],
    ["drop the music volume", { music: true, musicLevel: "low" }],
    ["lose the music when I speak", { music: true, musicLevel: "low" }],
    ["don't include the music", { music: false }],
    ["I don't want the music to be loud", { music: true }],
    ["no music while I'm talking", { music: true }],
    ["make the music a bit quieter", { music: true, musicLevel: "low" }],
    ["there's no music in it, can you add some?", { music: true }],
    ["make sure it has no music, and add some captions", { music: false }],
    ["I hate the music, get rid of it", { music: false }],
    ["make sure there are no captions", { captions: "none" }],
    ["remove the background noise and the music", { music: false }],
    ["don't lower the music", { music: true, musicLevel: null }],
    ["I don't want the zooms, and no need to add music", { zooms: "off", music: false }],
    ["I don't want the captions too big", { captions: null }],
    ["not only captions", { captionsOnly: null }],
    ["captions on, music off", { music: false }],
    ["mute the music", { music: false }],
    ["don't turn the music off", { music: null }],
    ["no loud music", { music: true, musicLevel: "low" }],
    ["no zooms, captions or music", { zooms: "off", captions: "none", music: false }],
    ["no zooms, just captions or subtitles", { zooms: "off", captions: null, music: null }],
    ["remove the music and add my own song", { music: true, musicFrom: "file" }],
    ["add AI generated music", { music: null }],
    ["only the main camera", { cameras: false }],
    ["edit it in my usual style", { style: "mine" }],
    ["don't use my style this time", { style: null }],
    ["no description, please", { write: false }],
  ])("%j", (said, hints) => {
    expect(hintsFromWords(said)).toMatchObject(hints);
  });

  // The two strings are joined before the split, so the first has to end in a bar. Otherwise its
  // last phrase would run into the next one.
  test.each(
    (
      "no dissolves|don't fade out at the end|no push ins|no jump cuts|not too snappy|not a vintage look|no warm look|" +
      "no camera shake|not for kids|don't use my srt|don't burn in German captions|no vertical version|not for YouTube"
    ).split("|"),
  )("%j ask for nothing", (said) => {
    // The comparison is with the full hints of a plain "edit it", not with a list of nulls, so a
    // hint added later is covered too. The Edit Studio is on because some wishes, such as a fade,
    // are heard only there, and refusing them must leave no trace either.
    expect(hintsFromWords(said, STUDIO)).toEqual(hintsFromWords("edit it", STUDIO));
  });

  test.each([
    "cinematic captions on this cool video about warm soup",
    "no need for colour correction, and don't put a LUT on it",
    "don't colour grade it",
  ])("%j set no look or grade", (said) => {
    const hints = hintsFromWords(said);
    // A look that is null or undefined falls through to the grade, which must then be undefined.
    // In the first phrase "cinematic" belongs to the captions and "warm" to the soup, so neither
    // may colour the picture.
    expect(hints.look ?? hints.grade).toBeUndefined();
  });

  // Each row holds one phrase and two answers, first with the Edit Studio and then without. Where
  // the Studio has a closer choice, the general one stays null, so a single wish does not set two
  // effects: "a zoom-through between chapters" sets zoomThrough and leaves zooms alone.
  test.each([
    ["punch in on the cuts", { zoomMask: true, zooms: null }, { zoomMask: null, zooms: "punch" }],
    [
      "a zoom-through between chapters",
      { zoomThrough: true, chapters: true, zooms: null },
      { zoomThrough: null },
    ],
    ["add a cross zoom", { heldMoves: ["cross zooms"], zooms: null }, { heldMoves: [] }],
    ["captions that fade in", { captions: "soft-fade", fade: null }, { captions: null }],
    ["fade to black, keep the sound as it is", { fade: true, level: "off" }, { fade: null }],
  ])("%j, with the Edit Studio on and off", (said, on, off) => {
    expect(hintsFromWords(said, STUDIO)).toMatchObject(on);
    // Leaving the context out has to mean that the Edit Studio is off.
    expect(hintsFromWords(said)).toMatchObject(off);
  });

  // The result is compared in full, so a pass that was refused or not mentioned has to be missing.
  // A font keeps its capitals and its full name, as in "Gill Sans Nova", and "a bigger font" must
  // not give a font called "bigger".
  test.each([
    ["captions in Comic Sans", { captionFont: "Comic Sans" }],
    ["use the Gill Sans Nova font", { captionFont: "Gill Sans Nova" }],
    ["in a bigger font, with no emojis", {}],
    [
      "bilingual captions with emoji, and proofread them",
      { bilingual: true, emoji: true, proofread: true },
    ],
    ["don't use Comic Sans", {}],
  ])("%j ask passes over the captions", (said, passes) => {
    expect(captionPasses(said)).toEqual(passes);
  });

  // The spoken language and the caption languages are kept apart, since "the French interview"
  // says what is heard and "captions in Polish" what is to be written. "Polish the sound" must
  // name no language at all. Caption languages keep the order in which they were said, and a
  // refused one, as in "not English", is left out.
  test.each([
    ["I'm speaking Hindi, add English and German captions", "hi", ["en", "de"]],
    ["polish the sound and add captions", null, []],
    ["captions in Polish", null, ["pl"]],
    ["Mandarin subtitles", null, ["zh"]],
    ["captions in Bengali and Tagalog", null, ["bn", "tl"]],
    ["Bangla captions", null, ["bn"]],
    ["German captions, not English", null, ["de"]],
    ["edit the French interview", "fr", []],
  ])("%j name languages", (said, spoken, captions) => {
    expect(wordLanguages(said)).toEqual({ spoken, captions });
  });

  // "An hour of film" gives no target_s, because the length is read from minutes and seconds.
  // "Widescreen, not vertical" must end as 16:9 and not as both shapes, so a refused shape may not
  // count as asked for.
  test.each([
    ["two and a half minutes, vertical and widescreen", { target_s: 150, aspect: "both" }],
    ["a 2.5 minute film", { target_s: 150 }],
    ["a film of 1.25 minutes", { target_s: 75 }],
    ["A Film of .75 Minutes", { target_s: 45 }],
    ["a 2.0 minimal film", {}],
    ["two minutes and 30 seconds", { target_s: 150 }],
    ["half a minute", { target_s: 30 }],
    ["a 90-second film, vertical", { target_s: 90, aspect: "9:16" }],
    ["vertical, and widescreen too", { aspect: "both" }],
    ["match everything to the Sony and use my own song", { hero_words: "sony", song: true }],
    ["an hour of film, no music", { no_music: true }],
    ["leave the music out", { no_music: true }],
    ["widescreen, not vertical", { aspect: "16:9" }],
  ])("%j set a story film", (said, params) => {
    expect(storyParamsFromWords(said)).toEqual(params);
  });
});

test("a confident pick wins over the words, and the words over the defaults", () => {
  // A null pick means there was no confident choice, so zooms falls through to the words and "slow
  // zooms" gives "ease". Karaoke and "none" are real picks and beat the bold captions and the
  // music in the sentence. Clarity and aspect appear in neither, so they show the defaults.
  const picks = { captions: "karaoke", music: "none", zooms: null };
  const options = resolveVideoOptions("bold captions, slow zooms and music", picks);
  expect(options).toMatchObject({
    captions: "karaoke",
    music: false,
    musicFrom: null,
    zooms: "ease",
    clarity: "light",
    aspect: "source",
  });
});

test("words in any order make options that an edit spec can hold", () => {
  // The phrases are meant to clash or to stretch the limits: seven caption languages, 99 clips, a
  // font name that ends in a number, and captions both refused and asked for.
  const phrases =
    "look twelve of my caption pack|captions in English, German, French, Spanish, Italian, Hindi, Japanese|" +
    "burn them in Korean|bilingual captions|in the Wingdings 3 font|half strength|my very long one lut|" +
    "a reel|99 clips|no captions|each word growing|only captions|dissolves|in my style|punch in on the cuts|" +
    "match the style of another video|retouch my skin|b-roll from my folders|fade to black|neon|it's in Polish";
  // Fast-check draws subsets of the phrases, the empty one included, and keeps the order of the
  // list. If a subset fails, it is shrunk to a smaller one that still fails. An exception in
  // either conversion fails the test as well.
  fc.assert(
    fc.property(fc.subarray(phrases.split("|")), fc.boolean(), (said, studio) => {
      const options = resolveVideoOptions(said.join(" "), null, { studio });
      // The options go into a spec and come back. The languages have to return with the same
      // length and order, because toMatchObject compares arrays item by item.
      expect(optionsFromSpec(specFromOptions(options, { editor: "finalcut" }))).toMatchObject({
        captions: options.captions,
        languages: options.languages,
      });
    }),
  );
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
  // The list is exact, so "no retouching" has to be recorded although it asks for nothing to be
  // done. The German captions set captions.languages above but add no key here. Sorting keeps the
  // check free of the order in which the keys were written.
  expect(Object.keys(spec.fixed).toSorted()).toEqual([
    "captions.look",
    "skin.retouch",
    "sound.music.on",
  ]);
});

test("an edit is said as one phrase, without what the plan takes back", () => {
  const options = resolveVideoOptions(
    "a tight vertical edit with bold captions, calm music and three shorts, ready for YouTube",
  );
  expect(describeOptions(options)).toBe(
    "A vertical tight cut with bold highlight captions, punch-ins, loudness for YouTube and calm music, plus three vertical shorts",
  );
  // Leaving a part out also moves the "and": without the music, it joins the punch-ins and the
  // loudness. Closed captions take the place of the named caption look, while the shorts keep
  // their own phrase.
  expect(describeOptions(options, { leave: ["music"], closedCaptions: true })).toBe(
    "A vertical tight cut with closed captions, punch-ins and loudness for YouTube, plus three vertical shorts",
  );
  expect(describeOptions(resolveVideoOptions("only captions"))).toBe("Captions");
  expect(describeOptions(resolveVideoOptions("a vertical edit"), { leave: ["shape"] })).toBe(
    "A light clean-up with captions and punch-ins",
  );
  // The full description is checked first, so that the check after it proves the part was taken
  // out and not that it was missing from the start. The neon captions below are tested in the same
  // way.
  const matched = resolveVideoOptions("make the colours match my other video");
  expect(describeOptions(matched)).toContain("the colour of your other video");
  expect(describeOptions(matched, { leave: ["reference"] })).not.toContain("colour");
  const styled = resolveVideoOptions("neon captions");
  expect(describeOptions(styled)).toContain("neon captions");
  expect(describeOptions(styled, { leave: ["captionLook"] })).not.toContain("neon");
  expect(describeOptions(resolveVideoOptions("German subtitles, no zooms"))).toBe(
    "A light clean-up with captions in German",
  );
});

test("texts on screen are counted by kind", () => {
  const texts = ["overlay", "headline", "overlay"].map((kind) => ({ kind }));
  // The two overlays are counted together although a headline stands between them. A single text
  // gets an article and a larger number is spelled out. The headline is said first here, even
  // though an overlay opens the list.
  expect(textsSaid(texts)).toEqual(["a headline", "two texts on screen"]);
});

// An editor named in the words decides first, then the app in front by its bundle id, and Final
// Cut is the fallback for an app that is no editor, such as Safari. If the named editor is not
// among those allowed, the job goes to one that is, and the wish is reported as unsupported
// instead of being dropped in silence.
test.each([
  ["edit it for Premiere", null, undefined, { editor: "premiere" }],
  ["edit it", "com.blackmagic-design.DaVinciResolve", undefined, { editor: "resolve" }],
  ["edit it", "com.apple.Safari", undefined, { editor: "finalcut" }],
  [
    "edit it in Premiere",
    null,
    ["finalcut"] as const,
    { editor: "finalcut", unsupported: { ask: "a Premiere Pro project" } },
  ],
])("%j is written for the editor that is named, or in front", (words, front, editors, answer) => {
  expect(jobEditor(front, words, editors)).toMatchObject(answer);
});

describe("what an edit will not do", () => {
  // Starts from the defaults for empty words and lays the chosen fields over them, so a test can
  // set up a state directly without finding a phrase that leads to it.
  const options = (chosen: Partial<VideoOptions>) => ({ ...resolveVideoOptions(""), ...chosen });

  test("is named once, also when it is generated", () => {
    // Generated b-roll has to appear once, under its own kind. The phrases that expect an empty
    // list guard against false alarms: "larger" describes the clip and not the captions, and a
    // title next to a description for YouTube is not a title on screen.
    const kinds = (said: string) => unsupportedAsks(said).map(({ kind }) => kind);
    expect(kinds("add generated b-roll and fix my eye contact")).toEqual([
      "generated-media",
      "eye-contact",
    ]);
    expect(kinds("remove the background noise")).toEqual([]);
    expect(kinds("make the captions a bit bigger")).toEqual(["caption-size"]);
    expect(kinds("put captions on the larger clip")).toEqual([]);
    expect(kinds("make it vertical, with a title and sound effects")).toEqual([
      "titles",
      "sound-effects",
    ]);
    expect(kinds("with a title and description for YouTube, no sound effects")).toEqual([]);
  });

  test.each([
    [
      "use final cut's own captions and enhance audio",
      ["fcp.generate-captions", "fcp.enhance-audio"],
    ],
    ["don't use Final Cut's captions", []],
    ["use the magnetic mask, or an auto mask", ["fcp.magnetic-mask"]],
  ])("%j names Final Cut's own features", (said, recipes) => {
    expect(resolveVideoOptions(said).native).toEqual(recipes);
    // The full route and the direct call must agree. The direct call gets the words in lower case.
    // The magnetic mask and the auto mask together give one recipe, not two.
    expect(nativeAsks(said.toLowerCase())).toEqual(recipes);
  });

  test("depends on the editor", () => {
    const chosen = options({ look: "steel", captionsOnly: true });
    expect(finalCutOnly("finalcut", chosen)).toEqual([]);
    expect(finalCutOnly("resolve", chosen)).toEqual(["Final Cut's own effects"]);
    const patched = { patchMode: true, revision: 2 };
    // Looks for one entry among others, because the patch mode and revision add to what the
    // options themselves already need from Final Cut.
    expect(finalCutOnly("resolve", chosen, patched)).toContain(
      "changes patched into your own project",
    );
    // Entries come in two forms: plain text for Resolve above, and here an object whose `what`
    // names the thing.
    expect(finalCutOnly("premiere", options({ look: "steel" }))).toMatchObject([
      { what: "the film look" },
    ]);
  });

  // Whether a wish is listed can depend on two fields together: highlighted words are reported
  // with clean captions but not with karaoke. A burned-in language is added to the wording, so
  // "de" ends it with "in German".
  test.each([
    [
      { animate: "highlight", captions: "clean", burnLang: "de" },
      ["each word highlighted in German"],
    ],
    [{ animate: "highlight", captions: "clean" }, ["each word highlighted"]],
    [{ animate: "highlight", captions: "karaoke" }, []],
    [{ animate: "fill", captionTitle: "finalcut" }, ["each word filling in"]],
    [{ captionTitle: "pack", packItem: 2 }, ["look two of your caption pack"]],
    [{ isolate: true }, ["the voice isolated"]],
  ])("%j is not carried yet", (chosen, asks) => {
    expect(notCarried(options(chosen)).map(({ ask }) => ask)).toEqual(asks);
  });

  // With clean captions in the spoken language the word list has no effect, so it is reported as
  // not carried. Adding German means that captions have to be written, the list is used, and the
  // report is empty.
  test("a word list counts as soon as the captions are written anew", () => {
    const listed = { glossary: ["Kåre"], captions: "clean" };
    const asks = (chosen: Partial<VideoOptions>) => notCarried(options(chosen), "finalcut", STUDIO);
    expect(asks(listed)).toMatchObject([{ kind: "caption-glossary" }]);
    expect(asks({ ...listed, languages: ["de"] })).toEqual([]);
  });
});

test("the engine gets the choices, and the runner what needs the user's files", () => {
  const source: RecordingFacts = {
    duration_s: 60,
    width: 1920,
    height: 1080,
    audio_rate: 48_000,
    audio_channels: 2,
    fps: "25/1",
    assumed: [],
  };
  const options = resolveVideoOptions(
    "bold captions in Comic Sans, my own song, the teal LUT, two square clips, in my style",
  );
  const body = planParams({ file: "/a.mov", source, outDir: "/out", editor: "finalcut", options });
  // What the engine can use directly stands at the top of the body, and what first has to be
  // found, such as the song, the LUT and the user's style, goes under `asks`. In styleSaid the
  // aspect is false although "square" was said, because that word belongs to the two clips and not
  // to the edit. The punch zooms come from the defaults, so they count as unsaid too.
  expect(body).toMatchObject({
    captions: { burn: true, style: "bold-highlight", font: "Comic Sans" },
    zooms: { mode: "punch" },
    clips: { count: 2, aspect: "1:1" },
    asks: {
      style: "mine",
      styleSaid: { aspect: false, captions: true, zooms: false },
      music: { from: "file" },
      lut: { name: "teal" },
    },
  });
  // The teal LUT is still just a name under `asks`, so the engine's part carries no grade.
  expect(body.grade).toBeUndefined();

  const studio = { ...options, musicGainDb: -13 }; // the engine's own is -14
  const asked = { file: "/a.mov", source, outDir: "/out", editor: "finalcut" } as const;
  // The mix carries the distance from the engine's own level and not the level itself: -13 - (-14)
  // = 1. Settings that were not chosen stay out of it.
  expect(planParams({ ...asked, options: studio }, STUDIO).mix).toEqual({ gain_db: 1 });
});

test.each([
  "edit my talk with captions, but don't cut the joke at the start",
  "remove the ums and add captions, but don't trim the ending",
  "remove the ums and just add captions",
  "cut the silences, no zooms, only captions",
  "keep everything about the product and cut the rest, with captions",
])("“%s” still cuts the rest", (words) => {
  const { captionsOnly, clarity } = resolveVideoOptions(words);
  // Protecting one passage, or saying "just" or "only" of the captions, must not switch off cuts
  // that were asked for in the same sentence. The strength is left open, since the test is about
  // whether anything is cut and not how tightly.
  expect({ captionsOnly, isCut: clarity !== "off" }).toEqual({ captionsOnly: false, isCut: true });
});

// A false marks a kind of cut that is off, and kinds that were not named stay out of the record.
// "Don't leave the pauses in" is a double refusal that asks for the cut, so it leaves nothing to
// switch off.
test.each([
  ["edit my talk and keep the pauses", { pauses: false }],
  ["edit my talk without cutting the pauses", { pauses: false }],
  ["edit my talk and don't delete the ums", { fillers: false }],
  ["edit my talk and don't leave the pauses in", undefined],
])("“%s” keeps what it names", (words, cutParts) => {
  expect(resolveVideoOptions(words).cutParts).toEqual(cutParts);
});

/**
 * Uses the Edit Studio context both to read the words and to describe the result, with no picks
 * and nothing left out, so the tests below check the plan's own wording.
 */
const planOf = (words: string) =>
  describeOptions(resolveVideoOptions(words, null, STUDIO), {}, STUDIO);

test.each([
  "Add captions to my video",
  "Can you add subtitles to my video?",
  "Put German subtitles on my talk",
  "Subtitle my video",
  "Add captions to the video on my desktop",
  "Add captions to my video and export it as an mp4",
  "Caption my reel please, so people can watch it on mute",
  "I need captions for my interview",
])("%j cuts nothing, and zooms in nowhere", (words) => {
  // These are the words describeOptions uses for cuts and zooms, so the pattern has to change
  // together with its phrases.
  expect(planOf(words)).not.toMatch(/clean-up|cut|punch|zoom/);
});

// One further wish, such as music or a new shape, turns a plain caption job into an edit with its
// usual clean-up. In the last row "with" is followed directly by the punch-ins, which shows that
// the captions are gone.
test.each([
  ["Edit my video with captions", /clean-up with captions/],
  ["Cut the pauses and add subtitles to my video", /cut with captions/],
  ["Add captions to my video and make it vertical", /vertical light clean-up with captions/],
  ["Add captions and music to my video", /clean-up with captions, .*music/],
  ["Remove the captions from my video", /clean-up with punch-ins/],
])("%j is an edit", (words, plan) => {
  expect(planOf(words)).toMatch(plan);
});

// The language can stand far from the verb, as in "subtitle my talk in Japanese", and still
// belongs to the captions. Read as the spoken language, it would leave the list of caption
// languages empty.
test.each([
  ["subtitle it in German", "de"],
  ["subtitle my talk in Japanese", "ja"],
  ["edit the video and caption it in Spanish", "es"],
  ["add captions to my interview in French", "fr"],
  ["subtitles for the video in Italian", "it"],
])("“%s” names the language of the captions, not the one that is spoken", (words, language) => {
  expect(wordLanguages(words)).toEqual({ spoken: null, captions: [language] });
});

test.each([
  ["put English subtitles on this French video", "en"],
  ["the video is in Portuguese, make English captions", "en"],
  ["edit this with Hindi captions", "hi"],
])("“%s” translates the captions in the picture", (words, language) => {
  // The caption language goes into the picture whether the spoken one is named, as with French and
  // Portuguese, or left unsaid, as in the Hindi row.
  expect(resolveVideoOptions(words).burnLang).toBe(language);
});

// Hindi in Latin letters puts the refusal after the thing refused, as in "music mat lagana" or
// "captions nahi chahiye", or around it, as in "bina music ke". Reading in the English order alone
// would take these as wishes for music and captions.
test.each([
  ["mera video edit kar do, music mat lagana", { music: false }],
  ["bina music ke edit karo", { music: false }],
  ["is video ko edit karo aur captions mat daalna", { captions: "none" }],
  ["is video mein captions nahi chahiye", { captions: "none" }],
])("“%s” gets an edit without it", (words, options) => {
  expect(resolveVideoOptions(words)).toMatchObject(options);
});
