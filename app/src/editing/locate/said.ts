/**
 * NAME     said: one printable line of a name, for a question
 */
const INVISIBLE = /[\u00ad\u200b-\u200f\u202a-\u202e\u2060-\u2069\ufeff]/g;
const SPACES = /[\u0000-\u001f\u007f-\u009f\u2028\u2029\s]+/g; // eslint-disable-line no-control-regex

/** A longer text is cut, and ends in "…". */
export function said(text: unknown, max = Infinity): string {
  if (typeof text !== "string") return "";
  const line = text.replace(INVISIBLE, "").replace(SPACES, " ").trim();
  return line.length > max ? `${line.slice(0, max - 1).trim()}…` : line;
}
