/**
 * NAME     record: telling a plain record from everything else that JSON can hold
 * PURPOSE  readers of outside input look before they reach in
 * SCOPE    isRecord, parseRecord
 */
export type UnknownRecord = Record<string, unknown>;

/** An object that is no list. */
export function isRecord(value: unknown): value is UnknownRecord {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** The record that a JSON text holds; null for any other text. */
export function parseRecord(text: string): UnknownRecord | null {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}
