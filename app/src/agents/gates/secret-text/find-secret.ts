/**
 * NAME     find-secret: finds card numbers, vendor keys and generated tokens in a text
 * PURPOSE  These are recognised by their shape, whatever the surrounding words.
 * SCOPE    Exports secretText, and the replacers that apply the same rules for redaction.
 */
import { toText } from "#main/shared/values.ts";
import { setAside } from "./prose.ts";

export type SecretKind = "card-number" | "key-prefix" | "high-entropy-token";

export type SecretVerdict = { secret: true; why: SecretKind } | { secret: false; why: null };

/**
 * Digits in one run or in groups, with any kind of space or dash between them. A dot joins only groups of a card's
 * sizes, so that decimals stay apart.
 */
const DIGIT_RUN_RE =
  /\d(?:[\p{Zs}\p{Pd}\u2212]{0,3}\d|(?<=(?<!\d)(?:\d{4}|\d{6}))\.(?=\d{4,6}(?!\d))\d)*/gu;
const ZERO = "0".charCodeAt(0);
const CARD_DIGITS = { min: 14, max: 19 };
/** With three separators between all digits. */
const CARD_LENGTH_MAX = CARD_DIGITS.max * 4;

/**
 * The first digits and lengths that card issuers use. Other numbers have a card's checksum too, among them one in ten
 * phone numbers, books' numbers and times in milliseconds.
 */
const ISSUED_RE =
  /^(?:3(?:0[0-59]|[689]\d)\d{11}|3[47]\d{13}|4\d{15}(?:\d{3})?|62\d{14,17}|(?:2[2-7]|35|5\d|6\d|8[12])\d{14})$/u;

const KEY_PREFIX_RES: readonly RegExp[] = [
  /-----BEGIN [A-Z ]{0,24}PRIVATE KEY-----[\w+/=\s]*(?:-----END [A-Z ]{0,24}PRIVATE KEY-----)?/gu,
  /(?<![\w-])(?:sk|rk|pk)[-_](?:live|test|proj|ant|or|svcacct|admin)[-_][\w-]{12,}/gu,
  /(?<![\w-])sk-\w{20,}/gu,
  /(?<![\w-])whsec_[\w+/=]{16,}/gu,
  /(?<![\w-])(?:gh[opusr]_|github_pat_)\w{20,}/gu,
  /(?<![\w-])(?:glpat|gldt|glrt)-[\w-]{16,}/gu,
  /(?<![\w-])(?:xox[abeoprs]|xapp|xwfp)-[\w-]{10,}/gu,
  /(?<![\w-])(?:AKIA|ASIA|ABIA|ACCA)[A-Z0-9]{16}(?![A-Za-z0-9])/gu,
  /(?<![\w-])AIza[\w-]{30,}/gu,
  /(?<![\w-])ya29\.[\w-]{20,}/gu,
  /(?<![\w-])GOCSPX-[\w-]{20,}/gu,
  /(?<![\w-])SG\.[\w-]{16,}\.[\w-]{16,}/gu,
  /(?<![\w-])(?:shpat|shpss|shpca|shppa|npm|hf|dop_v1|doo_v1|lin_api|secret|ntn|figd|sbp|r8|gsk|pat|vercel|dapi)_[A-Za-z0-9]{24,}/gu,
  /(?<![\w-])pypi-[\w-]{24,}/gu,
];
/** A signed token. Links carry them, and examples of code. */
const SIGNED_TOKEN_RE = /(?<![\w-])eyJ[\w-]{10,}\.[\w-]{10,}(?:\.[\w-]*)?/gu;

const TOKEN_RE = /[A-Za-z0-9_-]{20,}/gu;
/** Standard base64. A run that continues a host name or a path is part of an address. */
const BASE64_RE = /(?<![\w+/.-])[A-Za-z0-9+/]{22,}={0,2}/gu;
/** Paths and sums of names are mostly words and numbers; random base64 is about a tenth. */
const BASE64_MAX_WORD_SHARE = 0.45;
const HEX_RE = /^[0-9a-f]+$/iu;
const TOKEN_MIN_ENTROPY = 45;

/** A system-suggested password: three pronounceable groups of six, with one capital and one digit. */
const SUGGESTED_PASSWORD_RE = /^[A-Za-z0-9]{6}-[A-Za-z0-9]{6}-[A-Za-z0-9]{6}$/u;

/** Words, numbers and dates inside identifiers, which add no entropy. */
const PLAIN_PIECE_RE = /[A-Z]?[a-z]{3,}|[A-Z]{4,}|(?<![A-Za-z0-9])\d+(?![A-Za-z0-9])/gu;

export const luhnValid = (digits: string): boolean =>
  /^[0-9]+$/u.test(digits) && readNumber(digits, 0, digits.length).isValid;

/** Reads the digits of a range, in any grouping. `isValid`: their checksum is right. */
function readNumber(text: string, start: number, end: number): { count: number; isValid: boolean } {
  let count = 0;
  let sum = 0;
  for (let at = end - 1; at >= start; at -= 1) {
    if (!isDigitAt(text, at)) continue;
    const digit = text.charCodeAt(at) - ZERO;
    const counted = count % 2 === 1 ? digit * 2 : digit;
    sum += counted > 9 ? counted - 9 : counted;
    count += 1;
  }
  return { count, isValid: sum % 10 === 0 };
}

function isDigitAt(text: string, at: number): boolean {
  const code = text.charCodeAt(at);
  return code >= ZERO && code <= ZERO + 9;
}

export function secretText(text: unknown): SecretVerdict {
  const read = toText(text).normalize("NFKC");
  const { words } = setAside(read);
  if (words.match(DIGIT_RUN_RE)?.some((run) => cardsIn(run).length > 0))
    return { secret: true, why: "card-number" };
  // Most labels end here: no key or token has a shorter run of characters.
  if (!/\S{10}/u.test(read)) return { secret: false, why: null };
  if (KEY_PREFIX_RES.some((re) => read.search(re) !== -1) || words.search(SIGNED_TOKEN_RE) !== -1)
    return { secret: true, why: "key-prefix" };
  for (const [run] of words.matchAll(TOKEN_RE)) {
    if (isGeneratedToken(run)) return { secret: true, why: "high-entropy-token" };
  }
  if (words.match(BASE64_RE)?.some(isBase64Key)) return { secret: true, why: "high-entropy-token" };
  return { secret: false, why: null };
}

export function replaceCards(text: string, mask: (before: string, card: string) => string): string {
  return text.replace(DIGIT_RUN_RE, (run: string, at: number) => {
    let masked = "";
    let from = 0;
    for (const { start, end } of cardsIn(run)) {
      const before = text.slice(Math.max(0, at + start - 40), at + start);
      masked += run.slice(from, start) + mask(before, run.slice(start, end));
      from = end;
    }
    return masked + run.slice(from);
  });
}

type Mask = (key: string) => string;

/** Keys that their vendor's prefix identifies, wherever they stand. */
export const replaceVendorKeys = (text: string, mask: Mask): string =>
  KEY_PREFIX_RES.reduce((rest, re) => rest.replace(re, (key) => mask(key)), text);

export function replaceKeys(text: string, mask: Mask): string {
  return replaceVendorKeys(text, mask)
    .replace(SIGNED_TOKEN_RE, (key) => mask(key))
    .replace(BASE64_RE, (run) => (isBase64Key(run) ? mask(run) : run))
    .replace(TOKEN_RE, (run) => (isGeneratedToken(run) ? mask(run) : run));
}

/** Returns the card numbers in a digit run: the whole run, or consecutive groups in a card's grouping. */
function cardsIn(run: string): { start: number; end: number }[] {
  if (run.length < CARD_DIGITS.min) return [];
  // People say and type digits in any groups, but join only a card's own groups with dashes.
  if (!/[\p{Pd}\u2212]/u.test(run) && isCard(run, 0, run.length))
    return [{ start: 0, end: run.length }];
  const cards = [];
  // A run can hold a whole table of numbers, so nothing is allocated for a group that starts no card.
  for (let start = 0; start < run.length;) {
    let end = cardEnd(run, start);
    if (end !== null) {
      end = endOfGroup(run, end, 3) ?? end; // a security code that directly follows
      cards.push({ start, end });
    }
    start = nextGroup(run, end ?? groupEnd(run, start));
  }
  return cards;
}

/**
 * Returns the end of the card number that starts here. Cards are printed in one group, or as 4-4-4-4(-3), 4-6-5 or
 * 4-6-4. A date or a security code may follow in the same run.
 */
function cardEnd(run: string, start: number): number | null {
  const first = groupEnd(run, start);
  if (first - start !== 4) return isCard(run, start, first) ? first : null;
  const second = endOfGroup(run, first, 4);
  if (second !== null) {
    const fourth = endOfGroup(run, endOfGroup(run, second, 4), 4);
    const fifth = endOfGroup(run, fourth, 3);
    if (fifth !== null && isCard(run, start, fifth)) return fifth;
    return fourth !== null && isCard(run, start, fourth) ? fourth : null;
  }
  const middle = endOfGroup(run, first, 6);
  const last = endOfGroup(run, middle, 5) ?? endOfGroup(run, middle, 4);
  return last !== null && isCard(run, start, last) ? last : null;
}

/** Returns where the next group ends, or null if it has another size. */
function endOfGroup(run: string, from: number | null, size: number): number | null {
  if (from === null) return null;
  const start = nextGroup(run, from);
  return groupEnd(run, start) - start === size ? start + size : null;
}

function groupEnd(run: string, start: number): number {
  let end = start;
  while (isDigitAt(run, end)) end += 1;
  return end;
}

function nextGroup(run: string, from: number): number {
  let start = from;
  while (start < run.length && !isDigitAt(run, start)) start += 1;
  return start;
}

function isCard(text: string, start: number, end: number): boolean {
  if (end - start < CARD_DIGITS.min || end - start > CARD_LENGTH_MAX) return false;
  const { count, isValid } = readNumber(text, start, end);
  if (!isValid || count < CARD_DIGITS.min || count > CARD_DIGITS.max) return false;
  return ISSUED_RE.test(text.slice(start, end).replace(/[^0-9]/gu, ""));
}

function isBase64Key(run: string): boolean {
  if (!/[+/]/u.test(run) || !/[A-Z]/u.test(run) || !/[a-z]/u.test(run)) return false;
  if (run.endsWith("=") && run.length % 4 === 0) return entropyBits(run) >= TOKEN_MIN_ENTROPY / 2;
  const wordLength = (run.match(/[A-Z]?[a-z]{4,}|\d{4,}/gu) ?? []).join("").length;
  // Lists such as "IPv4/IPv6/TCP/UDP/DNS" have a separator every few characters.
  const isList = run.split(/[+/]/u).length > run.length / 6;
  return (
    /\d/u.test(run) &&
    !isList &&
    wordLength <= run.length * BASE64_MAX_WORD_SHARE &&
    entropyBits(run) >= TOKEN_MIN_ENTROPY
  );
}

function isGeneratedToken(run: string): boolean {
  const mixed = /[A-Z]/u.test(run) && /[a-z]/u.test(run) && /\d/u.test(run);
  if (mixed && SUGGESTED_PASSWORD_RE.test(run)) return true;
  const hex = HEX_RE.test(run) && /\d/u.test(run) && /[a-f]/iu.test(run);
  return (mixed || hex) && entropyBits(run) >= TOKEN_MIN_ENTROPY;
}

/** Estimates a run's entropy from its character frequencies, after removing plain words and numbers. */
function entropyBits(run: string): number {
  const rest = run.replace(PLAIN_PIECE_RE, "");
  const counts = new Map<string, number>();
  for (const char of rest) counts.set(char, (counts.get(char) ?? 0) + 1);
  let bits = 0;
  for (const count of counts.values()) bits -= count * Math.log2(count / rest.length);
  return bits;
}
