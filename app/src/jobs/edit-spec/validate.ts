/**
 * NAME     validate: checks a whole edit spec and fills its missing fields
 * PURPOSE  Reports every fault at once, so that a caller can show or log the list.
 * SCOPE    validateSpec never throws. A key without a place in a spec is a fault.
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { valueAt } from "#page/lib/common/records.ts";
import { checkField } from "./field-checks.ts";
import { defaultSpec, FIELDS, GROUPS, putAt, SPEC_VERSION } from "./fields.ts";
import type { EditSpec } from "./types.ts";

export type ValidSpec =
  | { ok: true; spec: EditSpec; errors: [] }
  | { ok: false; spec: null; errors: string[] };

export function validateSpec(value: unknown): ValidSpec {
  if (!isRecord(value))
    return { ok: false, spec: null, errors: ["an edit spec must be an object"] };
  const errors = value["v"] === SPEC_VERSION ? [] : [`v must be ${SPEC_VERSION}`];
  errors.push(...strayKeys(value, ""));

  const spec = defaultSpec();
  for (const [path, field] of FIELDS) {
    const given = valueAt(value, path);
    if (given === undefined) continue;
    const checked = checkField(path, field, given);
    if (checked.ok) putAt(spec, path, checked.value);
    else errors.push(checked.why);
  }
  errors.push(...readFixed(value["fixed"], spec), ...fillDependents(spec));
  return errors.length === 0 ? { ok: true, spec, errors: [] } : { ok: false, spec: null, errors };
}

function strayKeys(family: UnknownRecord, path: string): string[] {
  return Object.entries(family).flatMap(([key, value]) => {
    const at = path ? `${path}.${key}` : key;
    if (!GROUPS.get(path)?.has(key)) return [`${at} is not part of an edit spec`];
    if (!GROUPS.has(at) || value === undefined) return [];
    return isRecord(value) ? strayKeys(value, at) : [`${at} must be an object`];
  });
}

function readFixed(fixed: unknown, spec: EditSpec): string[] {
  if (fixed === undefined) return [];
  if (!isRecord(fixed)) return ["fixed must be an object of field paths"];
  return Object.entries(fixed).flatMap(([path, mark]) => {
    if (!FIELDS.has(path)) return [`fixed names ${path}, which is not a field`];
    if (mark === true) spec.fixed[path] = true;
    return typeof mark === "boolean" ? [] : [`fixed.${path} must be true or false`];
  });
}

/** Some choices bring others with them, or make them void. */
function fillDependents({ captions, colour, motion, outputs }: EditSpec): string[] {
  const errors: string[] = [];
  const { burnLang, languages } = captions;
  if (burnLang && !languages.includes(burnLang)) {
    if (languages.length < (FIELDS.get("captions.languages")?.max ?? 0)) languages.push(burnLang);
    else errors.push("captions.burnLang must be one of the caption languages");
  }
  if (captions.title !== "pack") captions.packItem = null;
  if (colour.grade !== "lut") colour.lutName = null;
  if (motion.chapterDissolves || motion.zoomThrough) outputs.chapters = true;
  return errors;
}
