/**
 * NAME     patterns: template tags that build whole-word patterns over normalised text
 * PURPOSE  Word lists stay readable over several lines, and no listed word matches inside a longer one.
 * SCOPE    anyOf, opens, holds, holdsAll, closes, whole, someWords, past, wordCount, wordSet, phrases
 * NOTES    A line break and the indent after it are dropped. A typed turn can be a pasted page, so every
 *          gap in a pattern is bounded (`someWords`, never `.*`) and matching stays linear.
 */

const WORD_START = String.raw`(?<![\w'])`;
const WORD_END = String.raw`(?![\w'])`;

/** A group to use inside other patterns. */
export function anyOf(strings: TemplateStringsArray, ...parts: string[]): string {
  return `(?:${String.raw(strings, ...parts).replace(/\n\s*/g, "")})`;
}

/** Matches at the start of the text. */
export function opens(strings: TemplateStringsArray, ...parts: string[]): RegExp {
  return new RegExp(`^${anyOf(strings, ...parts)}${WORD_END}`);
}

/** Matches anywhere in the text. */
export function holds(strings: TemplateStringsArray, ...parts: string[]): RegExp {
  return new RegExp(`${WORD_START}${anyOf(strings, ...parts)}${WORD_END}`);
}

/** As `holds`, for replacing every match. */
export function holdsAll(strings: TemplateStringsArray, ...parts: string[]): RegExp {
  return new RegExp(holds(strings, ...parts), "g");
}

/** Matches at the end of the text. */
export function closes(strings: TemplateStringsArray, ...parts: string[]): RegExp {
  return new RegExp(`${WORD_START}${anyOf(strings, ...parts)}$`);
}

/** Matches the whole text. */
export function whole(strings: TemplateStringsArray, ...parts: string[]): RegExp {
  return new RegExp(`^${anyOf(strings, ...parts)}$`);
}

/** From `min` to `max` words, as few as possible, each with the space after it. */
export function someWords(min: number, max: number): string {
  return `(?:[^ ]+ ){${min},${max}}?`;
}

/** The text without what `pattern` matches at its start or end. */
export function past(pattern: RegExp, text: string): string {
  return text.replace(pattern, "").trim();
}

/** The words after a match. */
export function after(match: RegExpExecArray): string {
  return match.input.slice(match.index + match[0].length).trim();
}

export function singleSpaced(text: string): string {
  return text.replace(/\s+/g, " ").trim();
}

export function wordCount(text: string): number {
  return text ? text.split(" ").length : 0;
}

export function wordSet(list: string): ReadonlySet<string> {
  return new Set(list.trim().split(/\s+/));
}

/** "send it|go ahead" */
export function phrases(list: string): ReadonlySet<string> {
  return new Set(list.split("|"));
}
