/**
 * NAME     blocks: the form of a text for the model
 * PURPOSE  Outside text always stands between the same two markers, under a heading that says what it is.
 * SCOPE    untrusted, joinBlocks, linesOf; pure
 */

/** Returns an empty text if there are no lines. Every line must have been through `scrub`. */
export const untrusted = (heading: string, lines: readonly string[]): string =>
  lines.length === 0 ? "" : [heading, "<<<", ...lines, ">>>"].join("\n");

/** Leaves out empty blocks. */
export const joinBlocks = (blocks: readonly (string | null | undefined)[]): string =>
  blocks.filter(Boolean).join("\n\n");

export const linesOf = (text: string): string[] => text.split(/\r?\n/);
