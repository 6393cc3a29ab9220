/**
 * NAME     deep-freeze: freezes a value and everything inside it
 * PURPOSE  A shared table cannot be changed by one of its readers.
 * SCOPE    Exports deepFreeze, for pages and the main process.
 */
export function deepFreeze<T>(value: T): T {
  if (typeof value !== "object" || value === null) return value;
  for (const nested of Object.values(value)) deepFreeze(nested);
  return Object.freeze(value);
}
