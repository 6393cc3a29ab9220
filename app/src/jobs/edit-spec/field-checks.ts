/**
 * NAME     field-checks: checks one field of an edit spec and brings it into its stored form
 * PURPOSE  Specs come from pages, files and models, and decide what is paid for.
 * SCOPE    checkField
 */
import { characterCount, plainText } from "#main/jobs/plain-text.ts";
import { OPTION_SETS } from "#main/jobs/video-options/option-sets.ts";
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { isSpokenLanguage } from "#main/speech/languages.ts";
import type { Field, FieldKind } from "./fields.ts";
import type { Scene, ScreenText, Stretch } from "./types.ts";

/** Three hours. */
const MAX_S = 10_800;
/**
 * The error texts in RULES repeat this and the 120 characters below by hand, so they must be
 * changed together.
 */
const MIN_TEXT_S = 0.5;
const MAX_TEXT = 120;
const MAX_SUB = 80;

/**
 * One to 40 characters, the first a lower-case letter or a digit.
 */
const SHORT_ID = /^[a-z0-9][a-z0-9-]{0,39}$/;
/**
 * A slash is not in the set and the first character must be a letter or digit, so "../fonts/x" is
 * refused twice over.
 */
const NAME = /^[\p{L}\p{N}][\p{L}\p{N} .,&'’()+-]*$/u;
/**
 * Wider than NAME: combining marks and signs such as = and > are allowed, so "Kåre=kore" passes. A
 * slash still fails.
 */
const PHRASE = /^[\p{L}\p{N}\p{M}][\p{L}\p{N}\p{M} .,&'’()+\-=→>!?#@:]*$/u;
/**
 * No spaces, and at most one star, at the end.
 */
const MUTED_WORD = /^[\p{L}\p{N}\p{M}]+\*?$/u;
/**
 * Knows upper case only, so colourOf raises the letters before the test.
 */
const COLOUR = /^#(?:[0-9A-F]{6}|[0-9A-F]{8})$/;
// eslint-disable-next-line no-control-regex
const CONTROL = /[\u0000-\u001F\u007F]/;

/**
 * The overrides that hold a free name, with the most characters each may have. A key that is
 * neither here nor in the switch of overrideOf is refused.
 */
const OVERRIDE_NAMES: ReadonlyMap<string, number> = new Map([
  ["font", 64],
  ["face", 32],
]);

/**
 * Look at ok, not at value: null, false and 0 are all values a field can store.
 */
export type Checked = { ok: true; value: unknown } | { ok: false; why: string };

/**
 * Picks the reader by the field's kind and returns what it made of the value. When the reader
 * refuses, the rule of the same kind supplies the error text, put after the path.
 */
export function checkField(path: string, field: Field, value: unknown): Checked {
  const takesNull = field.kind.endsWith("?");
  // Null has to be settled before the readers run, because a reader such as enum finds no null in
  // its list and would refuse it.
  if (takesNull && value === null) return { ok: true, value };
  const kind = field.kind.replace("?", "");
  const stored = isKind(kind) ? READERS[kind](value, field) : undefined;
  // Compares with undefined, since a plain truth test would refuse false, 0 and the null that the
  // text reader gives for a blank line.
  if (stored !== undefined) return { ok: true, value: stored };
  const rule = isKind(kind)
    ? RULES[kind](field, takesNull ? " or null" : "")
    : "has an unknown kind";
  return { ok: false, why: `${path} ${rule}` };
}

/**
 * Looks at own keys only, so an inherited name such as "toString" is no kind.
 */
const isKind = (kind: string): kind is FieldKind => Object.hasOwn(READERS, kind);

/** Each returns the stored form, or undefined to refuse the value. */
const READERS: Record<FieldKind, (value: unknown, field: Field) => unknown> = {
  // Strict equality: the number 2 matches the choice 2, the string "2" does not.
  enum: (value, { values = [] }) => values.find((known) => known === value),
  bool: (value) => (typeof value === "boolean" ? value : undefined),
  // A fraction is refused here, where num would round it.
  int: (value, field) => (Number.isInteger(value) && isWithin(value, field) ? value : undefined),
  num: (value, field) => (isWithin(value, field) ? onGrid(value, field.step) : undefined),
  lang: (value) => (isSpokenLanguage(value) ? value : undefined),
  id: (value) => (typeof value === "string" && SHORT_ID.test(value) ? value : undefined),
  name: (value, { max }) => nameOf(value, max),
  // Control characters are looked for in the raw value, so a line break refuses the text whatever
  // plainText would make of it.
  text: (value, { max = Infinity }) => {
    if (typeof value !== "string" || CONTROL.test(value)) return undefined;
    const text = plainText(value);
    // A line that is empty after tidying is stored as null, so "  " and null give the same spec.
    return characterCount(text) <= max ? text || null : undefined;
  },
  langs: (value, { max }) =>
    listOf(value, max, (item) => (isSpokenLanguage(item) ? item : undefined)),
  set: (value, { max, values = [] }) =>
    listOf(value, max, (item) => values.find((known) => known === item)),
  // Lists of words to mute take single words with an optional star; other tags may be whole
  // phrases.
  tags: (value, field) =>
    listOf(value, field.max, (item) =>
      field.item === "mute" ? mutedWordOf(item, field) : phraseOf(item, field),
    ),
  colour: (value) => (value === "none" ? value : colourOf(value)),
  // A named level wins; otherwise the value must be a loudness in range. With a step of 0.5, -14.2
  // becomes -28.4 half steps, rounds to -28 and is stored as -14.
  level: (value, field) =>
    field.values?.find((known) => known === value) ??
    (isWithin(value, field) ? onGrid(value, field.step) : undefined),
  rhythm: rhythmOf,
  span: (value, { minS = 0 }) =>
    hasOnly(value, ["fromS", "toS"]) ? stretchOf(value, minS) : undefined,
  scenes: (value, { max, values = [] }) => scenesOf(value, max, values),
  texts: (value, { max }) => listOf(value, max, screenTextOf),
};

/**
 * Ends of the error sentence, one for each kind in READERS. Only enum and bool append orNull;
 * colour, level, rhythm and span spell out their null themselves.
 */
const RULES: Record<FieldKind, (field: Field, orNull: string) => string> = {
  enum: ({ values = [] }, orNull) => `must be one of ${values.join(", ")}${orNull}`,
  bool: (_, orNull) => `must be true or false${orNull}`,
  int: ({ min, max }) => `must be a whole number from ${min} to ${max}`,
  num: ({ min, max }) => `must be a number from ${min} to ${max}`,
  lang: () => "must be a language the app knows",
  id: () => "must be a short id",
  name: ({ max }) => `must be a name of at most ${max} characters, never a path`,
  text: ({ max }) => `must be a line of at most ${max} characters`,
  langs: ({ max }) => `must be at most ${max} languages the app knows`,
  set: ({ max, values = [] }) => `must be at most ${max} of ${values.join(", ")}`,
  tags: ({ max, chars, item }) =>
    `must be a list of at most ${max} ` +
    (item === "mute"
      ? `single words (a trailing * for every word it starts) of at most ${chars} characters`
      : `words or phrases of at most ${chars} characters, never a path`),
  colour: () => "must be a colour (#RRGGBB or #RRGGBBAA), none or null",
  level: ({ values = [], min, max }) =>
    `must be one of ${values.join(", ")}, a loudness from ${min} to ${max} LUFS, or null`,
  // These bounds are written a second time in rhythmOf and must match it.
  rhythm: () => "must be {everyS: 3 to 30 seconds, scale: 1.05 to 1.4} or null",
  span: ({ minS }) =>
    `must be {fromS, toS} in seconds of the recording, at least ${minS} s apart, or null`,
  scenes: ({ max, values = [] }) =>
    `must be at most ${max} scenes in order, each {fromS, toS, layout} with layout one of ${values.join(", ")}`,
  texts: ({ max }) =>
    `must be at most ${max} texts, each a headline, overlay or lower-third of 1 to 120 characters (a second line only on a lower third), shown at least 0.5 s from fromS to toS`,
};

/**
 * Both bounds count as inside, and a missing bound sets no limit.
 */
function isWithin(
  value: unknown,
  { min = -Infinity, max = Infinity }: Partial<Field>,
): value is number {
  return isNumber(value) && value >= min && value <= max;
}

/** Rounds by whole steps, so that 1.23 is stored as 1.23. */
function onGrid(value: number, step = 1): number {
  // Steps per unit: 0.5 gives 2, so 4.2 becomes 8.4, then 8, then 4. The step must be one divided
  // by a whole number; a step of 5 would round to 0 here and end in NaN.
  const perUnit = Math.round(1 / step);
  return Math.round(value * perUnit) / perUnit;
}

/**
 * Refuses extra keys but lets missing ones pass. Callers find those when they read the value.
 */
function hasOnly(value: unknown, keys: readonly string[]): value is UnknownRecord {
  return isRecord(value) && Object.keys(value).every((key) => keys.includes(key));
}

/** Refuses the whole list for one bad item. Repeats are dropped. */
function listOf<Item>(
  value: unknown,
  max = Infinity,
  read: (item: unknown) => Item | undefined,
): Item[] | undefined {
  // The limit applies to the list as given, before repeats are dropped.
  if (!Array.isArray(value) || value.length > max) return undefined;
  const items = value.map(read);
  // Repeats are found after reading, so "Damn" and "DAMN" become one "damn". Texts are new objects
  // each time, so two equal texts both stay.
  return items.every((item) => item !== undefined) ? [...new Set(items)] : undefined;
}

/**
 * Anything but a string turns into "", which NAME refuses because it wants a first character.
 */
function nameOf(value: unknown, max = Infinity): string | undefined {
  const name = typeof value === "string" ? plainText(value) : "";
  return characterCount(name) <= max && NAME.test(name) ? name : undefined;
}

function phraseOf(item: unknown, { chars = Infinity, lower }: Field): string | undefined {
  const text = typeof item === "string" ? plainText(item) : "";
  const phrase = lower ? text.toLowerCase() : text;
  return characterCount(phrase) <= chars && PHRASE.test(phrase) ? phrase : undefined;
}

function mutedWordOf(item: unknown, { chars = Infinity }: Field): string | undefined {
  if (typeof item !== "string" || CONTROL.test(item)) return undefined;
  // NFKC turns variants such as full-width letters into the plain ones, so that they are stored as
  // the same word.
  const word = item.normalize("NFKC").trim().toLowerCase();
  // The star counts too: "f*" has length 2 and is refused, "fu*" has 3 and passes.
  const length = characterCount(word);
  // "a*" would mute nearly every word.
  if (length > chars || !MUTED_WORD.test(word) || (word.endsWith("*") && length < 3))
    return undefined;
  return word;
}

function colourOf(value: unknown): string | undefined {
  const colour = typeof value === "string" ? value.toUpperCase() : "";
  return COLOUR.test(colour) ? colour : undefined;
}

/**
 * Both parts are required. They are checked against the range first and rounded after: 4.2 and
 * 1.234 are stored as 4 and 1.23.
 */
function rhythmOf(value: unknown): { everyS: number; scale: number } | undefined {
  if (!hasOnly(value, ["everyS", "scale"])) return undefined;
  const { everyS, scale } = value;
  if (!isWithin(everyS, { min: 3, max: 30 }) || !isWithin(scale, { min: 1.05, max: 1.4 }))
    return undefined;
  return { everyS: onGrid(everyS, 0.5), scale: onGrid(scale, 0.01) };
}

/**
 * Serves spans, scenes and texts, each with its own shortest length. With a minS of 0 it is the
 * test toS > fromS that refuses an empty stretch. The seconds are kept unrounded.
 */
function stretchOf({ fromS, toS }: UnknownRecord, minS: number): Stretch | undefined {
  const bounds = { min: 0, max: MAX_S };
  if (!isWithin(fromS, bounds) || !isWithin(toS, bounds)) return undefined;
  // 2.3 - 1.8 is a little less than 0.5.
  return toS > fromS && toS - fromS > minS - 1e-6 ? { fromS, toS } : undefined;
}

function scenesOf(
  value: unknown,
  max = Infinity,
  layouts: readonly (string | number)[],
): Scene[] | undefined {
  if (!Array.isArray(value) || value.length > max) return undefined;
  const scenes: Scene[] = [];
  for (const given of value) {
    if (!hasOnly(given, ["fromS", "toS", "layout"])) return undefined;
    const { layout } = given;
    const stretch = stretchOf(given, 0);
    if (!stretch || typeof layout !== "string" || !layouts.includes(layout)) return undefined;
    // A scene may start where the last one ended, but not earlier: after 0 to 5, a start at 5
    // passes and 4 refuses the list. This also keeps the scenes in order.
    if (stretch.fromS < (scenes.at(-1)?.toS ?? 0)) return undefined;
    scenes.push({ ...stretch, layout });
  }
  return scenes;
}

/**
 * Returns a new object with empty parts left out, so a text with sub "" and one without it are
 * stored alike.
 */
function screenTextOf(value: unknown): ScreenText | undefined {
  if (!hasOnly(value, ["kind", "text", "sub", "fromS", "toS", "overrides"])) return undefined;
  const kind = OPTION_SETS.textKinds.find((known) => known === value["kind"]);
  const text = lineOf(value["text"], MAX_TEXT);
  const stretch = stretchOf(value, MIN_TEXT_S);
  if (!kind || !text || !stretch) return undefined;

  // Missing and null count as no second line, but "" counts as one: it refuses a headline and is
  // simply dropped from a lower third.
  const hasSub = (value["sub"] ?? null) !== null;
  const sub = hasSub ? lineOf(value["sub"], MAX_SUB) : "";
  if (sub === undefined || (hasSub && kind !== "lower-third")) return undefined;

  const hasOverrides = (value["overrides"] ?? null) !== null;
  const overrides = hasOverrides ? overridesOf(value["overrides"]) : {};
  if (!overrides) return undefined;
  return {
    kind,
    text,
    ...(sub && { sub }),
    ...stretch,
    ...(Object.keys(overrides).length > 0 && { overrides }),
  };
}

/**
 * A blank line gives "", a refused one undefined. The caller decides whether empty is allowed:
 * text must not be, sub may.
 */
function lineOf(value: unknown, max: number): string | undefined {
  if (typeof value !== "string") return undefined;
  const line = plainText(value);
  return characterCount(line) <= max && !CONTROL.test(line) ? line : undefined;
}

function overridesOf(value: unknown): Record<string, string | boolean | null> | undefined {
  if (!isRecord(value)) return undefined;
  const stored: Record<string, string | boolean | null> = {};
  for (const [key, given] of Object.entries(value)) {
    const checked = overrideOf(key, given);
    if (checked === undefined) return undefined;
    // The key is one of the names overrideOf knows by now, so no other key gets into the stored
    // object.
    stored[key] = checked;
  }
  return stored;
}

/**
 * Undefined refuses, while null is a value of its own that only color, background and motion take.
 */
function overrideOf(key: string, value: unknown): string | boolean | null | undefined {
  switch (key) {
    case "color":
    case "background":
      return value === null ? null : colourOf(value);
    case "position":
      return OPTION_SETS.captionPositions.find((known) => known === value);
    case "motion":
      return value === null ? null : OPTION_SETS.captionMotions.find((known) => known === value);
    case "uppercase":
      return typeof value === "boolean" ? value : undefined;
    default: {
      const max = OVERRIDE_NAMES.get(key);
      return max === undefined ? undefined : nameOf(value, max);
    }
  }
}
