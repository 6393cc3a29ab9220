/**
 * NAME     studio-values: checks the values that the Studio's page sends, before an edit spec sees them
 * SCOPE    isFieldPath, valueOk, and the closed sets of the other requests
 */
import { FIELDS } from "#main/jobs/edit-spec/index.ts";
import { isNumber, isRecord } from "#main/shared/values.ts";

/**
 * A path has one to four parts joined by dots, each starting with a small letter and holding at
 * most 32 letters. "captions.font" fits; "Captions.font" and the five parts of "a.b.c.d.e" don't.
 */
const FIELD_PATH = /^[a-z][a-zA-Z]{0,31}(?:\.[a-z][a-zA-Z]{0,31}){0,3}$/;
const PRESET_ID = /^[a-z0-9][a-z0-9-]{0,39}$/;
const KEY = /^[a-zA-Z]{1,24}$/;
/**
 * Line breaks and tabs count as control characters, so a text that passes stays on one line.
 */
const CONTROLS = /[\u0000-\u001f\u007f]/; // eslint-disable-line no-control-regex
const MAX_TEXT = 300;
const MAX_LIST = 20;
const MAX_ITEM = 64;
const MAX_NAME = 60;

const isTextOf = (value: unknown, max: number): value is string =>
  typeof value === "string" && value.length <= max && !CONTROLS.test(value);

export const isFieldPath = (path: unknown): path is string =>
  typeof path === "string" && FIELD_PATH.test(path);
export const isPresetId = (id: unknown): id is string =>
  typeof id === "string" && PRESET_ID.test(id);
export const isPresetName = (name: unknown): name is string => isTextOf(name, MAX_NAME);

/** The spec's or the brand kit's own check decides the rest. */
export function valueOk(path: string, value: unknown): boolean {
  // A plain value passes before its path is looked up, whatever kind the field has and even if
  // FIELDS doesn't list it.
  if (isPlain(value)) return true;
  const field = FIELDS.get(path);
  // An optional kind is marked with "?", and is held to the same shape as the required one.
  const kind = field?.kind.replace("?", "");
  if (kind === "span" || kind === "rhythm") return isPlainRecord(value, 2, isNumber);
  if (!Array.isArray(value)) return false;
  if (kind === "texts") {
    // Nesting ends here: overrides may hold { font: "Futura" }, but { font: {} } fails because the
    // inner record isn't plain.
    const isDetail = (inner: unknown) => isPlain(inner) || isPlainRecord(inner, 8, isPlain);
    const most = field?.max ?? MAX_LIST;
    return value.length <= most && value.every((text) => isPlainRecord(text, 6, isDetail));
  }
  const isTags = kind === "tags";
  const most = isTags ? (field?.max ?? MAX_LIST) : MAX_LIST;
  // A tags field with chars 24 takes items of up to 48 characters here, and one without chars up
  // to 128.
  const longest = isTags ? 2 * (field?.chars ?? MAX_ITEM) : MAX_ITEM;
  return value.length <= most && value.every((item) => isTextOf(item, longest));
}

const isPlain = (value: unknown): boolean =>
  value === null || typeof value === "boolean" || isNumber(value) || isTextOf(value, MAX_TEXT);

function isPlainRecord(value: unknown, most: number, takes: (inner: unknown) => boolean): boolean {
  if (!isRecord(value)) return false;
  const entries = Object.entries(value);
  return entries.length <= most && entries.every(([key, inner]) => KEY.test(key) && takes(inner));
}
