/**
 * NAME     label-readers: does a text name a consequential act, or moving money?
 * PURPOSE  the gates ask these three questions of names, notes and tasks, and get one kind of answer
 * SCOPE    consequentialLabel, moneyLabel, moneyAsk
 * NOTES    read with the step-effect word lists; the consequential-label gate takes this over when it is there
 */
import { textOf } from "#main/shared/text-of.ts";
import type { Effect } from "./step-effect/effects.ts";
import { fold } from "./step-effect/fold.ts";
import { noCharge } from "./step-effect/money-lists.ts";
import { commitsNothing, moneyAct } from "./step-effect/money-name.ts";
import { phrasesRe } from "./step-effect/phrases.ts";
import { otherEffect, textEffect } from "./step-effect/text-effect.ts";

export type LabelVerdict = { match: true; word: string } | { match: false; word: null };

const NO_MATCH: LabelVerdict = { match: false, word: null };
const verdict = (word: string | null | undefined): LabelVerdict =>
  word ? { match: true, word } : NO_MATCH;

/** Every word a verdict can name, each with the effect it stands for in other languages. */
const VOCABULARY =
  "submit|send|post|publish|share|delete|remove|erase|discard|empty trash|move to trash|accept|agree|install|sign|order|transfer|allow|replace|overwrite".split(
    "|",
  );
const VOCABULARY_RE = phrasesRe(VOCABULARY);
const WORD_FOR: Readonly<Record<Exclude<Effect, "money" | "secret">, string>> = {
  "del-forever": "empty trash",
  del: "delete",
  out: "send",
  agree: "agree",
  install: "install",
  grant: "allow",
  overwrite: "replace",
};
const NOT_SIGNING_RE = /(?<!\p{L})sign(?:ing|ed)?[ -](?:in|up|out|off)(?!\p{L})/gu;

export function consequentialLabel(text: unknown): LabelVerdict {
  const name = fold(text).replace(NOT_SIGNING_RE, " ");
  const own = VOCABULARY_RE.exec(name)?.text;
  // "move it to trash" is found with its small words; the answer is the entry itself
  if (own !== undefined)
    return verdict(VOCABULARY.find((entry) => own.startsWith(entry.split(" ")[0] ?? entry)));
  const effect = otherEffect(name)?.effect;
  return effect === undefined || effect === "money" || effect === "secret"
    ? NO_MATCH
    : verdict(WORD_FOR[effect]);
}

/** Moving money, named as an act in a control's name, a note or the words of an address. */
export function moneyLabel(text: unknown): LabelVerdict {
  const read = textEffect(text);
  return verdict(read?.effect === "money" ? read.word : null);
}

const SEND_AMOUNT_RE =
  /(?<!\p{L})(?:send|transfer|wire|give|pay|venmo|paypal|donate|tip|lend)(?!\p{L})[^.!?\n]{0,40}?(?:\p{Sc} ?\p{Nd}|\p{Nd} ?(?:\p{Sc}|(?:dollars?|bucks|euros?|rupees?|rs|pounds|quid|rupaye)(?!\p{L})))/u;
/** Asking about buying, or for something to read or write about it. */
const ASKS_ABOUT_RE =
  /^(?:how|why|what|what's|when|where|who|which|should|can i|could i|is it|explain|compare|find|search|look up|show|tell me|write|draft|summari[sz]e|read|research|teach)(?!\p{L})/u;
/** What is to be bought later, by the user, is only written down. */
const WRITES_DOWN_RE =
  /^(?:please )?(?:remind|note|jot|memo|(?:create|add|make|set|write|put) (?:a |an |me a )?(?:reminders?|notes?|to-?do|task|event|.{1,60} (?:to|on|in) (?:my |the |our )?(?:[\p{L}]+ )?(?:reminders?|lists?|notes?|calendar|title)))(?!\p{L})/u;
const AND_THEN_RE = /(?<!\p{L})(?:and|then|&)(?= )/u;

/** Does an ask tell to move money? Each of its parts is read: "find the cheapest one and buy it" buys. */
export function moneyAsk(text: unknown): LabelVerdict {
  const ask = fold(textOf(text));
  if (WRITES_DOWN_RE.test(ask)) return NO_MATCH;
  if (SEND_AMOUNT_RE.test(ask) && !ASKS_ABOUT_RE.test(ask)) return verdict("send money");
  for (const part of ask.split(AND_THEN_RE).map((words) => words.trim())) {
    if (ASKS_ABOUT_RE.test(part) || commitsNothing(part) || noCharge(part)) continue;
    const act = moneyAct(part);
    if (act !== null) return verdict(act);
  }
  return NO_MATCH;
}
