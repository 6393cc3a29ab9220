/**
 * NAME     fold: normalises labels, page text and word lists for comparison
 * PURPOSE  Letter case, typographic quotes, vowel marks and full-width letters must not hide a word.
 * SCOPE    Exports fold, withoutNames, and unescaped and foldAddress for URLs.
 */
import { toText } from "#main/shared/values.ts";

export function fold(text: unknown): string {
  const given = toText(text);
  // Most labels are plain English, and a page has thousands.
  if (!NEEDS_FOLDING_RE.test(given)) return given.toLowerCase().trim();
  return given
    .normalize("NFKC")
    .replace(/[‘’]/gu, "'")
    .toLowerCase()
    .replace(/\u0307/gu, "") // "İ" lowers to "i" and this dot
    .replace(/[\u064b-\u065f\u0670\u05b0-\u05bd\u05c1\u05c2]|\u0640/gu, "") // optional Arabic and Hebrew vowel marks, and the tatweel
    .replace(/[\u00ad\u061c\u200b-\u200f\u202a-\u202e\u2060-\u2069\ufeff]/gu, "") // invisible characters that could split "Delete"
    .replace(/\s+/gu, " ")
    .trim()
    .replace(FOREIGN_WORD_RE, readForeign);
}

/** Anything but printable ASCII, or two blanks in a row. Other text differs in its case at most. */
const NEEDS_FOLDING_RE = /[^ -~]| {2}/u;

/** Letters of other alphabets that pass for Latin ones: a page can write "Dеlete" with a Cyrillic "е". */
const LOOKALIKES: ReadonlyMap<string, string> = new Map(
  "аa еe оo рp сc уy хx іi ѕs јj ԁd һh ԛq ԝw нh кk мm тt вb αa οo νv ρp ιi κk τt υu εe"
    .split(" ")
    .map((pair) => [pair.slice(0, 1), pair.slice(1)]),
);
const FOREIGN_WORD_RE = /(?<!\p{L})(?=\p{L}*?[\p{sc=Cyrillic}\p{sc=Greek}])\p{L}+/gu;

/** Replaces lookalike letters, but only in a word that mixes alphabets. */
function readForeign(word: string): string {
  if (!/[a-z]/u.test(word)) return word;
  return word.replace(/./gu, (letter) => LOOKALIKES.get(letter) ?? letter);
}

const SITE_NAME_RE =
  /(?<![\p{L}\p{N}@._-])(?:[a-z0-9-]+\.)+(?:com|org|net|gov|edu|io|co\.uk)(?![\p{L}\p{N}_-])/gu;

const GIT_CHECKOUT_RE =
  /(?<!\p{L})check ?out(?= (?:(?:new|remote|default|another) )?(?:branch|tag|commit|revision|pull request)(?!\p{L})| to ?(?:\(|…|\.\.\.|$))/gu;

/** French "commande" is an order and a command; Portuguese "assinatura" is a subscription and a signature. */
const COMPUTER_COMMAND_RE =
  /(?<!\p{L})(?:(?:palette|ligne|invite|barre|interpréteur) de commandes?|touche commande|commandes? vocales?)(?!\p{L})/gu;
const SIGNATURE_RE =
  /(?<!\p{L})inserir assinatura(?!\p{L})|^assinatura (?:digital|eletr[ôó]nica|d[eo] e-?mail)(?=[\s.…]*$)/gu;

/** A stay ends with a check-out: "Check in / Check out Mar 12 – 14", "Check-out 14/03". */
const DATE = String.raw`(?:add )?dates?(?!\p{L})|\p{Nd}+(?:[./-]|\. )[\p{L}\p{Nd}]|(?:\p{Nd}{1,2} )?(?:mon|tue|wed|thu|fri|sat|sun|jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)\p{L}*[ ,]`;
const STAY_RE = new RegExp(
  String.raw`check[- ]?out(?!\p{L})(?:(?<=check[- ]?in(?!\p{L}).{0,80})|(?=.{0,80}check[- ]?in(?!\p{L})|[ :,–-]+(?:${DATE})))`,
  "gu",
);

/** The way to a menu: "Order online". */
const ORDER_ONLINE_RE =
  /^(?:order online|online bestellen|commander en ligne|pedir online|ordina online)$/gu;
/** "Add 1 to order" fills a basket. */
const ADD_TO_ORDER_RE =
  /(?:order|commande|pedido|ordine)(?!\p{L})(?<=^(?:add|ajouter|añadir|agregar|aggiungi|adicionar) (?:.{0,80} )?(?:to|à|al?|ao|all')(?: (?:my|your|la|ma|votre|mi|tu))? ?\p{L}+)|bestellung(?= hinzufügen)/gu;

/** Replaces names that hold a money word but pay nothing: "Booking.com", "Checkout branch". */
export const withoutNames = (folded: string): string =>
  folded
    .replace(SITE_NAME_RE, "site")
    .replace(GIT_CHECKOUT_RE, "switch")
    .replace(STAY_RE, "leave")
    .replace(ADD_TO_ORDER_RE, "list")
    .replace(ORDER_ONLINE_RE, "menu")
    .replace(COMPUTER_COMMAND_RE, "menu")
    .replace(SIGNATURE_RE, "menu");

export const foldAddress = (url: unknown): string => fold(unescaped(toText(url)));

/** Decodes percent escapes, so that "%63heckout" reads "checkout". An invalid escape is kept and the rest still decodes. */
export function unescaped(url: string): string {
  let address = url;
  // Redirect parameters are escaped more than once.
  for (let round = 0; round < 3 && address.includes("%"); round += 1) {
    address = address.replace(/(?:%[0-9a-f]{2})+/giu, readEscapes);
  }
  return address;
}

function readEscapes(escapes: string): string {
  return new TextDecoder().decode(Buffer.from(escapes.replaceAll("%", ""), "hex"));
}
