/**
 * NAME     layer: what an edit takes of the brand kit, and what the Studio's page sees of it
 * SCOPE    brandKitLayer, kitView, setKitField. Pure.
 * NOTES    The page sees file names only, and never sets a file.
 */
import { basename } from "node:path";
import { FIELDS, layerOf } from "#main/jobs/edit-spec/index.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { BrandKitView } from "#page/lib/edit-studio/sections/contract.ts";
import {
  type BrandKit,
  checkBrandKit,
  DEFAULT_FIELDS,
  fieldTakes,
  type KitOverride,
} from "./check.ts";

type Read = (kit: BrandKit) => unknown;

/** The kit's fields that an edit takes. All others are only saved and shown. */
const ROWS: readonly (readonly [kitPath: string, field: string, read: Read])[] = [
  ["captionLook.style", "captions.look", ({ captionLook }) => captionLook?.style],
  ["fonts.caption", "captions.font", ({ fonts }) => fonts.caption],
  [
    "captionLook.position",
    "captions.position",
    ({ captionLook }) => captionLook?.overrides?.["position"],
  ],
  ["defaults.aspect", DEFAULT_FIELDS.aspect, ({ defaults }) => defaults.aspect],
  ["defaults.level", DEFAULT_FIELDS.level, ({ defaults }) => defaults.level],
  ["defaults.mood", DEFAULT_FIELDS.mood, ({ defaults }) => defaults.mood],
];

/**
 * One row of ROWS joined with the value that this kit has for it.
 */
interface LayerField {
  kitPath: string;
  field: string;
  value: unknown;
}

/** The fields that the kit has a usable value for. */
function layerFields(kit: BrandKit): LayerField[] {
  // The optional chains in ROWS give undefined where the kit has no look or no override, and this
  // makes it null for the filter. The filter then asks the edit's own field about each value,
  // because the kit's check held style and position against the option sets only.
  return ROWS.map(([kitPath, field, read]) => ({
    kitPath,
    field,
    value: read(kit) ?? null,
  })).filter(({ field, value }) => value !== null && fieldTakes(field, value));
}

/** With a kit path, only the field that comes from it. */
export function brandKitLayer(kit: BrandKit, kitPath?: string): UnknownRecord {
  // A kit path that has no row, such as "colours", matches nothing, and the layer is then built
  // from an empty list.
  const asked = layerFields(kit).filter((row) => kitPath === undefined || row.kitPath === kitPath);
  return layerOf(asked.map(({ field, value }) => [field, value]));
}

/**
 * Takes a kit in any state and checks it first, so a bad field shows as empty instead of failing
 * the page. The errors are dropped here; the store's read reports them.
 */
export function kitView(input: unknown): BrandKitView {
  const { logo, intro, outro, fonts, colours, captionLook, defaults } = checkBrandKit(input).kit;
  // Null passes straight through, and "/kit/open.mov" becomes "open.mov", so the folder stays out
  // of the view.
  const named = (clip: { file: string } | null) => clip && { name: basename(clip.file) };
  const { position = null, sizePct = null } = captionLook?.overrides ?? {};
  // Defaults are typed unknown, and the view has room for text only, so a value of another type
  // shows as null.
  const text = (value: unknown) => (typeof value === "string" ? value : null);
  return {
    logo: logo && {
      name: basename(logo.file),
      corner: logo.corner,
      size: logo.size,
      opacity: logo.opacity,
    },
    intro: named(intro),
    outro: named(outro),
    fonts,
    colours,
    captionLook: captionLook && {
      style: captionLook.style,
      position: text(position),
      sizePct: typeof sizePct === "number" ? sizePct : null,
    },
    defaults: {
      aspect: text(defaults.aspect),
      level: text(defaults.level),
      mood: text(defaults.mood),
    },
    carries: ROWS.filter(([, field]) => FIELDS.has(field)).map(([path]) => path),
  };
}

/**
 * The first comes from a path without a setter, the second from the check after the change. The
 * last two mean that the part to change isn't in the kit.
 */
export type KitRefusal = "bad-field" | "bad-value" | "no-logo" | "no-look";
/**
 * A setter changes the kit in place and returns a word only to refuse. In types, this name hides
 * the built-in Set throughout the module, while "new Set(...)" still makes the built-in one.
 */
type Set = (kit: BrandKit, value: unknown) => KitRefusal | void;

/**
 * Corner and size belong to a logo that must already be there, because no setter can give the kit
 * a logo file.
 */
const setLogo =
  (key: "corner" | "size"): Set =>
  (kit, value) => {
    if (!kit.logo) return "no-logo";
    Object.assign(kit.logo, { [key]: value });
  };
/**
 * Null clears the font. The "void" matters: Object.assign returns the fonts object, and
 * setKitField would take that for a refusal.
 */
const setFont =
  (key: "title" | "caption"): Set =>
  ({ fonts }, value) =>
    void Object.assign(fonts, { [key]: value });
const setDefault =
  (key: keyof typeof DEFAULT_FIELDS): Set =>
  ({ defaults }, value) =>
    void (defaults[key] = value);
/**
 * Null removes the one override and keeps the others. From { sizePct: 5 }, setting sizePct to null
 * leaves no overrides at all.
 */
const setOverride =
  (key: "position" | "sizePct"): Set =>
  ({ captionLook }, value) => {
    if (!captionLook) return "no-look";
    // The old value is taken out under a name that isn't used, so that "others" holds the rest.
    const { [key]: _old, ...others } = captionLook.overrides ?? {};
    const overrides = value === null ? others : { ...others, [key]: value as KitOverride };
    // Deleted first and put back only when something is left, so the look never keeps an empty
    // overrides object.
    delete captionLook.overrides;
    if (Object.keys(overrides).length > 0) captionLook.overrides = overrides;
  };

/** The fields that the page may set. The whole kit is checked afterwards. */
const SETTERS: ReadonlyMap<string, Set> = new Map<string, Set>([
  ["logo.corner", setLogo("corner")],
  ["logo.size", setLogo("size")],
  ["fonts.title", setFont("title")],
  ["fonts.caption", setFont("caption")],
  ["colours", (kit, value) => void Object.assign(kit, { colours: coloursOf(value) })],
  [
    "captionLook.style",
    (kit, value) =>
      void Object.assign(kit, {
        captionLook: value === null ? null : { ...kit.captionLook, style: value },
      }),
  ],
  ["captionLook.position", setOverride("position")],
  ["captionLook.sizePct", setOverride("sizePct")],
  ["defaults.aspect", setDefault("aspect")],
  ["defaults.level", setDefault("level")],
  ["defaults.mood", setDefault("mood")],
]);

/**
 * Finds the setter, checks the given kit, changes a copy and checks that copy as a whole. The
 * setters don't judge their values; the second check does, and it also tidies them, for example by
 * trimming a font's name.
 */
export function setKitField(
  input: unknown,
  kitPath: string,
  value: unknown,
): { ok: true; kit: BrandKit } | { ok: false; why: KitRefusal } {
  const set = SETTERS.get(kitPath);
  if (!set) return { ok: false, why: "bad-field" };
  // Checking before the change drops fields that were already bad, so an old fault elsewhere in
  // the kit doesn't turn a good new value into "bad-value". The setters write in place, so they
  // get a clone.
  const changed = structuredClone(checkBrandKit(input).kit);
  const why = set(changed, value);
  if (why) return { ok: false, why };
  const { ok, kit } = checkBrandKit(changed);
  return ok ? { ok, kit } : { ok: false, why: "bad-value" };
}

/** The page's field holds them in one text, and null once it is emptied. */
function coloursOf(value: unknown): unknown {
  if (value === null) return [];
  // "#ff0000, #00ff00;" splits into two colours and an empty piece after the semicolon, which the
  // filter drops.
  const list = typeof value === "string" ? value.split(/[\s,;]+/).filter(Boolean) : value;
  // A number or an object goes on unchanged, and the check of the whole kit refuses it.
  if (!Array.isArray(list)) return list;
  // Repeats go before the check counts: eight colours with two repeats are six, and pass. Items
  // that aren't text are kept so that the check can refuse them.
  return [...new Set(list.map((item) => (typeof item === "string" ? item.toUpperCase() : item)))];
}
