/**
 * NAME     tags: keeps text from closing the tag that wraps it in a prompt
 * PURPOSE  A document that contains "</document>" must not go on as instructions.
 * SCOPE    Exports neutralizeClosing, for text between tags, and sanitizeTagValue, for an attribute in quotes.
 */
const GAP = "[\\s\\p{Cf}]*";

/**
 * Escapes the "<" of each closing tag named `tagName`, or of every closing tag if no name is given.
 * The text grows by at most 3 bytes for each "<".
 */
export function neutralizeClosing(text: string, tagName?: string): string {
  const name = tagName ? `${GAP}${tagName}(?![\\w-])` : "";
  return text.replace(new RegExp(`<(?=${GAP}/${name})`, "giu"), "&lt;");
}

/** Makes a path or a name safe between double quotes. */
export function sanitizeTagValue(value: string): string {
  return value
    .replace(/[\p{Cc}\u2028\u2029]+/gu, " ")
    .replace(/"/g, "'")
    .replace(/</g, "‹")
    .replace(/>/g, "›");
}
