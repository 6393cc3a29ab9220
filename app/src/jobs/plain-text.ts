/**
 * NAME     plain-text: brings a text of the user's into one line
 * PURPOSE  Two texts that look the same compare equal, and have the same length.
 */
export function plainText(text: string): string {
  return text.normalize("NFC").replace(/\s+/gu, " ").trim();
}

/** Counts code points, not UTF-16 units. */
export function characterCount(text: string): number {
  return Array.from(text).length;
}
