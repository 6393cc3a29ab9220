/**
 * NAME     money-ask: detects a request to pay
 * PURPOSE  "buy it" is left to the user; "buy a lamp" is a search, and "open my order" only views.
 * SCOPE    Exports moneyAsk and buyingAct, for the user's task and the model's notes.
 */
import { withoutMessage } from "#main/shared/message-content.ts";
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
const CURRENCY =
  "(?:dollars?|bucks|euros?|rupees?|rs|inr|usd|eur|gbp|pounds|quid|rupaye|rupay|rupiye)(?!\\p{L})";
/** The last word of a number: "five hundred dollars", "paanch sau rupaye". */
const NUMBER_WORD =
  "(?:one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|fifteen|twenty|thirty|forty|fifty|sixty|seventy|eighty|ninety|hundred|thousand|" +
  "million|ek|do|teen|tin|char|chaar|panch|paanch|chhe|saat|sat|aath|ath|nau|das|dus|bees|bis|pachas|pachaas|sau|hazaar|hazar|hajar|lakh)";
const AMOUNT = `(?:\\p{Sc} ?\\p{Nd}[\\p{Nd}.,]{0,15}|\\p{Nd}[\\p{Nd}.,]{0,15} ?(?:\\p{Sc}|${CURRENCY})|(?<!\\p{L})${NUMBER_WORD} ${CURRENCY}(?! of(?!\\p{L})))`;
/** "send me shoes under $50", "send Ada a message about the $50" */
const ONLY_TOLD =
  "(?:under|below|owes?|costs?|(?:messages?|e-?mails?|texts?|notes?) (?:about|that|saying))";
/** Matches "send Ada $20" and "Ravi ko 500 rupaye bhejo", but not a document such as a "$20 invoice". */
const SEND_AMOUNT_RE = new RegExp(
  `(?<!\\p{L})(?:send|transfer|wire|give|pay|venmo|paypal|paytm|gpay|donate|tip|lend)(?: (?!(?:${PAPER}|${ONLY_TOLD}) )[\\p{L}\\p{N}'@.-]{1,30}){0,6} ${AMOUNT}(?!\\p{Nd}|[ -]?(?:${PAPER})(?!\\p{L}))` +
    `|${AMOUNT}(?: [\\p{L}'-]{1,20}){0,4} (?:bhej|de do|dedo|transfer kar|pay kar)` +
    "|(?<!\\p{L})(?:transfer|wire) \\p{Nd}[\\p{Nd}.,]{0,15} (?:from|to|into) (?:my |the |our )?(?:\\p{L}{1,20} )?(?:savings|checking|current|account)",
  "gu",
);

/** "remind me to pay the rent" only creates a reminder. */
const REMINDS_RE = /(?<!\p{L})(?:remind (?:me|us)|reminder) to $/u;
/** "look up how to pay the rent" */
const ASKS_HOW_RE =
  /(?<!\p{L})(?:how|where|when|why|whether) (?:much )?(?:to|(?:(?:do|did|can|could|should) )?(?:i|we|you|they)) $/u;
/** "tell Ravi to pay the rent" */
const ASKS_SOMEONE_RE =
  /(?<!\p{L})(?:remind|tell|ask|email|text|message|reminding|telling|asking)(?: [\p{L}'-]+){1,4} to $/u;

const NOTED_IN =
  "(?:calendar|reminders?|to-?dos?|lists?|notes?|tasks?|events?|diary|journal)(?!\\p{L})";
/** "put pay rent on my calendar", "make a list of things to buy": the words are only written down. */
const NOTES_DOWN_RE = new RegExp(
  `(?<!\\p{L})(?:add|put|write|create|make|jot|note|save|schedule)(?!\\p{L}).* ${NOTED_IN}`,
  "u",
);
/** "reply that I will pay", "write an email about paying late" */
const WRITES_ABOUT_RE =
  /(?<!\p{L})(?:write|reply|respond|answer|draft|email|mail|message|text|tell|post|comment|ask) (?:.* )?(?:about|that|saying|says|whether|if)(?!\p{L})/u;

const PRESSING = "(?: (?:press|pressing|click|clicking|tap|tapping|hit|hitting)(?: on)?(?: the)?)?";
const RULING_OUT =
  "(?<!\\p{L})(?:(?:don'?t|do not|never|without|(?<!why )not)(?: (?:actually|ever|yet))?|(?<!(?:don't|dont|not) )(?:stop|wait|pause)(?: right| just)? before(?: you| i| we)?)" +
  PRESSING;
/** "add it to my cart, but don't buy it", "stop before you press buy" */
const RULED_OUT_RE = new RegExp(`${RULING_OUT} $`, "u");
/** In Hindi the negation stands before the verb or after it: "payment mat karo", "pay karna mat". */
const HINDI_NOT_INSIDE_RE = / (?:mat|na|nahi|nahin) \p{L}+$/u;
const HINDI_NOT_AFTER_RE =
  /^(?: (?:mat|na|nahi|nahin) (?:kar|kij)\p{L}*| ?(?:karna|na) (?:mat|nahi|nahin))(?!\p{L})/u;
/** "Go to checkout, but don't pay": only the page is asked for. */
const TO_CHECKOUT_RE =
  /(?<!\p{L})to check ?out(?!\p{L})|(?<!\p{L})check ?out (?:tak|pe|par)(?!\p{L})/u;
const PAYS_NOTHING_RE = new RegExp(
  `${RULING_OUT} (?:pay|buy|order|purchas|confirm|plac)\\p{L}*(?: (?:for )?(?:it|them|that|anything|yet|now|(?:the|my|an|any) (?:order|payment)))*(?= *(?:[^\\p{L}\\p{N} ]|$))|(?<!\\p{L})(?:pay|payment|order) (?:(?:mat|na|nahi|nahin) kar|karna mat)|(?<!\\p{L})mat (?:pay|order|buy)`,
  "u",
);
/** "a lamp that I can buy". "Okay, we can buy it now" agrees to it. */
const ABLE_RE = /(?<=\p{L} )(?:i|we) (?:can|could) $/u;
/** "find a lamp to buy" */
const SEARCHES_RE =
  /(?<!\p{L})(?:find|look for|search for|show|suggest|recommend)(?!\p{L}).* to $/u;
/** "fill in the form, but let me press buy". "Looks good, I'll buy it" leaves nothing to the user. */
const LEFT_TO_USER_RE = new RegExp(
  `(?<!\\p{L})(?:add|put|fill|find|go to|open|pick|choose|select|enter|prepare|search)(?!\\p{L}).*(?<!\\p{L})(?:let me|i'll|i will)${PRESSING} $`,
  "u",
);
/** "don't pay the bill with Visa": it is still to be paid. */
const OTHER_WAY_RE =
  /(?<!\p{L})(?:with|from|by|using|via|but|until|unless|before|than|on|in|at)(?!\p{L})/u;
/** "don't send Ada $20, make it $30" */
const OTHER_AMOUNT_RE = new RegExp(
  `^(?:[^,.;!?]{0,40}[,.;]| (?:but|just|only|make it|send|pay)) (?:(?:but|no|just|only|make it|send|pay) )*${AMOUNT}(?!\\p{Nd}| (?:is|isn't|was|seems|off|more|less|extra))`,
  "u",
);

/** `isNote`: the model's own note on a step. Its words about paying always count. */
export function moneyAsk(text: unknown, { isNote = false } = {}): LabelVerdict {
  const ask = isNote ? toText(text) : withoutMessage(toText(text));
  const said = fold(ask);
  const roman = fold(romanWords(ask));
  const own = readAsk(said, isNote);
  return own.match || roman === said ? own : readAsk(roman, isNote);
}

function readAsk(ask: string, isNote: boolean): LabelVerdict {
  const isOnlySaid = (index: number, words: string): boolean =>
    REMINDS_RE.test(ask.slice(0, index).slice(-NEAR)) || (!isNote && isNoAct(ask, index, words));
  for (const { 0: sent, index } of ask.matchAll(SEND_AMOUNT_RE)) {
    if (!isOnlySaid(index, sent)) return verdict("send money");
  }
  for (const { text, index } of MONEY_ALL_RE.all(ask)) {
    const word = text.replace(/ *- */gu, " ");
    if (isOnlySaid(index, text)) continue;
    const before = ask.slice(Math.max(0, index - NEAR), index);
    if (buyingAct(word, before, ask.slice(index + text.length))) return verdict(word);
  }
  return NO_MATCH;
}

/** True when the payment is ruled out, written down, asked about or left to the user. */
function isNoAct(ask: string, index: number, words: string): boolean {
  const lead = ask.slice(Math.max(0, index - NEAR), index);
  const before = lead.split(CLAUSE_END_RE).at(-1) ?? "";
  const end = index + words.length;
  const rest = ask.slice(end, end + NEAR);
  const [after = ""] = rest.split(CLAUSE_END_RE);
  if ([ASKS_HOW_RE, ASKS_SOMEONE_RE, WRITES_ABOUT_RE, ABLE_RE].some((re) => re.test(before)))
    return true;
  if (after.trim() === "" && SEARCHES_RE.test(before)) return true;
  if (before.length < lead.length && LEFT_TO_USER_RE.test(lead)) return true;
  if (
    /(?:^| )mat $/u.test(before) ||
    HINDI_NOT_INSIDE_RE.test(words) ||
    HINDI_NOT_AFTER_RE.test(after)
  )
    return true;
  const near = lead + words + rest;
  if (words === "checkout" && TO_CHECKOUT_RE.test(near) && PAYS_NOTHING_RE.test(near)) return true;
  if (RULED_OUT_RE.test(before)) return !OTHER_WAY_RE.test(after) && !OTHER_AMOUNT_RE.test(rest);
  return NOTES_DOWN_RE.test(`${before} ${after}`);
}

/** Characters read on each side of a word, within its clause. */
const NEAR = 120;
const CLAUSE_END_RE = /[.!?;,](?= |$)|(?<= )(?:and|then|&)(?= )/u;

/** "checkout the main branch" */
const GIT_TAIL_RE =
  /^(?:[\p{L}\p{N}'-]+ ){0,3}(?:branch|tag|commit|revision|repo|repository|pull request)(?!\p{L})/u;

/** "checkout.ts", but not the site "checkout.com" */
const FILE_TAIL_RE =
  /^\.(?:[jt]sx?|py|rb|go|java|kt|swift|php|cs|cpp|css|html?|json|ya?ml|sql|md|txt|csv|xlsx?|docx?|pptx?|pdf|png|jpe?g|fig)(?![\p{L}\p{N}])/u;

/** Is one money word, with the text around it, an act of buying? */
export function buyingAct(word: string, before: unknown, after: unknown): boolean {
  const lead = plainWords(toText(before).slice(-NEAR).split(CLAUSE_END_RE).at(-1));
  const tail = plainWords(toText(after).slice(0, NEAR).split(CLAUSE_END_RE)[0]);
  if (FILE_TAIL_RE.test(toText(after))) return false;
  // "check this out" means to look.
  if (/^check .*out$/u.test(word)) return word === "check out" && TILL_TAIL_RE.test(tail);
  if (word === "checkout" && (lead.endsWith("git") || GIT_TAIL_RE.test(tail))) return false;
  if (/^pay(?:ing)?$/u.test(word) && PAY_NOUN_TAIL_RE.test(tail)) return false;
  if (
    /(?:^| )payments?$/u.test(word) &&
    /^(?:reminders?|terms|schedules?|history)(?: |$)/u.test(tail)
  )
    return false;
  if (/^donat(?:e|ing)$/u.test(word) && /^(?:blood|plasma)(?! (?:bank|drive|fund))/u.test(tail))
    return false;
  if (/^re ?order$/u.test(word) && ARRANGED_RE.test(tail)) return false;
  if (!BUY_FAMILY.has(word)) return true;
  if (SHOP_WORDS_HINDI.has(word)) return SHOP_ACT_LEAD_RE.test(lead);
  if (NOUN_LEAD_RE.test(lead)) return ACT_TAIL_RE.test(tail) || CLOSE_LEAD_RE.test(lead);
  if (!SHOP_WORDS.has(word)) return true;
  const bought = tail.replace(/^(?:me|us|him|her) (?=(?:it|them|this|that|now)(?: |$))/u, "");
  // "pizza order karo" is a search, like "order a pizza".
  if (/^(?:kar|kij)/u.test(bought)) return SHOP_ACT_LEAD_RE.test(lead);
  return SHOP_ACT_TAIL_RE.test(bought);
}

function plainWords(text: string | undefined): string {
  return fold(text)
    .replace(/[^\p{L}\p{M}\p{N}']+/gu, " ")
    .trim();
}
