/**
 * NAME     words: the consequential words, and the phrases that request a payment
 * PURPOSE  Other gates key their tables on these words, so a verdict contains no other.
 * SCOPE    Used by the consequential-label gate. ConsequentialWord types the tables that must cover every word.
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

/** The canonical word for an effect that was matched in another language or by a synonym. */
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

const wordsOf = (list: string): ReadonlySet<string> => new Set(list.split("|"));

/** To book and to rent, in the languages whose buttons say only that. */
const BOOKING_WORDS = wordsOf(
  "buchen|mieten|réserver|louer|reservar|alquilar|prenota|noleggia|alugar|boeken|reserveren|huren|boka|hyr|lej|varaa|vuokraa|" +
    "zarezerwuj|wypożycz|rezervovat|rezervovať|foglalás|rezervă|rezerviraj|κράτηση|забронировать|забронювати|rezervasyon yap|kirala|" +
    "احجز|बुक करें|sewa|đặt phòng|预订|예약하기",
);

/** Payment words in a task. Booking is excluded: a run may search for a room, and can never pay for it. */
export const MONEY_ALL_RE = phrasesRe([
  ...CORE.money,
  ...[...MORE.money, ...MORE_2.money].filter((word) => !BOOKING_WORDS.has(word)),
  ...(
    "order|ordering|buying|purchasing|donate|donating|settle bill|settle the bill|pay bill|" +
    "tip the|tip him|tip her|tip them|leave a tip|renew my subscription|renew my plan|renew my membership|bid on|cancel my subscription|" +
    "kharido|khareedo|kharid lo|khareed lo|kharid do|kharid|khareed|bhugtan|payment kar|payment karo|payment kar do|" +
    "pay karo|pay kar|pay kar do|bill bharo|bill bhar do|bill bhar|recharge karo|recharge kar|recharge kar do|recharge karwa do|recharge kara do|" +
    "paise bhejo|paise bhej do|paise bhej|paisa bhejo|paisa bhej do|paise transfer karo|paise transfer kar do|kharidiye|khareediye|" +
    "bill jama karo|bill jama kar do|kiraya bharo|kiraya bhar do"
  ).split("|"),
]);

/** Words that can also be a noun ("my order") or start a search ("buy a lamp"). */
export const BUY_FAMILY = wordsOf(
  "buy|buying|purchase|purchasing|order|ordering|reorder|re order|checkout|check out|kharid|khareed|kharido|khareedo|kharid lo|khareed lo|kharid do|kharidiye|khareediye|bhugtan",
);
export const SHOP_WORDS = wordsOf("buy|buying|purchase|purchasing|order|ordering");
/** Hindi puts the object first: "ise kharido" buys it, "joote kharido" searches for shoes. */
export const SHOP_WORDS_HINDI = wordsOf(
  "kharid|khareed|kharido|khareedo|kharid lo|khareed lo|kharid do|kharidiye|khareediye",
);

/** After "check out": the basket, a way to pay, or nothing more. */
export const TILL_TAIL_RE =
  /^(?:$|(?:the |my |our |this |your )?(?:\p{L}+ )?(?:cart|basket|bag|order|items?|purchase)(?: |$)|(?:now|for me|please|as (?:a )?guest|with (?:my |the )?(?:apple|google|samsung|paypal|upi|card|saved|credit|debit|cash)|using (?:my |the )?(?:apple|google|paypal|upi|card|saved))(?: |$))/u;

export const PAY_NOUN_TAIL_RE =
  /^(?:slips?|stubs?|checks?|cheques?|periods?|rates?|days?|rolls?|scales?|grades?|gaps?|rises?|raises?|statements?|attention|heed|respects?|tribute|homage|a visit|a compliment|it forward|(?:transparency|equity)(?=$| (?:acts?|and|audits?|data|in|laws?|polic(?:y|ies)|reports?|reporting)(?: |$))|per (?:view|click)|phones?|walls?|tv)(?: |$)/u;

/** Objects that make "reorder" mean rearrange. */
export const ARRANGED_RE =
  /^(?:(?:the|my|these|those|all|our) )*(?:\p{L}+ )?(?:slides?|lists?|tabs?|pages|layers?|rows?|columns?|tasks?|tracks?|photos|songs?|playlist|chapters?|sections?|bullets?|paragraphs?|questions?|notes|files|folders|bookmarks|windows)(?: |$)/u;

/** Words that make the following buying word a noun. */
export const NOUN_LEAD_RE =
  /(?:^|\s)(?:my|your|our|his|her|their|the|this|that|an?|last|latest|recent|previous|next|first|new|old|each|every|any|online|in|by|of|sort|tab|reading|alphabetical|chronological|ascending|descending|numerical|reverse|random|purchase|work|working|best|git|svn|mera|mere|meri|apna|apne|\p{L}+'s)$/u;
/** A verb that acts on that noun: "mera order confirm karo", "my order now". */
export const ACT_TAIL_RE =
  /^(?:now|again|it|them|this|that|for me|place|confirm|complete|submit|(?:place |confirm |complete |final )?(?:kar|karo|kardo|karna|karein|de do|dedo|dijiye|lo))(?: |$)/u;
/** A preceding verb that completes the purchase: "place the order". */
export const CLOSE_LEAD_RE =
  /(?:^|\s)(?:place|submit|complete|confirm|finali[sz]e|finish|make|send|authori[sz]e|approve|put in|repeat)(?: (?:my|your|our|the|this|that|an?|last|latest|new|next|online|same))*$/u;

/** After a shopping verb: a specific item, not one to search for. */
export const SHOP_ACT_TAIL_RE =
  /^(?:$|(?:it|them|this|these|that|those|now|again|one|the same|two of these|both|all|everything|whatever|kar|karo|kardo|karna|karein)(?: |$)|(?:the |my |our )?(?:\p{L}+ )?(?:items?|things|stuff|everything|all|cart|basket|bag|contents)(?: (?:in|of|from) (?:my|the|our))?(?: |$))/u;
/** Before a Hindi buying verb: a specific item, or nothing. */
export const SHOP_ACT_LEAD_RE =
  /(?:^|\s)(?:ise|isko|inhe|inko|use|usko|unhe|ye|yeh|yah|yahi|wo|woh|vo|wahi|is|it|this|that|them|abhi|ab|jaldi|please|aur|phir|to|mera|mere|meri|cart|sab|sabhi|dono)$|^$/u;
