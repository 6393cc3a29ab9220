/**
 * NAME     near-name: whether one app's name contains another's words
 * PURPOSE  A request for After Effects is not reported missing while Adobe After Effects 2026 is
 *          installed.
 * SCOPE    nearName and APP_NAME, for both adapters' search of an app by its name
 */
/** The pattern of a plausible app name. */
export const APP_NAME = /^[\p{L}\p{N}][\p{L}\p{N} .&'’+-]{0,59}$/u;

export function nearName(a: string, b: string): boolean {
  const [ours, theirs] = [wordsOf(a), wordsOf(b)];
  if (ours.size === 0 || theirs.size === 0) return false;
  return holds(ours, theirs) || holds(theirs, ours);
}

function holds(words: ReadonlySet<string>, held: ReadonlySet<string>): boolean {
  return [...held].every((word) => words.has(word));
}

function wordsOf(name: string): Set<string> {
  return new Set(
    name
      .normalize("NFKC")
      .toLowerCase()
      .match(/[\p{L}\p{M}\p{N}]+/gu),
  );
}
