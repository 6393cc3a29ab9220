/**
 * NAME     check: checks a brand kit field by field
 * PURPOSE  A bad value costs only its own field. It is left out and named, never repaired.
 * SCOPE    checkBrandKit. Pure.
 */
import { extname, isAbsolute } from "node:path";
import { checkField, FIELDS } from "#main/jobs/edit-spec/index.ts";
import { OPTION_SETS } from "#main/jobs/video-options/option-sets.ts";
import { isNumber, isRecord, toText, type UnknownRecord } from "#main/shared/values.ts";

/**
 * A kit that names no version passes. A kit with another number gets an error, yet its fields are
 * still read, and the kit that comes back bears this number.
 */
const KIT_VERSION = 1;
const CORNERS = ["top-left", "top-right", "bottom-left", "bottom-right"];
const SIZES = ["small", "medium", "large"];
const MIN_OPACITY = 0.2;
const MAX_COLOURS = 6;
const MAX_OVERRIDES = 12;
const MAX_NAME = 64;
const SIZE_PCT = { min: 2, max: 12 };
/**
 * Six hex digits after the hash, in either case: "#1a2b3c" passes, while "#fff" and "#1a2b3cff"
 * don't.
 */
const COLOUR = /^#[0-9a-f]{6}$/i;
/**
 * Letters only, 1 to 24 of them, so a key with a digit, a dot or an underscore is refused.
 */
const OVERRIDE = /^[a-z]{1,24}$/i;
const LOOKS: readonly string[] = OPTION_SETS.captionLooks;
const POSITIONS: readonly string[] = OPTION_SETS.captionPositions;

const PICTURES: readonly string[] = [".png", ".jpg", ".jpeg", ".heic", ".tif", ".tiff"];
/**
 * Stills are taken as clips too, but TIFF isn't: a ".tiff" can be the logo and not the intro.
 */
const CLIPS: readonly string[] = [".mov", ".mp4", ".m4v", ".png", ".jpg", ".jpeg", ".heic"];

export interface KitLogo {
  file: string;
  corner: string;
  size: string;
  opacity: number;
}
export type KitOverride = string | number | boolean | null;

export interface BrandKit {
  version: typeof KIT_VERSION;
  logo: KitLogo | null;
  intro: { file: string } | null;
  outro: { file: string } | null;
  fonts: { title: string | null; caption: string | null };
  colours: string[];
  /** Null leaves the choice to the edit. */
  defaults: { aspect: unknown; level: unknown; mood: unknown };
  captionLook: { style: string; overrides?: Record<string, KitOverride> } | null;
}

export interface CheckedKit {
  ok: boolean;
  kit: BrandKit;
  errors: string[];
}

/** The fields of an edit that the kit's defaults fill. */
export const DEFAULT_FIELDS = {
  aspect: "shape.aspect",
  level: "sound.level",
  mood: "sound.music.mood",
} as const;

/**
 * Builds new nested objects on each call, so a caller that changes its empty kit leaves the next
 * caller's alone.
 */
export function emptyKit(): BrandKit {
  return {
    version: KIT_VERSION,
    logo: null,
    intro: null,
    outro: null,
    fonts: { title: null, caption: null },
    colours: [],
    defaults: { aspect: null, level: null, mood: null },
    captionLook: null,
  };
}

export const isPicture = (file: unknown): file is string => isFileOf(file, PICTURES);

/**
 * Judges the text of the path and never looks at the disk, so a file that is gone still passes.
 * "/kit/Logo.PNG" passes because the extension is compared in lower case, while "Logo.png" fails
 * as a relative path. A null character is refused because Node's file calls throw on one.
 */
function isFileOf(file: unknown, extensions: readonly string[]): file is string {
  return (
    typeof file === "string" &&
    !file.includes("\0") &&
    isAbsolute(file) &&
    extensions.includes(extname(file).toLowerCase())
  );
}

/** Whether an edit takes the value in that field. */
export function fieldTakes(path: string, value: unknown): boolean {
  // A path that FIELDS doesn't hold takes no value at all, so the answer is false rather than an
  // error.
  const field = FIELDS.get(path);
  return field !== undefined && checkField(path, field, value).ok;
}

/**
 * Each reader adds its complaints to the one errors list and returns an empty value for what it
 * refuses, so the kit is complete even when ok is false. The readers run in the order written
 * below, and that is the order of the errors. The store shows the user only the first, so moving a
 * reader can change that message.
 */
export function checkBrandKit(input: unknown): CheckedKit {
  const errors: string[] = [];
  const isMissing = input === undefined || input === null;
  if (!isMissing && !isRecord(input)) errors.push("a brand kit is an object");
  // Null and undefined count as a kit with nothing set, and give no error. A text or a number
  // gives one error and is then read like an empty kit.
  const given: UnknownRecord = isRecord(input) ? input : {};
  const { version } = given;
  if (version !== undefined && version !== KIT_VERSION)
    errors.push(`brand kit version ${toText(version)} is not ${KIT_VERSION}`);
  const kit: BrandKit = {
    ...emptyKit(),
    logo: readLogo(given["logo"], errors),
    fonts: readFonts(given["fonts"], errors),
    colours: readColours(given["colours"], errors),
    intro: readClip("intro", given, errors),
    outro: readClip("outro", given, errors),
    defaults: readDefaults(given["defaults"], errors),
    captionLook: readCaptionLook(given["captionLook"], errors),
  };
  return { ok: errors.length === 0, kit, errors };
}

/**
 * The checks stop at the first fault, which costs the whole logo and adds one error. With only a
 * good file, the logo becomes top-right, small and fully opaque.
 */
function readLogo(given: unknown, errors: string[]): KitLogo | null {
  if (given === undefined || given === null) return null;
  const logo: UnknownRecord = isRecord(given) ? given : {};
  // These defaults stand in for undefined only. A null corner, size or opacity isn't replaced.
  const { file, corner = "top-right", size = "small", opacity = 1 } = logo;
  const refuse = (why: string) => {
    errors.push(why);
    return null;
  };
  if (!isPicture(file)) return refuse("logo.file must be the full path of a picture");
  if (!isOneOf(CORNERS, corner)) return refuse(`logo.corner must be one of ${CORNERS.join(", ")}`);
  if (!isOneOf(SIZES, size)) return refuse(`logo.size must be one of ${SIZES.join(", ")}`);
  // A number written as text is taken: "0.456" becomes 0.456 and is stored as 0.46. An empty text
  // becomes 0, which is under the minimum and refused.
  const share = typeof opacity === "string" ? Number(opacity) : opacity;
  if (!isNumber(share) || share < MIN_OPACITY || share > 1)
    return refuse(`logo.opacity must be from ${MIN_OPACITY} to 1`);
  // Rounding comes after the range check and can't leave the range, since 0.2 and 1 are themselves
  // whole hundredths.
  return { file, corner, size, opacity: Math.round(share * 100) / 100 };
}

const isOneOf = (values: readonly string[], value: unknown): value is string =>
  typeof value === "string" && values.includes(value);

function readFonts(given: unknown, errors: string[]): BrandKit["fonts"] {
  const fonts: UnknownRecord = isRecord(given) ? given : {};
  // Each role is judged by itself, so a bad title font leaves the caption font in place.
  const nameOf = (role: "title" | "caption") => {
    const name = fonts[role];
    if (name === undefined || name === null) return null;
    // Both roles must pass the rule for an edit's caption font, the title too. The rule sees the
    // name as it was given, and the spaces around it are cut off afterwards.
    if (typeof name === "string" && fieldTakes("captions.font", name)) return name.trim();
    errors.push(`fonts.${role} must be a font's name`);
    return null;
  };
  return { title: nameOf("title"), caption: nameOf("caption") };
}

function readColours(given: unknown, errors: string[]): string[] {
  // Only undefined means "none given" here. Null is an error, unlike in the other readers, which
  // is why the page's setter turns an emptied field into an empty list first.
  if (given === undefined) return [];
  if (!Array.isArray(given)) {
    errors.push("colours must be a list");
    return [];
  }
  // Too long a list is an error, but its first six entries are still read.
  if (given.length > MAX_COLOURS) errors.push(`at most ${MAX_COLOURS} colours`);
  const colours = given.slice(0, MAX_COLOURS).flatMap((colour: unknown) => {
    // Upper case comes before the Set below, so "#ff0000" and "#FF0000" end as one colour.
    if (typeof colour === "string" && COLOUR.test(colour)) return [colour.toUpperCase()];
    // Cut to 20 characters so that a long bad value can't swell the message.
    errors.push(`not a colour: ${toText(colour).slice(0, 20)}`);
    return [];
  });
  return [...new Set(colours)];
}

function readClip(
  side: "intro" | "outro",
  given: UnknownRecord,
  errors: string[],
): { file: string } | null {
  const clip = given[side];
  if (clip === undefined || clip === null) return null;
  // A clip that isn't an object gets a null file, which fails the next check and so gives the same
  // error as a bad path.
  const file = isRecord(clip) ? clip["file"] : null;
  if (isFileOf(file, CLIPS)) return { file };
  errors.push(`${side}.file must be the full path of a movie or a picture`);
  return null;
}

function readDefaults(given: unknown, errors: string[]): BrandKit["defaults"] {
  const defaults: UnknownRecord = isRecord(given) ? given : {};
  const valueOf = (key: keyof typeof DEFAULT_FIELDS): unknown => {
    // Only null and undefined become null here. A false, a 0 or an empty text goes on to the
    // edit's own check for that field.
    const value = defaults[key] ?? null;
    if (value === null || fieldTakes(DEFAULT_FIELDS[key], value)) return value;
    errors.push(`defaults.${key} is not a choice an edit takes`);
    return null;
  };
  return { aspect: valueOf("aspect"), level: valueOf("level"), mood: valueOf("mood") };
}

function readCaptionLook(given: unknown, errors: string[]): BrandKit["captionLook"] {
  // Any falsy value means no look, so false or an empty text gives no error.
  if (!given) return null;
  const look: UnknownRecord = isRecord(given) ? given : {};
  const { style } = look;
  const overrides = Object.entries(isRecord(look["overrides"]) ? look["overrides"] : {});
  // The plain entries are filtered out only to be counted against all of them: three given and two
  // plain means one was bad, and then the whole look is refused, its style included.
  const plain = overrides.filter((entry): entry is [string, KitOverride] => isPlain(entry));
  const refuse = (why: string) => {
    errors.push(why);
    return null;
  };
  if (!isOneOf(LOOKS, style)) return refuse("captionLook.style must be one of the caption looks");
  if (overrides.length > MAX_OVERRIDES || plain.length < overrides.length)
    return refuse("captionLook.overrides must be a few plain settings");
  // A null position or sizePct counts as not set and skips its check, but the entry itself stays
  // in the overrides.
  const { position = null, sizePct = null } = Object.fromEntries(plain);
  if (position !== null && !isOneOf(POSITIONS, position))
    return refuse(`captionLook.overrides.position must be one of ${POSITIONS.join(", ")}`);
  // The size must be a real number. The text "5" passes as a plain setting and is refused here,
  // while the logo's opacity may be text.
  const isSize = isNumber(sizePct) && sizePct >= SIZE_PCT.min && sizePct <= SIZE_PCT.max;
  if (sizePct !== null && !isSize)
    return refuse(`captionLook.overrides.sizePct must be from ${SIZE_PCT.min} to ${SIZE_PCT.max}`);
  // Spreading false adds nothing, so a look without overrides has no such key, rather than an
  // empty object.
  return { style, ...(plain.length > 0 && { overrides: Object.fromEntries(plain) }) };
}

/**
 * Objects and lists fail, which keeps the overrides one level deep. Text may be empty and has at
 * most 64 characters.
 */
function isPlain([key, value]: [string, unknown]): boolean {
  const isText = typeof value === "string" && value.length <= MAX_NAME;
  return (
    OVERRIDE.test(key) &&
    (value === null || typeof value === "boolean" || isNumber(value) || isText)
  );
}
