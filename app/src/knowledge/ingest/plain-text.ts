/**
 * NAME     plain-text: the result of reading a document, and the clean-up that all readers share
 * PURPOSE  A caller can tell a file without words from a broken one.
 * SCOPE    Exports ExtractResult, toResult, capUtf8, tidyLines and fromWindows1252, for the document readers and their
 *          callers.
 */

/**
 * - no-tool: nothing here can read this kind of file
 * - failed: unreadable, malformed or over a limit
 * - empty: read, but without words
 * - locked: protected by a password
 */
export type ExtractFailure = "no-tool" | "failed" | "empty" | "locked";

export type ExtractResult =
  | { readonly text: string; readonly cached?: true }
  | { readonly text: null; readonly reason: ExtractFailure };

export const FAILED: ExtractResult = { text: null, reason: "failed" };

/** As much as a plain text file may contribute, so that one document cannot crowd out a folder. */
export const MAX_OUTPUT_BYTES = 4 * 1024 * 1024;

export function toResult(text: string): ExtractResult {
  return /\S/.test(text) ? { text } : { text: null, reason: "empty" };
}

/** Cuts the text to `max` bytes of UTF-8, never inside a character. */
export function capUtf8(text: string, max: number): string {
  if (text.length * 3 <= max) return text;
  const bytes = Buffer.from(text);
  if (bytes.length <= max) return text;
  let end = max;
  while (end > 0 && ((bytes[end] ?? 0) & 0xc0) === 0x80) end -= 1;
  return bytes.toString("utf8", 0, end);
}

/** Removes spaces at line ends, blank lines beyond one, and white space around the text. */
export function tidyLines(text: string): string {
  return text
    .replace(/(?<![ \t])[ \t]+\n/g, "\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim();
}

/** The characters of bytes 0x80 to 0x9F. */
const WINDOWS_1252 = "€\ufffd‚ƒ„…†‡ˆ‰Š‹Œ\ufffdŽ\ufffd\ufffd‘’“”•–—˜™š›œ\ufffdžŸ";

/** Node's own decoder takes these bytes for control characters. */
export function fromWindows1252(bytes: Buffer): string {
  return bytes
    .toString("latin1")
    .replace(/[\x80-\x9f]/g, (byte) => WINDOWS_1252.charAt(byte.charCodeAt(0) - 0x80));
}
