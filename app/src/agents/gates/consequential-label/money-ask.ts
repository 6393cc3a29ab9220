/**
 * NAME     money-ask: detects a request to pay
 * PURPOSE  "buy it" is left to the user; "buy a lamp" is a search, and "open my order" only views.
 * SCOPE    Exports moneyAsk and buyingAct, for the user's task and the model's notes.
 */
import { toText } from "#main/shared/values.ts";
import { romanWords } from "../open-target/hindi-names.ts";
import { fold } from "../step-effect/fold.ts";
import { NO_MATCH, verdict } from "./verdict.ts";
import type { LabelVerdict } from "./verdict.ts";
import {
  ACT_TAIL_RE,
  ARRANGED_RE,
  BUY_FAMILY,
  CLOSE_LEAD_RE,
  MONEY_ALL_RE,
  NOUN_LEAD_RE,
  PAY_NOUN_TAIL_RE,
  SHOP_ACT_LEAD_RE,
  SHOP_ACT_TAIL_RE,
  SHOP_WORDS,
  SHOP_WORDS_HINDI,
  TILL_TAIL_RE,
} from "./words.ts";

const PAPER =
  "invoices?|receipts?|quotes?|quotations?|estimates?|offers?|proposals?|reports?|statements?|bills?|budgets?|vouchers?|coupons?";
const AMOUNT =
  "(?:\\p{Sc} ?\\p{Nd}[\\p{Nd}.,]{0,15}|\\p{Nd}[\\p{Nd}.,]{0,15} ?(?:\\p{Sc}|(?:dollars?|bucks|euros?|rupees?|rs|inr|usd|eur|gbp|pounds|quid|rupaye|rupay|rupiye)(?!\\p{L})))";
/** Matches "send Ada $20" and "Ravi ko 500 rupaye bhejo", but not a document such as a "$20 invoice". */
const SEND_AMOUNT_RE = new RegExp(
  `(?<!\\p{L})(?:send|transfer|wire|give|pay|venmo|paypal|paytm|gpay|donate|tip|lend)(?: (?!(?:${PAPER}) )[\\p{L}\\p{N}'@.-]{1,30}){0,6} ${AMOUNT}(?!\\p{Nd}|[ -]?(?:${PAPER})(?!\\p{L}))` +
    `|${AMOUNT}(?: [\\p{L}'-]{1,20}){0,4} (?:bhej|de do|dedo|transfer kar|pay kar)` +
    "|(?<!\\p{L})(?:transfer|wire) \\p{Nd}[\\p{Nd}.,]{0,15} (?:from|to|into) (?:my |the |our )?(?:\\p{L}{1,20} )?(?:savings|checking|current|account)",
  "u",
);

/** "remind me to pay the rent" only creates a reminder. */
const REMINDS_RE = /(?<!\p{L})(?:remind (?:me|us)|reminder) to $/u;

export function moneyAsk(text: unknown): LabelVerdict {
  const ask = toText(text);
  const said = fold(ask);
  const roman = fold(romanWords(ask));
  const own = readAsk(said);
  return own.match || roman === said ? own : readAsk(roman);
}

function readAsk(ask: string): LabelVerdict {
  if (SEND_AMOUNT_RE.test(ask)) return verdict("send money");
  for (const { text, index } of MONEY_ALL_RE.all(ask)) {
    const word = text.replace(/ *- */gu, " ");
    const before = ask.slice(Math.max(0, index - NEAR), index);
    if (REMINDS_RE.test(before)) continue;
    if (buyingAct(word, before, ask.slice(index + text.length))) return verdict(word);
  }
  return NO_MATCH;
}

/** Characters read on each side of a word, within its clause. */
const NEAR = 120;
const CLAUSE_END_RE = /[.!?;,](?= |$)|(?<= )(?:and|then|&)(?= )/u;

/** Is one money word, with the text around it, an act of buying? */
export function buyingAct(word: string, before: unknown, after: unknown): boolean {
  const lead = plainWords(toText(before).slice(-NEAR).split(CLAUSE_END_RE).at(-1));
  const tail = plainWords(toText(after).slice(0, NEAR).split(CLAUSE_END_RE)[0]);
  // "check this out" means to look.
  if (/^check .*out$/u.test(word)) return word === "check out" && TILL_TAIL_RE.test(tail);
  if (/^pay(?:ing)?$/u.test(word) && PAY_NOUN_TAIL_RE.test(tail)) return false;
  if (/^re ?order$/u.test(word) && ARRANGED_RE.test(tail)) return false;
  if (!BUY_FAMILY.has(word)) return true;
  if (SHOP_WORDS_HINDI.has(word)) return SHOP_ACT_LEAD_RE.test(lead);
  if (NOUN_LEAD_RE.test(lead)) return ACT_TAIL_RE.test(tail) || CLOSE_LEAD_RE.test(lead);
  if (!SHOP_WORDS.has(word)) return true;
  const bought = tail.replace(/^(?:me|us|him|her) (?=(?:it|them|this|that|now)(?: |$))/u, "");
  // "pizza order karo" is a search, like "order a pizza".
  if (bought.startsWith("kar")) return SHOP_ACT_LEAD_RE.test(lead);
  return SHOP_ACT_TAIL_RE.test(bought);
}

function plainWords(text: string | undefined): string {
  return fold(text)
    .replace(/[^\p{L}\p{M}\p{N}']+/gu, " ")
    .trim();
}
