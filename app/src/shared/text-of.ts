/**
 * NAME     text-of: any value as text
 * PURPOSE  readers of outside input answer on whatever comes, and never throw on it
 * SCOPE    textOf
 * NOTES    nothing and records read as the empty text
 */
export function textOf(value: unknown): string {
  if (typeof value === "string") return value;
  return typeof value === "number" || typeof value === "boolean" || typeof value === "bigint"
    ? String(value)
    : "";
}
