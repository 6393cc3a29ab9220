/**
 * NAME     html-text: the text of a web page
 * PURPOSE  A question about a page needs its words, not its markup.
 * SCOPE    stripHtml, for folders, dropped files and addresses. Pure.
 * NOTES    Takes linear time, also on a page whose tags are never closed.
 */

const NAMED = new Map([
  ["nbsp", " "],
  ["amp", "&"],
  ["lt", "<"],
  ["gt", ">"],
  ["quot", '"'],
  ["ndash", "–"],
  ["mdash", "—"],
  ["hellip", "…"],
  ["lsquo", "‘"],
  ["rsquo", "’"],
  ["ldquo", "“"],
  ["rdquo", "”"],
  ["bdquo", "„"],
  ["euro", "€"],
]);
/** The names of the characters from U+00C0 on. Their case matters. */
const LATIN = (
  "Agrave Aacute Acirc Atilde Auml Aring AElig Ccedil Egrave Eacute Ecirc Euml Igrave Iacute Icirc Iuml " +
  "ETH Ntilde Ograve Oacute Ocirc Otilde Ouml times Oslash Ugrave Uacute Ucirc Uuml Yacute THORN szlig " +
  "agrave aacute acirc atilde auml aring aelig ccedil egrave eacute ecirc euml igrave iacute icirc iuml " +
  "eth ntilde ograve oacute ocirc otilde ouml divide oslash ugrave uacute ucirc uuml yacute thorn yuml"
).split(" ");
const LETTERS = new Map(LATIN.map((name, at) => [name, String.fromCodePoint(0xc0 + at)]));
const REFERENCE = /&(?:([a-z]{2,6})|#x([0-9a-f]+)|#([0-9]+));/gi;
const END_OF_PLANES = 0x110000;

export function stripHtml(html: string): string {
  let text = replaceSpans(html, /<script(?![\w-])/gi, /<\/script\s*>/gi);
  text = replaceSpans(text, /<style(?![\w-])/gi, /<\/style\s*>/gi);
  text = replaceSpans(text, /<!--/g, /-->/g);
  text = replaceSpans(text, /<(?=[a-z/!?])/gi, />/g);
  return text.replace(REFERENCE, decode).replace(/\s+/g, " ").trim();
}

/** Puts a space in place of each span, from a match of `open` to the next match of `close`. */
function replaceSpans(text: string, open: RegExp, close: RegExp): string {
  let kept = "";
  let at = 0;
  for (;;) {
    open.lastIndex = at;
    const start = open.exec(text);
    close.lastIndex = open.lastIndex;
    // Without an end after this start, there is none after any later start either.
    if (!start || !close.test(text)) return kept + text.slice(at);
    kept += `${text.slice(at, start.index)} `;
    at = close.lastIndex;
  }
}

function decode(reference: string, name?: string, hex?: string, decimal?: string): string {
  if (name) return LETTERS.get(name) ?? NAMED.get(name.toLowerCase()) ?? reference;
  if (hex && reference[2] === "X") return reference;
  const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
  const isCharacter = code < END_OF_PLANES && !(code >= 0xd800 && code <= 0xdfff);
  return isCharacter ? String.fromCodePoint(code) : " ";
}
