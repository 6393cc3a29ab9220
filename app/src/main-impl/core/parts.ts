/**
 * NAME     parts: typed extension points that later features fill in with `contribute()`
 * PURPOSE  A feature can call one that starts after it, or is off, without importing it.
 * SCOPE    Exports createParts. The owner declares the record's type in its contract.
 * NOTES    A function with a default may be passed on at once: it looks for a contribution at every call. A member
 *          without a default is undefined until it is contributed, so read it at each use.
 */

export type Parts<T> = Readonly<T> & {
  /** Throws if one of the keys has been contributed before. */
  readonly contribute: (parts: Partial<T>) => void;
};

/** `name` identifies the record in error messages. `defaults` apply while nothing is contributed. */
export function createParts<T extends object>(name: string, defaults: T): Parts<T> {
  const contributed = new Map<string, unknown>();
  const parts = { ...defaults, contribute };
  for (const [key, fallback] of Object.entries(defaults)) {
    if (typeof fallback !== "function") continue;
    Reflect.set(parts, key, (...args: unknown[]) => {
      const part = contributed.get(key);
      return Reflect.apply(typeof part === "function" ? part : fallback, undefined, args);
    });
  }
  return parts;

  function contribute(given: Partial<T>): void {
    const entries = Object.entries(given).filter(([, part]) => part !== undefined);
    const repeated = entries.find(([key]) => contributed.has(key));
    if (repeated) throw new Error(`${name}.${repeated[0]} was contributed twice`);
    for (const [key, part] of entries) {
      contributed.set(key, part);
      if (typeof Reflect.get(defaults, key) !== "function") Reflect.set(parts, key, part);
    }
  }
}
