/**
 * NAME     issued-paths: tracks the files that the user recently picked or dropped
 * PURPOSE  A page may only have those files read, never an arbitrary path.
 * SCOPE    createIssuedPaths, one for the app. Pickers and drops call `issue`; readers call `has` or `split`.
 * NOTES    Kept in memory as resolved paths. Links are not followed.
 */
import { isAbsolute, resolve } from "node:path";

export const ISSUED_TTL_MS = 10 * 60_000;
export const ISSUED_MAX = 1000;

export interface IssuedPaths {
  /** Accepts one path or a list. Returns how many were accepted. */
  issue(paths: unknown): number;
  has(path: unknown): boolean;
  split(list: unknown): { ok: string[]; refused: number };
  size(): number;
}

export interface IssuedPathsOptions {
  now?: () => number;
  ttlMs?: number;
  max?: number;
}

export function createIssuedPaths(options: IssuedPathsOptions = {}): IssuedPaths {
  const { now = Date.now, ttlMs = ISSUED_TTL_MS, max = ISSUED_MAX } = options;
  const lifetime = Number.isFinite(ttlMs) && ttlMs > 0 ? ttlMs : ISSUED_TTL_MS;
  const capacity = Number.isSafeInteger(max) && max > 0 ? max : ISSUED_MAX;
  /** Maps each path to its expiry time, oldest first. */
  const issued = new Map<string, number>();

  function sweep(): void {
    const time = now();
    for (const [path, end] of issued) if (end <= time) issued.delete(path);
  }
  function find(path: unknown): string | null {
    const key = keyOf(path);
    sweep();
    return key !== null && issued.has(key) ? key : null;
  }
  return {
    issue(paths) {
      sweep();
      const keys = (Array.isArray(paths) ? paths : [paths])
        .map(keyOf)
        .filter((key) => key !== null);
      for (const key of keys) {
        issued.delete(key);
        issued.set(key, now() + lifetime);
        const [oldest] = issued.keys();
        if (issued.size > capacity && oldest !== undefined) issued.delete(oldest);
      }
      return keys.length;
    },
    has: (path) => find(path) !== null,
    split(list) {
      if (!Array.isArray(list)) return { ok: [], refused: 0 };
      const ok = list.map(find).filter((path) => path !== null);
      return { ok, refused: list.length - ok.length };
    },
    size() {
      sweep();
      return issued.size;
    },
  };
}

function keyOf(path: unknown): string | null {
  if (typeof path !== "string" || path.includes("\0") || !isAbsolute(path)) return null;
  return resolve(path);
}
