/**
 * NAME     records: reads objects whose fields may hold anything
 * PURPOSE  What comes from outside is rebuilt field by field.
 * SCOPE    isRecord, recordOf, recordsIn, UnknownRecord and valueAt. The main process takes all but valueAt from `shared/values.ts`.
 */
export type UnknownRecord = Record<string, unknown>;

/** False for null and for lists. */
export function isRecord(value: unknown): value is UnknownRecord {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** Without any field for anything but a record. */
export function recordOf(value: unknown): UnknownRecord {
  return isRecord(value) ? value : {};
}

/** The records in a list. Empty for anything but a list. */
export function recordsIn(value: unknown): UnknownRecord[] {
  return Array.isArray(value) ? value.filter(isRecord) : [];
}

/** Walks a dotted path. Returns undefined for a path that the value doesn't have. */
export function valueAt(value: unknown, path: string): unknown {
  let at = value;
  for (const key of path.split(".")) {
    if (!isRecord(at) || !Object.hasOwn(at, key)) return undefined;
    at = at[key];
  }
  return at;
}
