/**
 * NAME     rtf: the words of a Rich Text Format file
 * PURPOSE  Leaves out fonts, styles, pictures, headers and everything else that is not the document's text.
 * SCOPE    Exports extractRtf and rtfToText, for extract.ts.
 * NOTES    Bytes above 127 are read by the code page that the file names, else as Windows-1252. Most writers give other
 *          scripts as "\u" escapes.
 */
import { attempt } from "#main/shared/errors.ts";
import {
  capUtf8,
  type ExtractResult,
  FAILED,
  MAX_OUTPUT_BYTES,
  tidyLines,
  toResult,
  WINDOWS_1252,
} from "./plain-text.ts";

/** Groups that never hold the document's words. */
const SKIP = new Set(
  (
    "fonttbl colortbl stylesheet info pict object objdata header headerl headerr headerf footer footerl footerr " +
    "footerf listtable listoverridetable revtbl rsidtbl generator xmlnstbl themedata colorschememapping datastore " +
    "latentstyles filetbl fldinst bkmkstart bkmkend shpinst nonshppict pgdsctbl listtext expandedcolortbl"
  ).split(" "),
);

/** Control words that stand for characters. */
const CHARS = new Map([
  ["par", "\n"],
  ["line", "\n"],
  ["row", "\n"],
  ["sect", "\n\n"],
  ["page", "\n\n"],
  ["tab", "\t"],
  ["cell", "\t"],
  ["nestcell", "\t"],
  ["lquote", "‘"],
  ["rquote", "’"],
  ["ldblquote", "“"],
  ["rdblquote", "”"],
  ["bullet", "•"],
  ["emdash", "—"],
  ["endash", "–"],
  ["emspace", " "],
  ["enspace", " "],
  ["qmspace", " "],
]);

const SYMBOLS = new Map([
  ["\\", "\\"],
  ["{", "{"],
  ["}", "}"],
  ["~", "\u00a0"],
  ["_", "\u2011"],
]);

/** A brace, an escaped byte, a control word with its parameter, a control symbol, line breaks, or plain text. */
const TOKEN =
  /([{}])|\\'([^]{0,2})|\\([a-zA-Z]{1,32})(-\d{0,11}|\d{1,12})? ?|\\([^])|[\r\n]+|([^\\{}\r\n]{1,4096})/gy;

interface Group {
  isSkipped: boolean;
  /** How many characters after a "\u" escape repeat it for older readers. */
  fallback: number;
  /** Nothing has come since its opening brace. */
  isFresh: boolean;
}

export function extractRtf(bytes: Buffer): ExtractResult {
  const text = bytes.toString("latin1");
  if (!/^\s*\{\\rtf/.test(text.slice(0, 64))) return FAILED;
  // Encoding replaces half a surrogate pair, which a "\u" escape can give.
  const words = Buffer.from(rtfToText(text)).toString();
  return toResult(capUtf8(words, MAX_OUTPUT_BYTES));
}

/** `bytes` has one character per byte. */
export function rtfToText(bytes: string, maxChars = MAX_OUTPUT_BYTES): string {
  // LibreOffice marks its footnotes as something to ignore.
  const text = bytes.replace(/\\\*\\footnote(?![a-z])/g, "\\footnote");
  let codePage = WINDOWS_1252;
  const out: string[] = [];
  const outer: Group[] = [];
  let group: Group = { isSkipped: false, fallback: 1, isFresh: false };
  let pending = 0;
  let length = 0;

  const token = new RegExp(TOKEN);
  while (length < maxChars) {
    const found = token.exec(text);
    if (!found) break;
    const [, brace, hex, word, parameter, symbol, plain] = found;
    if (brace === "{") {
      outer.push(group);
      group = { ...group, isFresh: true };
      pending = 0;
      continue;
    }
    if (brace) {
      group = outer.pop() ?? { isSkipped: false, fallback: 1, isFresh: false };
      pending = 0;
    } else if (word)
      onWord(word, parameter && /\d/.test(parameter) ? Number(parameter) : undefined);
    else if (hex !== undefined) {
      const digits = /^[\da-f]{1,2}/i.exec(hex)?.[0];
      if (digits) giveText(fromByte(Number.parseInt(digits, 16)));
    } else if (symbol) onSymbol(symbol);
    else if (plain) giveText(plain.replace(/[\x80-\xff]/g, (byte) => fromByte(byte.charCodeAt(0))));
    else continue; // line breaks of the file
    group.isFresh = false;
  }
  return tidyLines(out.join("").replace(/[\u2028\u2029]/g, "\n"));

  function fromByte(byte: number): string {
    return codePage[byte - 0x80] ?? String.fromCharCode(byte);
  }

  function give(words: string): void {
    if (group.isSkipped) return;
    out.push(words);
    length += words.length;
  }

  function giveText(words: string): void {
    if (group.isSkipped) return;
    const repeated = Math.min(pending, words.length);
    pending -= repeated;
    if (repeated < words.length) give(words.slice(repeated));
  }

  function onSymbol(symbol: string): void {
    if (symbol === "*" && group.isFresh) group.isSkipped = true;
    else if (symbol === "\r" || symbol === "\n") give("\n");
    else giveText(SYMBOLS.get(symbol) ?? "");
  }

  function onWord(word: string, parameter: number | undefined): void {
    if (group.isFresh && SKIP.has(word)) group.isSkipped = true;
    if (word === "ansicpg") codePage = codePageOf(parameter);
    if (word === "bin") token.lastIndex += Math.max(0, parameter ?? 0);
    else if (word === "uc") group.fallback = Math.max(0, parameter ?? group.fallback);
    else if (word === "u" && parameter !== undefined) {
      give(String.fromCharCode(parameter));
      pending = group.fallback;
    } else give(CHARS.get(word) ?? "");
  }
}

/** Returns the characters of bytes from 0x80. */
function codePageOf(number: number | undefined): string {
  if (number === undefined || number === 1252) return WINDOWS_1252;
  const bytes = Uint8Array.from({ length: 0x80 }, (_, i) => 0x80 + i);
  const characters = attempt(() => new TextDecoder(`windows-${number}`).decode(bytes));
  return characters?.length === bytes.length ? characters : WINDOWS_1252;
}
