/**
 * NAME     prose: sets links, code and drawing scripts aside, so that the word rules read prose only
 * PURPOSE  An id in a link looks like a key, and the code of a login form like a password.
 * SCOPE    Exports setAside, proseOf, hasAside and placeAfter, for the secret-text gate and the check of a task.
 * NOTES    A part is replaced by a mark of characters that no text contains and no word rule takes for a letter.
 */

/** Where a text begins that continues another. */
export interface Place {
  /** The sign that opened the code block around it, or "". */
  fence: string;
  isMidLine: boolean;
}

export const START: Place = { fence: "", isMidLine: false };

export interface Prose {
  words: string;
  /** Puts the parts back into the words, which may have changed since. */
  restore: (words: string) => string;
}

const MARK = "\uFDD0";
const MARK_RE = /\uFDD0([\uFDD1-\uFDE0]+)/gu;
const DIGIT_ZERO = 0xfdd1;

/**
 * An address with a scheme, with "www.", or with a path after its host. The sign that ends its sentence is not part of
 * it.
 */
const LINK_RE =
  /(?:(?<![a-z\d+.-])[a-z][a-z\d+.-]{1,15}:\/\/|(?<![\p{L}\d])www\.|(?<![\w@.-])(?:[a-z\d-]{1,63}\.){1,4}[a-z]{2,12}\/)[^\s<>"“”«»`|]{0,4000}[^\s<>"“”«»`|.,;:!?)\]}'’*_。，、）]/giu;
/** A tag of the drawing script, which may fill its line. Its words are judged where they are shown. */
const SCRIPT_TAG = "\\[(?:SHAPE|SKETCH|TEXT|NARRATE|MSG|TARGET|STEP|COPY|LANG|POINT|TASK)[ \\t]*:";
const SCRIPT_RE = new RegExp(
  `^[ \\t]*${SCRIPT_TAG}[^\\n]*\\][ \\t]*$|${SCRIPT_TAG}[^\\]\\n]*\\]`,
  "gmu",
);
/** A tag that has not ended yet. */
export const OPEN_TAG_RE = new RegExp(`${SCRIPT_TAG}[^\\]\\n]*$`, "u");
const FENCE_RE = /^[ \t]{0,12}(`{3,}|~{3,})(.*)$/u;
/** "Password: sunflower" in a block is a note, not a program. */
const PLAIN_LINE_RE = /^\s*[\p{L}\p{N}][\p{L}\p{N} _/-]{1,40}: ?[^\s"'`()[\]{};,<>]+\s*$/u;

/** `keep` may change a part before it is set aside. */
export function setAside(text: string, place = START, keep = (part: string) => part): Prose {
  const parts: string[] = [];
  const aside = (part: string): string => {
    parts.push(keep(part));
    return markOf(parts.length - 1);
  };
  const restore = (words: string): string =>
    words.replace(MARK_RE, (mark, digits: string) => {
      const part = parts[indexOf(digits)];
      return part === undefined ? mark : restore(part); // a link may end with the mark of a tag
    });
  const words = withoutCode(text, place, aside).replace(SCRIPT_RE, aside).replace(LINK_RE, aside);
  return { words, restore: (changed) => (parts.length === 0 ? changed : restore(changed)) };
}

export const hasAside = (value: string): boolean => value.includes(MARK);

/** Returns a text without its links, its code and its drawing script. */
export const proseOf = (text: string): string => withoutMarks(setAside(text).words);

/** The words without the marks of what was set aside. */
export const withoutMarks = (words: string): string => words.replace(MARK_RE, "");

export function placeAfter(text: string, from: Place): Place {
  if (text === "") return from;
  const isMidLine = !text.endsWith("\n");
  const { fence } = from;
  return {
    fence: hasFence(text) ? (linesOf(text, from).at(-1)?.fence ?? fence) : fence,
    isMidLine,
  };
}

/** False if a text holds no sign that opens or ends a code block. */
const hasFence = (text: string): boolean => text.includes("```") || text.includes("~~~");

function withoutCode(text: string, from: Place, aside: (part: string) => string): string {
  if (from.fence === "" && !hasFence(text)) return text;
  const out: string[] = [];
  let code: string[] = [];
  const close = (): void => {
    if (code.length > 0) out.push(aside(code.join("\n")));
    code = [];
  };
  for (const { line, isCode } of linesOf(text, from)) {
    if (isCode && line !== "") {
      code.push(line);
      continue;
    }
    close();
    out.push(line);
  }
  close();
  return out.join("\n");
}

function linesOf(text: string, from: Place): { line: string; isCode: boolean; fence: string }[] {
  let open = from.fence;
  return text.split("\n").map((line, at) => {
    const fence = at === 0 && from.isMidLine ? open : nextFence(line, open);
    const isFence = fence !== open;
    const isCode = isFence || (open !== "" && !PLAIN_LINE_RE.test(line));
    open = fence;
    return { line, isCode, fence };
  });
}

/** Returns the fence that is open after a line. A block ends with its own sign, at least as often. */
function nextFence(line: string, open: string): string {
  const [, fence = "", rest = ""] = FENCE_RE.exec(line) ?? [];
  if (open === "") return fence.startsWith("`") && rest.includes("`") ? "" : fence;
  return fence.startsWith(open) && rest.trim() === "" ? "" : open;
}

function markOf(index: number): string {
  const digits = Array.from(index.toString(16), (digit) => DIGIT_ZERO + Number.parseInt(digit, 16));
  return MARK + String.fromCharCode(...digits);
}

function indexOf(digits: string): number {
  return Array.from(digits).reduce((sum, digit) => sum * 16 + digit.charCodeAt(0) - DIGIT_ZERO, 0);
}
