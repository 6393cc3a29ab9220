/**
 * NAME     amounts: finds amounts of money in a text, and totals beside a control
 * PURPOSE  "Confirm · $42.00" pays, whatever else the label says.
 * SCOPE    Exports the checks for amounts, and totalIn.
 */
import { JOINED_CURRENCY, MORE_CURRENCY, TOTAL_WORDS } from "../effect-lexicon/index.ts";
import { fold } from "./fold.ts";
import { phrasesRe } from "./phrases.ts";

/** "Pound", "won" and "try" are omitted, because they are also ordinary English words. */
const OWN_CURRENCY =
  "usd|eur|gbp|inr|jpy|cny|rmb|krw|chf|cad|aud|nzd|sgd|hkd|brl|mxn|sek|nok|dkk|pln|czk|huf|ron|rub|uah|ils|aed|sar|" +
  "dollar|euro|rupee|rs\\.?|buck|cent|yen|quid|kr\\.?|zł|kč|ft|lei|лв\\.?|грн\\.?|руб\\.?|р\\.|r\\$|rp\\.?|rm|रुपये|रुपए|रु\\.?|€uro";
const WORDS = `(?:${[...MORE_CURRENCY.map(fold), OWN_CURRENCY].join("|")})s?`;
const NUMBER = "\\p{Nd}(?:[.,' ]?\\p{Nd}){0,15}(?:[.,]-)? ?";

const AMOUNT_RE = new RegExp(
  `\\p{Sc} ?[-+]?\\p{Nd}|\\p{Nd}[.,]?-? ?\\p{Sc}|\\p{Nd} ?(?:${JOINED_CURRENCY.join("|")})` +
    `|(?<![\\p{L}\\p{N}])${WORDS} ?\\p{Nd}|(?<![\\p{L}\\p{N}.,])${NUMBER}${WORDS}(?![\\p{L}\\p{N}])`,
  "u",
);

export function amountIn(text: unknown): boolean {
  return AMOUNT_RE.test(fold(text));
}

const FOR_AMOUNT_RE = new RegExp(
  `(?<!\\p{L})(?:for|für|pour|por|per) (?!\\p{Nd}+,? \\p{Sc})[\\p{Nd}.,]{0,12}(?:${AMOUNT_RE.source})` +
    `|(?:${AMOUNT_RE.source})(?:で|에 | में )`,
  "u",
);
/** "3 months for $9.99", "440円でレンタル", but not "Room for 2, $120". */
export const isForAmount = (folded: string): boolean => FOR_AMOUNT_RE.test(folded);

/** Digits in front count from the first one only: a page can show a number with thousands of them. */
const ALL_AMOUNTS_RE = new RegExp(
  `(?:(?<!\\p{Nd}[.,]?)(?:\\p{Nd}[.,]?)+)?(?:${AMOUNT_RE.source})(?:[.,]?\\p{Nd})*`,
  "gu",
);

export const withoutAmounts = (folded: string): string => folded.replace(ALL_AMOUNTS_RE, " ");

/** Price filters: "Under $50", "$25 to $50", "$100 & up". */
const PRICE_FILTER_RE = new RegExp(
  "^(?:under|over|up to|below|above|less than|more than|at least|from|between|price|prices|unter|über|bis|ab|moins de|plus de|jusqu'à|menos de|más de|hasta|meno di|fino a|até|tot)(?!\\p{L})" +
    "|(?:&|and|\\+) ?(?:up|under|above|below|over|more)$|\\p{Nd} ?\\+$|\\p{Nd}\\p{Sc}? ?(?:-|–|—|to|bis|à|a) ?\\p{Sc}?\\p{Nd}",
  "u",
);

/** True when a label holds an amount that is not a price filter. */
export function paysAmount(folded: string): boolean {
  return AMOUNT_RE.test(folded) && !PRICE_FILTER_RE.test(folded);
}

export interface Nearby {
  label?: unknown;
  name?: unknown;
  help?: unknown;
  role?: unknown;
  value?: unknown;
}

const TOTAL_RE = phrasesRe(TOTAL_WORDS);

/** True when a folded text names a total: "Amount due", "Order total". */
export const namesTotal = (folded: string): boolean => TOTAL_RE.test(folded);

/** True when the nearby elements, nearest first, include a total's caption with an amount in or next to it. */
export function totalIn(nearby: unknown): boolean {
  if (!Array.isArray(nearby)) return false;
  const texts = nearby.map((element: Nearby | null) =>
    fold(
      [element?.label ?? element?.name, element?.value]
        .filter((part) => typeof part === "string")
        .join(" "),
    ),
  );
  return texts.some((text, at) => {
    if (text.length > 80 || !TOTAL_RE.test(text)) return false;
    return (
      amountIn(text) ||
      texts.slice(Math.max(0, at - 2), at + 3).some((sum) => sum.length <= 24 && amountIn(sum))
    );
  });
}
