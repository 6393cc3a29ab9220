/**
 * NAME     records: reads objects whose fields may hold anything
 * PURPOSE  What comes from outside is rebuilt field by field.
 * SCOPE    Exports isRecord and UnknownRecord for pages. The main process has its own in `shared/values.ts`.
 */
export type UnknownRecord = Record<string, unknown>;

/** False for null and for lists. */
export function isRecord(value: unknown): value is UnknownRecord {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}
