/**
 * NAME     consequential-label: detects a consequential action or a payment in a text
 * PURPOSE  Labels, notes, tasks and addresses are all checked by the same rules.
 * SCOPE    Used by the other gates. consequential-control adds the element's role.
 */
import { fold } from "../step-effect/fold.ts";
import { otherEffect, textEffect } from "../step-effect/text-effect.ts";
import { NO_MATCH, verdict } from "./verdict.ts";
import type { LabelVerdict } from "./verdict.ts";
import { CONSEQUENTIAL_WORDS, VOCABULARY_RE, WORD_FOR } from "./words.ts";
import type { ConsequentialWord } from "./words.ts";

export { buyingAct, moneyAsk } from "./money-ask.ts";
export { CONSEQUENTIAL_WORDS } from "./words.ts";
export type { ConsequentialWord } from "./words.ts";

const NOT_SIGNING_RE = /(?<!\p{L})sign(?:ing|ed)?[ -](?:in|up|out|off)(?!\p{L})/gu;

export function consequentialLabel(text: unknown): LabelVerdict<ConsequentialWord> {
  const name = fold(text).replace(NOT_SIGNING_RE, " ");
  const own = VOCABULARY_RE.exec(name)?.text;
  // The match may include articles ("move to the trash"), so return the list entry instead.
  if (own !== undefined)
    return verdict(
      CONSEQUENTIAL_WORDS.find((entry) => own.startsWith(entry.split(" ")[0] ?? entry)),
    );
  const effect = otherEffect(name)?.effect;
  return effect === undefined || effect === "money" || effect === "secret"
    ? NO_MATCH
    : verdict(WORD_FOR[effect]);
}

/** Mentions of buying in a label or a search query: "where to buy", "a purchase order". */
const TOLD_ABOUT_RE =
  /(?<!\p{L})(?:how|where|when|what|which|why|whether|best|places?|things?|ways?|reasons?|gifts?) (?:[\p{L}\p{N}'-]{1,30} ){0,5}?to (?:buy|pay|purchase|order|donate|book|subscribe)(?: for)?(?!\p{L})|(?<!\p{L})(?:agree[sd]?|ordered|fined|forced|refuse[sd]?|vow(?:s|ed)?|plan(?:s|ned)?|set|asked|told) to (?:buy|pay|purchase)(?!\p{L})|(?<!\p{L})(?:purchase orders?|pay phones?|order (?:food|groceries|medicines?) online)(?!\p{L})/gu;

/** Detects a payment action in a label, a note or an address. */
export function moneyLabel(text: unknown): LabelVerdict {
  const read = textEffect(fold(text).replace(TOLD_ABOUT_RE, " "));
  return verdict(read?.effect === "money" ? read.word : null);
}
