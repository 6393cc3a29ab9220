/**
 * NAME     reads: tables of sentences, and how a rule reads them
 * PURPOSE  A word rule is tried on many sentences. Each is a test of its own.
 * SCOPE    reads, phrases
 */
import { expect, test } from "vitest";

/** Splits phrases that stand between bars or on lines of their own. */
export function phrases(list: string): string[] {
  return list.split(/[|\n]/).map((said) => said.trim());
}

/** Each row is the expected answer, then its phrases. */
export function reads(
  name: string,
  read: (said: string) => unknown,
  rows: [expected: unknown, list: string][],
): void {
  const cases = rows.flatMap(([expected, list]) =>
    phrases(list).map((said) => ({ said, expected })),
  );
  test.each(cases)(`${name}: $said is $expected`, ({ said, expected }) => {
    expect(read(said)).toEqual(expected);
  });
}
