/**
 * NAME     settled: finds the part of a streaming text that can no longer change
 * PURPOSE  That part is rendered once, so the reader's selection and scroll survive and a frame costs only the tail.
 * SCOPE    splitSettled and closeFences, and the line patterns that the parser shares with them.
 */
/** A line such as "```npm install```" holds its code itself, and opens no block. */
export const FENCE_OPEN = /^([ \t]*)`{3,}([^`]*)$/;
export const FENCE_CLOSE = /^[ \t]*`{3,}\s*$/;
/** A longer number, as in "1989. The Wall came down.", is a year or an amount. */
export const LIST_ITEM = /^(\s*)(?:[-*+]|(\d{1,3})\.)\s(.*)/;
export const INDENTED = /^\s+\S/;
export const QUOTE = /^\s*>/;
/** A line that has not fully arrived and may yet turn out to be a list item. */
const MARKER_SO_FAR = /^(?:[-*+]|\d+\.?)$/;

type Block = "list" | "quote" | "other";

/** Returns the settled prefix and the tail. Rendering them apart gives what rendering them together would. */
export function splitSettled(source: string | null | undefined): [settled: string, tail: string] {
  const text = source ?? "";
  const lines = text.split("\n");
  let [offset, split] = [0, 0];
  let block: Block = "other";
  let [inFence, afterBlank] = [false, false];

  for (const [index, line] of lines.entries()) {
    if (inFence) {
      inFence = !FENCE_CLOSE.test(line);
    } else if (line.trim() === "") {
      afterBlank = true;
    } else {
      const mayBeItem =
        LIST_ITEM.test(line) || (index === lines.length - 1 && MARKER_SO_FAR.test(line));
      const next: Block =
        mayBeItem || (block === "list" && INDENTED.test(line))
          ? "list"
          : QUOTE.test(line)
            ? "quote"
            : "other";
      if (afterBlank && (next !== block || next === "other")) split = offset;
      block = next;
      afterBlank = false;
      inFence = FENCE_OPEN.test(line);
    }
    offset += line.length + 1;
  }
  return [text.slice(0, split), text.slice(split)];
}

/** Appends a closing fence if a code block is still open at the end. */
export function closeFences(markdown: string): string {
  let inFence = false;
  for (const line of markdown.split("\n"))
    inFence = inFence ? !FENCE_CLOSE.test(line) : FENCE_OPEN.test(line);
  return inFence ? `${markdown}\n\`\`\`` : markdown;
}
