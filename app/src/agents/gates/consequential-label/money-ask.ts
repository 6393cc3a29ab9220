/**
 * NAME     money-ask: does an ask tell to move money?
 * PURPOSE  "buy it" is the user's own to do; "buy a lamp" is looked for, and "open my order" only looked at
 * SCOPE    moneyAsk, buyingAct, for the user's words and the model's own words about a run
 */
import { textOf } from "#main/shared/text-of.ts";
import { _romanWords } from "../open-target/hindi-names.ts";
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
/** "send Ada $20", "Ravi ko 500 rupaye bhejo"; a "$20 invoice" is a paper. */
const SEND_AMOUNT_RE = new RegExp(
  `(?<!\\p{L})(?:send|transfer|wire|give|pay|venmo|paypal|paytm|gpay|donate|tip|lend)(?: (?!(?:${PAPER}) )[\\p{L}\\p{N}'@.-]{1,30}){0,6} ${AMOUNT}(?!\\p{Nd}|[ -]?(?:${PAPER})(?!\\p{L}))` +
    `|${AMOUNT}(?: [\\p{L}'-]{1,20}){0,4} (?:bhej|de do|dedo|transfer kar|pay kar)` +
    "|(?<!\\p{L})(?:transfer|wire) \\p{Nd}[\\p{Nd}.,]{0,15} (?:from|to|into) (?:my |the |our )?(?:\\p{L}{1,20} )?(?:savings|checking|current|account)",
  "u",
);

/** What is to be bought later, by the user, is only written down. */
const WRITES_DOWN_RE =
  /^(?:please |can you |could you )?(?:remind|note|jot|memo|(?:create|add|make|set|write|put) (?:a |an |me a )?(?:reminders?|notes?|to-?do|task|event|.{1,60} (?:to|on|in) (?:my |the |our )?(?:[\p{L}-]+ )?(?:reminders?|lists?|notes?|calendar|title)))(?!\p{L})/u;
/** A part of an ask that wants to know, or to have something written. */
const ASKS_ABOUT_RE =
  /^(?:and |then |please |can you )*(?:how|why|what|what's|when|where|who|which|should|can i|could i|do i|did i|is it|explain|compare|tell (?:me|\p{L}+ (?:that|i))|say|type|reply|respond|answer|(?:text|message|email) \p{L}+ (?:that|i)|write|draft|summari[sz]e|read|research|teach)(?!\p{L})/u;
/** Parts end at a full stop or a comma, and before "and" or "then": "find the cheapest one and buy it". */
const PART_RE = /[.!?;,](?= |$)|(?<= )(?:and|then|&)(?= )/u;
/** "git checkout" is no till. */
const VERSION_LEAD_RE = /(?:^|\s)(?:git|svn)$/u;

export function moneyAsk(text: unknown): LabelVerdict {
  const ask = textOf(text);
  const said = fold(ask);
  const roman = fold(_romanWords(ask));
  const own = readAsk(said);
  return own.match || roman === said ? own : readAsk(roman);
}

function readAsk(ask: string): LabelVerdict {
  if (ask === "" || WRITES_DOWN_RE.test(ask)) return NO_MATCH;
  const parts = ask.split(PART_RE).map((part) => (part ?? "").trim());
  const told = parts.filter((part) => !ASKS_ABOUT_RE.test(part));
  if (told.some((part) => SEND_AMOUNT_RE.test(part))) return verdict("send money");
  for (const part of told) {
    for (const { text, index } of MONEY_ALL_RE.all(part)) {
      const word = text.replace(/ *- */gu, " ");
      if (buyingAct(word, part.slice(0, index), part.slice(index + text.length)))
        return verdict(word);
    }
  }
  return NO_MATCH;
}

/** How much of the text around a word is read. */
const NEAR = 120;

/** Is one money word, with the text around it, an act of buying? */
export function buyingAct(word: string, before: string, after: string): boolean {
  const lead = plainWords(before.slice(-NEAR));
  const tail = plainWords(after.slice(0, NEAR));
  if (/^check(?: |.+ )?out$/u.test(word)) {
    if (!/^check ?out$/u.test(word) || VERSION_LEAD_RE.test(lead)) return false;
    return TILL_TAIL_RE.test(tail);
  }
  if (/^pay(?:ing)?$/u.test(word) && PAY_NOUN_TAIL_RE.test(tail)) return false;
  if (/^re ?order$/u.test(word) && ARRANGED_RE.test(tail)) return false;
  if (!BUY_FAMILY.has(word)) return true;
  if (SHOP_WORDS_HINDI.has(word)) return SHOP_ACT_LEAD_RE.test(lead);
  if (NOUN_LEAD_RE.test(lead)) return ACT_TAIL_RE.test(tail) || CLOSE_LEAD_RE.test(lead);
  if (!SHOP_WORDS.has(word)) return true;
  const bought = tail.replace(/^(?:me|us|him|her) (?=(?:it|them|this|that|now)(?: |$))/u, "");
  // "pizza order karo" looks for one, as "order a pizza" does
  if (bought.startsWith("kar")) return SHOP_ACT_LEAD_RE.test(lead);
  return SHOP_ACT_TAIL_RE.test(bought);
}

function plainWords(text: string): string {
  return fold(text)
    .replace(/[^\p{L}\p{M}\p{N}']+/gu, " ")
    .trim();
}
