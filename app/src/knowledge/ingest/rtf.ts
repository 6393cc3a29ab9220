/**
 * NAME     rtf: the words of a Rich Text Format file
 * PURPOSE  Leaves out fonts, styles, pictures, headers and everything else that is not the document's text.
 * SCOPE    Exports extractRtf and rtfToText, for extract.ts.
 * NOTES    Bytes are read by the code page of their font's script, else by the file's own, else as Windows-1252. Word
 *          writes Russian or Japanese words that way; most other writers give them as "\u" escapes.
 */
import { attempt } from "#main/shared/errors.ts";
import {
  capUtf8,
  type ExtractResult,
  FAILED,
  fromWindows1252,
  MAX_OUTPUT_BYTES,
  tidyLines,
  toResult,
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

/** Maps a font's character set to its code page. */
const PAGES_OF_CHARSETS = new Map([
  [128, 932],
  [129, 949],
  [134, 936],
  [136, 950],
  [161, 1253],
  [162, 1254],
  [163, 1258],
  [177, 1255],
  [178, 1256],
  [186, 1257],
  [204, 1251],
  [222, 874],
  [238, 1250],
]);
/** The names of the code pages that are not called "windows-" and their number. */
const PAGE_NAMES = new Map([
  [932, "shift_jis"],
  [936, "gbk"],
  [950, "big5"],
  [65001, "utf-8"],
]);

/** Takes one character per byte. Returns nothing for the first half of a character of two bytes. */
type Decode = (bytes: string) => string;

/** A brace, an escaped byte, a control word with its parameter, a control symbol, line breaks, or plain text. */
const TOKEN =
  /([{}])|\\'([^]{0,2})|\\([a-zA-Z]{1,32})(-\d{0,11}|\d{1,12})? ?|\\([^])|[\r\n]+|([^\\{}\r\n]{1,4096})/gy;

interface Group {
  isSkipped: boolean;
  /** How many characters after a "\u" escape repeat it for older readers. */
  fallback: number;
  /** Nothing has come since its opening brace. */
  isFresh: boolean;
  font: number;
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
  const decoders = new Map<number, Decode>();
  const pagesOfFonts = new Map<number, number>();
  let ownPage = 1252;
  let firstFont = 0;
  const out: string[] = [];
  const outer: Group[] = [];
  let group: Group = { isSkipped: false, fallback: 1, isFresh: false, font: 0 };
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
      group = outer.pop() ?? { isSkipped: false, fallback: 1, isFresh: false, font: firstFont };
      pending = 0;
    } else if (word)
      onWord(word, parameter && /\d/.test(parameter) ? Number(parameter) : undefined);
    else if (hex !== undefined) {
      const digits = /^[\da-f]{1,2}/i.exec(hex)?.[0];
      if (digits) giveText(String.fromCharCode(Number.parseInt(digits, 16)), decode);
    } else if (symbol) onSymbol(symbol);
    else if (plain) giveText(plain, decode);
    else continue; // line breaks of the file
    group.isFresh = false;
  }
  return tidyLines(out.join("").replace(/[\u2028\u2029]/g, "\n"));

  function decode(bytes: string): string {
    const page = pagesOfFonts.get(group.font) ?? ownPage;
    const decoder = decoders.get(page) ?? decoderOf(page);
    decoders.set(page, decoder);
    return decoder(bytes);
  }

  function give(words: string): void {
    if (group.isSkipped) return;
    out.push(words);
    length += words.length;
  }

  function giveText(words: string, read: Decode = (text) => text): void {
    if (group.isSkipped) return;
    const repeated = Math.min(pending, words.length);
    pending -= repeated;
    if (repeated < words.length) give(read(words.slice(repeated)));
  }

  function onSymbol(symbol: string): void {
    if (symbol === "*" && group.isFresh) group.isSkipped = true;
    else if (symbol === "\r" || symbol === "\n") give("\n");
    else giveText(SYMBOLS.get(symbol) ?? "");
  }

  function onWord(word: string, parameter: number | undefined): void {
    if (group.isFresh && SKIP.has(word)) group.isSkipped = true;
    if (word === "ansicpg") ownPage = parameter ?? ownPage;
    if (word === "deff") group.font = firstFont = parameter ?? 0;
    if (word === "plain") group.font = firstFont;
    if (word === "f") group.font = parameter ?? 0;
    if (word === "fcharset") {
      const page = PAGES_OF_CHARSETS.get(parameter ?? 0);
      if (page) pagesOfFonts.set(group.font, page);
      // In a Japanese file, "é" would begin a character of two bytes.
      else if (parameter === 0 && PAGE_NAMES.has(ownPage)) pagesOfFonts.set(group.font, 1252);
    }
    if (word === "bin") token.lastIndex += Math.max(0, parameter ?? 0);
    else if (word === "uc") group.fallback = Math.max(0, parameter ?? group.fallback);
    else if (word === "u" && parameter !== undefined) {
      give(String.fromCharCode(parameter));
      pending = group.fallback;
    } else give(CHARS.get(word) ?? "");
  }
}

function decoderOf(page: number): Decode {
  const name = PAGE_NAMES.get(page) ?? `windows-${page}`;
  const decoder = page === 1252 ? undefined : attempt(() => new TextDecoder(name));
  return (bytes) => {
    const written = Buffer.from(bytes, "latin1");
    return decoder ? decoder.decode(written, { stream: true }) : fromWindows1252(written);
  };
}
