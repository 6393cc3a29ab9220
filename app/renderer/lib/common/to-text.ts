/**
 * NAME     to-text: reads a value of any type as text
 * PURPOSE  Never shows "null" or "[object Object]" to a user.
 * SCOPE    Exports toText. The main process takes it from `shared/values.ts`.
 */
/** Returns an empty string for anything but text, numbers and booleans. */
export function toText(value: unknown): string {
  if (typeof value === "string") return value;
  return typeof value === "number" || typeof value === "boolean" || typeof value === "bigint"
    ? String(value)
    : "";
}
