/**
 * NAME     layers: lays choices over each other, and sets one by hand
 * PURPOSE  A preset or a brand kit never changes what the user set.
 * NOTES    A mark in `fixed` protects a field only when the caller lays `keepFixed` on top.
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { valueAt } from "#page/lib/common/records.ts";
import { checkField } from "./field-checks.ts";
import { defaultSpec, FIELDS, PATHS, putAt } from "./fields.ts";
import type { EditSpec } from "./types.ts";
import { validateSpec } from "./validate.ts";

/** Part of a spec. Fields that it doesn't have keep the value below. */
export type SpecLayer = unknown;

/** Lays each layer over the one before it. Throws when the result is no valid spec. */
export function applyLayers(...layers: SpecLayer[]): EditSpec {
  const spec = defaultSpec();
  for (const layer of layers) {
    if (!isRecord(layer)) continue;
    for (const path of PATHS) {
      const value = valueAt(layer, path);
      if (value !== undefined) putAt(spec, path, structuredClone(value));
    }
    const { fixed } = layer;
    if (!isRecord(fixed)) continue;
    for (const [path, mark] of Object.entries(fixed)) if (mark === true) spec.fixed[path] = true;
  }
  return orThrow(spec, "these layers make no edit spec: ");
}

/** Returns a new spec with the field set and marked as fixed. Throws for a value it refuses. */
export function setField(spec: EditSpec, path: string, value: unknown): EditSpec {
  const field = FIELDS.get(path);
  if (!field) throw new TypeError(`${path} is not a field of an edit spec`);
  const checked = checkField(path, field, value);
  if (!checked.ok) throw new TypeError(checked.why);
  const changed = structuredClone(spec);
  putAt(changed, path, checked.value);
  changed.fixed[path] = true;
  return orThrow(changed, "");
}

/** Returns a layer with the fixed fields only. */
export function keepFixed(spec: EditSpec): SpecLayer {
  const paths = Object.keys(spec.fixed);
  return { ...layerOf(paths.map((path) => [path, valueAt(spec, path)])), fixed: { ...spec.fixed } };
}

/** Returns a layer with these fields, each given by its path. */
export function layerOf(
  fields: readonly (readonly [path: string, value: unknown])[],
): UnknownRecord {
  const layer: UnknownRecord = {};
  for (const [path, value] of fields) {
    const keys = path.split(".");
    const last = keys.pop() ?? "";
    let family = layer;
    for (const key of keys) {
      const inner = isRecord(family[key]) ? family[key] : {};
      family[key] = inner;
      family = inner;
    }
    family[last] = structuredClone(value);
  }
  return layer;
}

export function orThrow(spec: unknown, prefix: string): EditSpec {
  const checked = validateSpec(spec);
  if (!checked.ok) throw new TypeError(prefix + checked.errors.join("; "));
  return checked.spec;
}
