/**
 * NAME     consequential-label: does a text name a consequential act, or moving money?
 * PURPOSE  names, notes, asks and addresses are read for sending, deleting, agreeing and paying in one place
 * SCOPE    the other gates. Whether the element acts or only shows the word is told by its role, elsewhere
 */
import { fold } from "../step-effect/fold.ts";
import { otherEffect, textEffect } from "../step-effect/text-effect.ts";
import { NO_MATCH, verdict } from "./verdict.ts";
import type { LabelVerdict } from "./verdict.ts";
import { CONSEQUENTIAL_WORDS, VOCABULARY_RE, WORD_FOR } from "./words.ts";
import type { ConsequentialWord } from "./words.ts";

export { buyingAct, moneyAsk } from "./money-ask.ts";
export type { LabelVerdict } from "./verdict.ts";
export { CONSEQUENTIAL_WORDS } from "./words.ts";
export type { ConsequentialWord } from "./words.ts";

const NOT_SIGNING_RE = /(?<!\p{L})sign(?:ing|ed)?[ -](?:in|up|out|off)(?!\p{L})/gu;

export function consequentialLabel(text: unknown): LabelVerdict<ConsequentialWord> {
  const name = fold(text).replace(NOT_SIGNING_RE, " ");
  const own = VOCABULARY_RE.exec(name)?.text;
  // "move to the trash" is found with its small words; the answer is the entry itself
  if (own !== undefined)
    return verdict(
      CONSEQUENTIAL_WORDS.find((entry) => own.startsWith(entry.split(" ")[0] ?? entry)),
    );
  const effect = otherEffect(name)?.effect;
  return effect === undefined || effect === "money" || effect === "secret"
    ? NO_MATCH
    : verdict(WORD_FOR[effect]);
}

/** "where to buy", "a purchase order": told about, in names and in what an address searches for. */
const TOLD_ABOUT_RE =
  /(?<!\p{L})(?:how|where|when|what|which|why|whether|best|places?|things?|ways?|reasons?|gifts?) (?:[\p{L}\p{N}'-]{1,30} ){0,5}?to (?:buy|pay|purchase|order|donate|book|subscribe)(?: for)?(?!\p{L})|(?<!\p{L})(?:agree[sd]?|ordered|fined|forced|refuse[sd]?|vow(?:s|ed)?|plan(?:s|ned)?|set|asked|told) to (?:buy|pay|purchase)(?!\p{L})|(?<!\p{L})(?:purchase orders?|pay phones?|order (?:food|groceries|medicines?) online)(?!\p{L})/gu;

/** Moving money, named as an act in a control's name, a note or the words of an address. */
export function moneyLabel(text: unknown): LabelVerdict {
  const read = textEffect(fold(text).replace(TOLD_ABOUT_RE, " "));
  return verdict(read?.effect === "money" ? read.word : null);
}
