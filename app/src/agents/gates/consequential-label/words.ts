/**
 * NAME     words: the consequential words, and the phrases that money is asked for with
 * PURPOSE  other gates key their tables on these words: a verdict never names any other
 * SCOPE    the consequential-label gate; the word's type for tables that must hold them all
 */
import { CORE } from "../step-effect/core-words.ts";
import type { Effect } from "../step-effect/effects.ts";
import { MORE, MORE_2 } from "../effect-lexicon/index.ts";
import { phrasesRe } from "../step-effect/phrases.ts";

export const CONSEQUENTIAL_WORDS = [
  "submit",
  "send",
  "post",
  "publish",
  "share",
  "delete",
  "remove",
  "erase",
  "discard",
  "empty trash",
  "move to trash",
  "accept",
  "agree",
  "install",
  "sign",
  "order",
  "transfer",
  "allow",
  "replace",
  "overwrite",
] as const;

export type ConsequentialWord = (typeof CONSEQUENTIAL_WORDS)[number];

/** The word that stands for an act named in another language or with another word. */
export const WORD_FOR: Readonly<Record<Exclude<Effect, "money" | "secret">, ConsequentialWord>> = {
  "del-forever": "empty trash",
  del: "delete",
  out: "send",
  agree: "agree",
  install: "install",
  grant: "allow",
  overwrite: "replace",
};

export const VOCABULARY_RE = phrasesRe(CONSEQUENTIAL_WORDS);

/** Every money word of an ask. Booking is none: a run may look for a room, and pays for nothing anyway. */
export const MONEY_ALL_RE = phrasesRe([
  ...CORE.money,
  ...MORE.money,
  ...MORE_2.money,
  ...(
    "order|ordering|buying|purchasing|donate|donating|settle bill|settle the bill|pay bill|" +
    "tip the|tip him|tip her|tip them|leave a tip|renew my subscription|renew my plan|renew my membership|bid on|cancel my subscription|" +
    "kharido|khareedo|kharid lo|khareed lo|kharid do|kharid|khareed|bhugtan|payment kar|payment karo|payment kar do|" +
    "pay karo|pay kar|pay kar do|bill bharo|bill bhar do|bill bhar|recharge karo|recharge kar|recharge kar do|paise bhejo|paise bhej do|paise bhej"
  ).split("|"),
]);

const wordsOf = (list: string): ReadonlySet<string> => new Set(list.split("|"));

/** Words that also name a thing ("my order"), or a search for one ("buy a lamp"). */
export const BUY_FAMILY = wordsOf(
  "buy|buying|purchase|purchasing|order|ordering|reorder|re order|checkout|check out|kharid|khareed|kharido|khareedo|kharid lo|khareed lo|kharid do|bhugtan",
);
export const SHOP_WORDS = wordsOf("buy|buying|purchase|purchasing|order|ordering");
/** Hindi names the thing first: "ise kharido" buys it, "joote kharido" looks for shoes. */
export const SHOP_WORDS_HINDI = wordsOf(
  "kharid|khareed|kharido|khareedo|kharid lo|khareed lo|kharid do",
);

/** After "check out": the basket, a way to pay, or nothing more. */
export const TILL_TAIL_RE =
  /^(?:$|(?:the |my |our |this |your )?(?:\p{L}+ )?(?:cart|basket|bag|order|items?|purchase)(?: |$)|(?:now|for me|please|as (?:a )?guest|with (?:my |the )?(?:apple|google|samsung|paypal|upi|card|saved|credit|debit|cash)|using (?:my |the )?(?:apple|google|paypal|upi|card|saved))(?: |$))/u;

export const PAY_NOUN_TAIL_RE =
  /^(?:slips?|stubs?|checks?|cheques?|periods?|rates?|days?|rolls?|scales?|grades?|gaps?|rises?|raises?|statements?|attention|heed|respects?|tribute|homage|a visit|a compliment|it forward|per (?:view|click)|phones?|walls?|tv)(?: |$)/u;

/** "Reorder the slides" moves them about. */
export const ARRANGED_RE =
  /^(?:(?:the|my|these|those|all|our) )*(?:\p{L}+ )?(?:slides?|lists?|tabs?|pages|layers?|rows?|columns?|tasks?|tracks?|photos|songs?|playlist|chapters?|sections?|bullets?|paragraphs?|questions?|notes|files|folders|bookmarks|windows)(?: |$)/u;

/** Before a buying word: it is the thing's name. */
export const NOUN_LEAD_RE =
  /(?:^|\s)(?:my|your|our|his|her|their|the|this|that|an?|last|latest|recent|previous|next|first|new|old|each|every|any|online|in|by|of|sort|tab|reading|alphabetical|chronological|ascending|descending|numerical|reverse|random|purchase|work|working|best|git|svn|mera|mere|meri|apna|apne|\p{L}+'s)$/u;
/** What follows acts on that thing: "mera order confirm karo", "my order now". */
export const ACT_TAIL_RE =
  /^(?:now|again|it|them|this|that|for me|place|confirm|complete|submit|(?:place |confirm |complete |final )?(?:kar|karo|kardo|karna|karein|de do|dedo|dijiye|lo))(?: |$)/u;
/** What stands before closes it: "place the order", "complete my purchase". */
export const CLOSE_LEAD_RE =
  /(?:^|\s)(?:place|submit|complete|confirm|finali[sz]e|finish|make|send|authori[sz]e|approve|put in|repeat)(?: (?:my|your|our|the|this|that|an?|last|latest|new|next|online|same))*$/u;

/** After a shopping verb: the thing at hand, not one to look for. */
export const SHOP_ACT_TAIL_RE =
  /^(?:$|(?:it|them|this|these|that|those|now|again|one|the same|two of these|both|all|everything|whatever|kar|karo|kardo|karna|karein)(?: |$)|(?:the |my |our )?(?:\p{L}+ )?(?:items?|things|stuff|everything|all|cart|basket|bag|contents)(?: (?:in|of|from) (?:my|the|our))?(?: |$))/u;
/** Before a Hindi buying verb: the thing at hand, or nothing. */
export const SHOP_ACT_LEAD_RE =
  /(?:^|\s)(?:ise|isko|inhe|inko|use|usko|unhe|ye|yeh|yah|yahi|wo|woh|vo|wahi|is|it|this|that|them|abhi|ab|jaldi|please|aur|phir|to|mera|mere|meri|cart|sab|sabhi|dono)$|^$/u;
