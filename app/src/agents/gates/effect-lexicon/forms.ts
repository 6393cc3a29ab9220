/**
 * NAME     forms: writes out a word's forms from a short pattern
 * PURPOSE  "cancel(|s), end" stands for "cancel", "cancels" and "end".
 * SCOPE    Exports forms, for the word lists of the effect lexicon.
 */

/** Expands each comma-separated pattern into every combination of its bracketed alternatives. */
export function forms(...lines: readonly string[]): readonly string[] {
  return lines.flatMap((line) => line.split(", ")).flatMap(expand);
}

function expand(pattern: string): string[] {
  const group = /\(([^()]*)\)/u.exec(pattern);
  if (!group) return [pattern];
  const head = pattern.slice(0, group.index);
  const tails = expand(pattern.slice(group.index + group[0].length));
  return (group[1] ?? "").split("|").flatMap((part) => tails.map((tail) => head + part + tail));
}
