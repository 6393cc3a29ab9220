/**
 * NAME     template-definition: what a Motion Graphics template says of itself
 * SCOPE    parseTemplateDefinition reads its definition.json; localized picks a text's language
 */
import { isNumber, isRecord } from "#main/shared/values.ts";
import { plain } from "../record/plain-text.ts";
import type { CatalogControl } from "../record/types.ts";

/**
 * Reads a template's definition, which is untyped JSON, into a small checked record.
 * parseTemplateDefinition throws only when the definition is no object; a field of the wrong shape
 * becomes null, and a control without id or name is left out and counted. Names pass through
 * localized, which gathers the texts with textsOf and picks one for the language.
 */
const MAX_CONTROLS = 400;
const CAPSULE_ID_RE = /^[\w-]{1,80}$/;
/** "en", "en_US", "zh-Hans-CN" */
export const LOCALE_RE = /^[a-z]{2,3}(?:[_-][a-z\d]{2,8}){0,3}$/i;

export interface TemplateDefinition {
  capsule_id: string | null;
  name: string | null;
  author_app: string | null;
  controls: CatalogControl[];
  /**
   * Listed controls that are not in controls, whether refused or beyond the cap: three listed and
   * one kept gives 2.
   */
  controls_unread: number;
}

export function parseTemplateDefinition(
  definition: unknown,
  { lang = "en" }: { lang?: string } = {},
): TemplateDefinition {
  if (!isRecord(definition)) throw new TypeError("the definition is not an object");
  const { capsuleID, authorApp, clientControls } = definition;
  // Anything but a list counts as no controls, so controls_unread is then 0.
  const listed: readonly unknown[] = Array.isArray(clientControls) ? clientControls : [];
  const controls = listed.slice(0, MAX_CONTROLS).flatMap((one) => controlOf(one, lang) ?? []);
  return {
    capsule_id: typeof capsuleID === "string" && CAPSULE_ID_RE.test(capsuleID) ? capsuleID : null,
    name:
      localized(definition["capsuleNameLocalized"], lang) ||
      localized(definition["capsuleName"], lang) ||
      null,
    author_app:
      typeof authorApp === "string" && /^[a-z]{2,8}$/i.test(authorApp)
        ? authorApp.toLowerCase()
        : null,
    controls,
    controls_unread: listed.length - controls.length,
  };
}

/** Null for a control that has no id or no name. */
function controlOf(given: unknown, lang: string): CatalogControl | null {
  const { id, uiName, name, type, value } = isRecord(given) ? given : {};
  // A whole number is accepted as an id and turned into text: 7 becomes "7".
  const ownId = plain(Number.isInteger(id) ? String(id) : id, 64);
  // The localized name wins; the plain one is used when that gives no text.
  const shown = plain(localized(uiName, lang) || name, 120);
  if (!ownId || !shown) return null;
  return {
    id: ownId,
    name: shown,
    type_code: Number.isInteger(type) ? type : plain(type, 32) || null,
    verified: "candidate",
    ...(isNumber(value) && { default: value }),
  };
}

/** A text, a list of texts with their locales, or texts by locale. "" when there is none. */
export function localized(value: unknown, lang = "en"): string {
  if (typeof value === "string") return plain(value, 160);
  const texts = textsOf(value);
  const wanted = folded(lang);
  const [language] = wanted.split(/[_-]/);
  // From best to worst: the same locale, the same language, English, then whatever comes first.
  // With "de" wanted and only fr_FR and en_US there, English is chosen.
  const found =
    texts.find(([locale]) => folded(locale) === wanted) ??
    texts.find(([locale]) => folded(locale).split(/[_-]/)[0] === language) ??
    texts.find(([locale]) => /^en(?:$|[_-])/i.test(locale)) ??
    texts[0];
  return plain(found?.[1], 160);
}

function textsOf(value: unknown): (readonly [locale: string, text: string])[] {
  const list: unknown = isRecord(value) ? value["strDB"] : value;
  if (Array.isArray(list))
    return list.filter(isRecord).flatMap(({ localeString: locale, str }) => {
      // A text without a locale is kept, as it can still serve as the last resort.
      const named = typeof locale === "string" ? locale : "";
      return typeof str === "string" ? [[named, str] as const] : [];
    });
  // Keys that don't look like a locale are skipped, so other fields of the object aren't taken for
  // texts.
  return Object.entries(isRecord(value) ? value : {}).filter(
    (entry): entry is [string, string] => LOCALE_RE.test(entry[0]) && typeof entry[1] === "string",
  );
}

/**
 * Makes "en-US" and "en_US" equal, both "en_us".
 */
const folded = (locale: string): string => locale.toLowerCase().replace("-", "_");
