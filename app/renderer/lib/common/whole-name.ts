/**
 * NAME     whole-name: builds a pattern that finds a name, but not as part of a longer word
 * PURPOSE  "Speaker 2" must not match in "Speaker 20", yet must match in scripts that are written without spaces.
 * SCOPE    Exports wholeName, for renaming speakers and for suggesting their names.
 */
const UNSPACED = ["Han", "Hiragana", "Katakana", "Thai", "Lao", "Khmer", "Myanmar"];
const WORD_CHAR = `(?![${UNSPACED.map((script) => `\\p{scx=${script}}`).join("")}])[\\p{L}\\p{N}_]`;

export function wholeName(name: string, flags: "g" | "i"): RegExp {
  const literal = name.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");
  return new RegExp(`(?<!${WORD_CHAR})${literal}(?!${WORD_CHAR})`, `${flags}u`);
}
