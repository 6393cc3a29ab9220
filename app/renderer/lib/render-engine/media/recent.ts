/**
 * NAME     recent: keeps the results that were used last
 */

/**
 * Calls `load` once for each key, and keeps the results of the `max` keys that were used last.
 * Requests for a key that is still loading share its promise.
 */
export function keepRecent<T>(
  max: number,
  load: (key: number) => Promise<T>,
): (key: number) => Promise<T> {
  const kept = new Map<number, Promise<T>>(); // the least recently used first
  return (key) => {
    const found = kept.get(key) ?? load(key);
    kept.delete(key);
    kept.set(key, found);
    const [oldest] = kept.keys();
    if (kept.size > max && oldest !== undefined) kept.delete(oldest);
    return found;
  };
}
