/**
 * NAME     fields: what each field of an edit spec takes, and its default
 * PURPOSE  One table serves the checks, the layers, the Edit Studio's channel and the brand kit.
 * SCOPE    FIELDS, PATHS (in the order of the checks), GROUPS, defaultSpec.
 */
import { CLIP_GENRES, CLIP_LENGTHS, CLIP_SHAPES } from "#main/jobs/clip-options.ts";
import { OPTION_SETS } from "#main/jobs/video-options/option-sets.ts";
import { isRecord } from "#main/shared/values.ts";
import { valueAt } from "#page/lib/common/records.ts";
import type { EditSpec } from "./types.ts";

export const SPEC_VERSION = 1;

/**
 * Each kind names a reader and a rule in field-checks. Both tables there are typed by this union,
 * so a new kind won't compile until it has an entry in each.
 */
export type FieldKind =
  | "enum"
  | "bool"
  | "int"
  | "num"
  | "lang"
  | "id"
  | "name"
  | "text"
  | "langs"
  | "set"
  | "tags"
  | "colour"
  | "level"
  | "rhythm"
  | "span"
  | "scenes"
  | "texts";

/**
 * The limits of one field. Which of them count depends on the kind, and a limit left out doesn't
 * restrict the value.
 */
interface FieldRule {
  /** A "?" at the end: the field also takes null. */
  kind: FieldKind | `${FieldKind}?`;
  /**
   * The choices of enum and set, the named levels of level, and the layouts of scenes. They are
   * compared strictly, so a number must be given as a number.
   */
  values?: readonly (string | number)[];
  min?: number;
  /**
   * The highest number for int, num and level, the longest length in characters for name and text,
   * and the most items for the list kinds.
   */
  max?: number;
  /** A number is put on this grid. */
  step?: number;
  /** The longest item of a list. */
  chars?: number;
  /** The list holds single words to mute. */
  item?: "mute";
  /** The items are stored in lower case. */
  lower?: true;
  /** The shortest stretch, in seconds. */
  minS?: number;
}

export interface Field extends FieldRule {
  /**
   * Read from defaultSpec, not written in RULES. Lists in it are shared by everyone who reads
   * FIELDS, so clone the value before putting it into a spec, as forAnotherRecording does.
   */
  def: unknown;
}

/** Returns a fresh spec with every field at its default. */
export function defaultSpec(): EditSpec {
  // The literal is built anew on each call, so callers may change the result and its lists freely.
  // Every path in RULES needs its place here: FIELDS takes the default from it, and putAt writes
  // only into families that exist.
  return {
    v: SPEC_VERSION,
    fixed: {},
    editor: "finalcut",
    language: null,
    preset: null,
    cameras: false,
    native: [],
    texts: [],
    shape: { aspect: "source", layout: "fill", follow: false, scenes: [] },
    cut: { scope: "edit", clarity: "light", pauses: true, fillers: true, retakes: true },
    captions: {
      look: "clean",
      title: null,
      packItem: null,
      animate: null,
      languages: [],
      burnLang: null,
      script: null,
      bilingual: null,
      proofread: false,
      keywords: false,
      emoji: false,
      font: null,
      audience: null,
      position: null,
      uppercase: null,
      motion: null,
      shadow: null,
      glow: null,
      wordBox: null,
      lines: null,
      speakers: false,
      ownFile: false,
      glossary: [],
    },
    motion: {
      zooms: "punch",
      rhythm: null,
      zoomTitle: true,
      mask: false,
      fade: false,
      chapterDissolves: false,
      zoomThrough: false,
      push: false,
      towardFace: false,
    },
    sound: {
      level: null,
      isolate: false,
      clean: null,
      ride: null,
      muteWords: [],
      bleepMode: "bleep",
      effects: "off",
      music: {
        on: false,
        from: "loops",
        mood: null,
        under: null,
        gainDb: -14, // where the engine puts the music by itself
        duckDb: -8,
        fadeInS: 0,
        fadeOutS: 0,
      },
    },
    colour: { grade: null, lutName: null, look: null, strength: null },
    skin: { retouch: null },
    broll: { from: null, layout: "full" },
    style: { mine: false, reference: null },
    outputs: {
      chapters: false,
      write: false,
      clips: {
        count: 0,
        aspect: null,
        reel: false,
        length: "auto",
        genre: "auto",
        shape: "auto",
        prompt: null,
        keywords: [],
        range: null,
        headline: false,
        together: false,
        hookFirst: false,
      },
    },
  };
}

/**
 * One object stands for all the plain switches. FIELDS spreads it into a new object per path, so
 * each still gets its own default.
 */
const bool: FieldRule = { kind: "bool" };
const oneOf = (values: readonly (string | number)[]): FieldRule => ({ kind: "enum", values });
/**
 * Like oneOf, but null is accepted too, for a choice that may be left open.
 */
const maybe = (values: readonly (string | number)[]): FieldRule => ({ kind: "enum?", values });
/**
 * The limit equals the number of choices, so a list can name each of them once. Repeats count
 * against it, because the length is checked before they are dropped.
 */
const setOf = (values: readonly string[]): FieldRule => ({
  kind: "set",
  values,
  max: values.length,
});

/**
 * The order matters: PATHS and the order of the checks follow it, so sound.music.mood is reported
 * before outputs.clips.count. A path must match the nesting in defaultSpec, with a dot between the
 * levels. Bounds should lie on the step's grid, as they do here, so that rounding can't carry a
 * value out of its range.
 */
const RULES: readonly (readonly [path: string, rule: FieldRule])[] = [
  ["editor", oneOf(["finalcut", "resolve", "premiere"])],
  ["language", { kind: "lang?" }],
  ["preset", { kind: "id?" }],
  ["cameras", bool],
  ["native", setOf(OPTION_SETS.native)],
  ["texts", { kind: "texts", max: 20 }],

  ["shape.aspect", oneOf(OPTION_SETS.aspects)],
  ["shape.layout", oneOf(OPTION_SETS.layouts)],
  ["shape.follow", bool],
  ["shape.scenes", { kind: "scenes", max: 100, values: OPTION_SETS.layouts }],

  ["cut.scope", oneOf(["edit", "captions-only"])],
  ["cut.clarity", oneOf(OPTION_SETS.clarity)],
  ["cut.pauses", bool],
  ["cut.fillers", bool],
  ["cut.retakes", bool],

  ["captions.look", oneOf(OPTION_SETS.captionLooks)],
  ["captions.title", maybe(OPTION_SETS.captionTitles)],
  ["captions.packItem", { kind: "int?", min: 1, max: 10 }],
  ["captions.animate", maybe(OPTION_SETS.animations)],
  ["captions.languages", { kind: "langs", max: 8 }],
  ["captions.burnLang", { kind: "lang?" }],
  ["captions.script", maybe(OPTION_SETS.scripts)],
  ["captions.bilingual", { kind: "lang?" }],
  ["captions.proofread", bool],
  ["captions.keywords", bool],
  ["captions.emoji", bool],
  ["captions.font", { kind: "name?", max: 64 }],
  ["captions.audience", maybe(["kids"])],
  ["captions.position", maybe(OPTION_SETS.captionPositions)],
  ["captions.uppercase", { kind: "bool?" }],
  ["captions.motion", maybe([...OPTION_SETS.captionMotions, "none"])],
  ["captions.shadow", { kind: "colour?" }],
  ["captions.glow", { kind: "colour?" }],
  ["captions.wordBox", { kind: "bool?" }],
  ["captions.lines", maybe([1, 2])],
  ["captions.speakers", bool],
  ["captions.ownFile", bool],
  ["captions.glossary", { kind: "tags", max: 100, chars: 121 }],

  ["motion.zooms", oneOf(OPTION_SETS.zooms)],
  ["motion.rhythm", { kind: "rhythm?" }],
  ["motion.zoomTitle", bool],
  ["motion.mask", bool],
  ["motion.fade", bool],
  ["motion.chapterDissolves", bool],
  ["motion.zoomThrough", bool],
  ["motion.push", bool],
  ["motion.towardFace", bool],

  ["sound.level", { kind: "level?", values: OPTION_SETS.levels, min: -36, max: -6, step: 0.5 }],
  ["sound.isolate", bool],
  ["sound.clean", { kind: "bool?" }],
  ["sound.ride", { kind: "bool?" }],
  ["sound.muteWords", { kind: "tags", max: 50, chars: 40, item: "mute" }],
  ["sound.bleepMode", oneOf(["bleep", "mute"])],
  ["sound.effects", oneOf(OPTION_SETS.soundEffects)],
  ["sound.music.on", bool],
  ["sound.music.from", oneOf(OPTION_SETS.musicFrom)],
  ["sound.music.mood", maybe(OPTION_SETS.moods)],
  ["sound.music.under", maybe(OPTION_SETS.musicUnder)],
  ["sound.music.gainDb", { kind: "num", min: -40, max: 0, step: 1 }],
  ["sound.music.duckDb", { kind: "num", min: -24, max: 0, step: 1 }],
  ["sound.music.fadeInS", { kind: "num", min: 0, max: 10, step: 0.5 }],
  ["sound.music.fadeOutS", { kind: "num", min: 0, max: 10, step: 0.5 }],

  ["colour.grade", maybe(OPTION_SETS.grades)],
  ["colour.lutName", { kind: "name?", max: 80 }],
  ["colour.look", maybe(OPTION_SETS.looks)],
  ["colour.strength", maybe([0.5])],
  ["skin.retouch", maybe(OPTION_SETS.retouch)],
  ["broll.from", maybe(OPTION_SETS.broll)],
  ["broll.layout", oneOf(OPTION_SETS.brollLayouts)],
  ["style.mine", bool],
  ["style.reference", maybe(OPTION_SETS.references)],

  ["outputs.chapters", bool],
  ["outputs.write", bool],
  ["outputs.clips.count", { kind: "int", min: 0, max: 10 }],
  ["outputs.clips.aspect", maybe(["9:16", "1:1", "4:5", "16:9", "source"])],
  ["outputs.clips.reel", bool],
  ["outputs.clips.length", oneOf([...CLIP_LENGTHS.keys()])],
  ["outputs.clips.genre", oneOf(CLIP_GENRES)],
  ["outputs.clips.shape", oneOf(CLIP_SHAPES)],
  ["outputs.clips.prompt", { kind: "text?", max: 300 }],
  ["outputs.clips.keywords", { kind: "tags", max: 10, chars: 40, lower: true }],
  ["outputs.clips.range", { kind: "span?", minS: 10 }],
  ["outputs.clips.headline", bool],
  ["outputs.clips.together", bool],
  ["outputs.clips.hookFirst", bool],
];

/**
 * Kept for the life of the module as the source of every def, so nothing may write to it. Callers
 * who want a spec to change take a new one from defaultSpec.
 */
const defaults = defaultSpec();
/**
 * A Map keeps the order in which the pairs go in, and PATHS relies on that.
 */
export const FIELDS: ReadonlyMap<string, Field> = new Map(
  RULES.map(([path, rule]) => [path, { ...rule, def: valueAt(defaults, path) }]),
);
export const PATHS: readonly string[] = [...FIELDS.keys()];
/** The keys that each family may hold, by its path. The root's path is "". */
export const GROUPS: ReadonlyMap<string, ReadonlySet<string>> = groupsOf(PATHS);

/** Sets a field of a spec that has all its families. */
export function putAt(spec: EditSpec, path: string, value: unknown): void {
  // "sound.music.mood" splits into the key "mood" and the family "sound.music". A path without a
  // dot, such as "editor", leaves no family and is set on the spec itself.
  const families = path.split(".");
  const key = families.pop();
  const family = families.length > 0 ? valueAt(spec, families.join(".")) : spec;
  // Changes the spec in place and stores the value as it is, without a check or a copy. If the
  // family is missing, nothing is written and nothing is thrown. Validate the spec afterwards, as
  // specFromOptions does through orThrow.
  if (key && isRecord(family)) family[key] = value;
}

function groupsOf(paths: readonly string[]): Map<string, Set<string>> {
  // The root starts with v and fixed because they belong to a spec but have no row in RULES.
  const groups = new Map([["", new Set(["v", "fixed"])]]);
  for (const path of paths) {
    const keys = path.split(".");
    // Enters each key of the path under the family above it. "sound.music.on" puts "sound" under
    // "", "music" under "sound" and "on" under "sound.music".
    keys.forEach((key, depth) => {
      // At depth 0 the slice is empty and joins to "", the path of the root.
      const group = keys.slice(0, depth).join(".");
      // Adding to a set returns the set, so one line serves a new family and a known one. A key
      // met again, such as "sound" for each sound field, changes nothing.
      groups.set(group, (groups.get(group) ?? new Set()).add(key));
    });
  }
  return groups;
}
