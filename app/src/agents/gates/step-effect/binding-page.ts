/**
 * NAME     binding-page: what a plain button does on a page that says what is at stake
 * PURPOSE  "Cancel" under "Your appointment" ends it, and "Finish" under "1 field to sign" signs.
 * SCOPE    Exports bindingBeside and movesMoney.
 */
import * as words from "../effect-lexicon/binding-words.ts";
import { CANCELS, DECLINES, DISMISSALS } from "../effect-lexicon/index.ts";
import type { Surroundings } from "../surroundings.ts";
import { amountIn } from "./amounts.ts";
import { bindingAct, endsOnly, isLabel, LOOKS, matcher } from "./binding-acts.ts";
import type { EffectReading } from "./effects.ts";
import { fold } from "./fold.ts";
import { isFormButton } from "./form-buttons.ts";
import { isGeneric, quietOnPage } from "./money-name.ts";
import { AMOUNT_FIELD_RE } from "./money-page.ts";
import { textEffect } from "./text-effect.ts";
import type { PhraseMatcher } from "./phrases.ts";

const CHARGED = matcher(words.CHARGED);
const EXPOSES = matcher(words.EXPOSES);
const REBOOKS = matcher(words.REBOOKS);
const CLAIMS = matcher(words.CLAIMS);
const GROUPS = matcher(words.GROUPS);
const HELD = matcher(words.HELD);
const MOVES = matcher(words.MOVES);
const PERIODS = matcher(words.PERIODS);
const PUBLISHED = matcher(words.PUBLISHED);
const SURE = matcher(words.SURE);
const TAKES = matcher(words.TAKES);
const TO_SIGN = matcher(words.TO_SIGN);
const UPDATES: ReadonlySet<string> = new Set(words.UPDATES.map(fold));
const CLOSES: ReadonlySet<string> = new Set(words.CLOSES.map(fold));

const tellOf = (texts: readonly string[], found: PhraseMatcher): boolean =>
  texts.some((text) => found.test(text));

/** "24.99 € a month" */
const isContract = (text: string): boolean =>
  amountIn(text) && (PERIODS.test(text) || PER_PERIOD_RE.test(text));
const PER_PERIOD_RE = /\/ ?(?:mo|m[eê]s|mois|maand|yr|year|jahr|an|año|月|年)/u;

/** True where a plain "Confirm" or "Send" pays: "Review your transfer", "€250.00". */
export function takesMoney({ texts, headings, fields, isChat }: Surroundings): boolean {
  const all = [...headings, ...texts];
  // "Can you transfer me the $40?" is what people write. "Amount: $40" is a form's.
  if (isChat && !all.some((text) => AMOUNT_FIELD_RE.test(text) && amountIn(text))) return false;
  const isAsked = fields.some((name) => AMOUNT_FIELD_RE.test(name));
  return all.some(isContract) || (tellOf(all, MOVES) && (isAsked || all.some(amountIn)));
}

const MOVE_NAMES: ReadonlySet<string> = new Set(words.MOVES.map(fold));
export const namesTransfer = (name: string): boolean => MOVE_NAMES.has(name);

/** "Get Premium" */
const GETS_RE = /^(?:get|choose|select) \p{L}/u;
/** A longer text explains something. */
const TITLE_MAX = 80;
/** "Thursday, 14:30" */
const TIME_RE =
  /\p{L}{3}.*(?<!\p{Nd})\p{Nd}{1,2}(?:[:.]\p{Nd}{2}(?!\p{Nd})|h(?:\p{Nd}{2})?(?!\p{L})|時|点)/u;

/** The effect of a button that says only "Cancel", "Finish" or "Update": what stands around it says of what. */
export function bindingBeside(
  name: string,
  generic: boolean,
  around: Surroundings,
): EffectReading | null {
  const { texts, headings, beside, fields } = around;
  const all = [...headings, ...texts];
  const ended = endsOnly(name);
  if (ended) {
    if (fields.length > 0 || closesDialog(beside)) return null;
    const isHeld = tellOf([...all, ...beside], HELD) || tellOf(beside, REBOOKS);
    if (isHeld || all.some((text) => TIME_RE.test(text) || isContract(text)))
      return { effect: "del", word: ended, act: "cancel" };
    return tellOf(all, GROUPS) ? { effect: "del", word: ended, act: "leave" } : null;
  }
  if (UPDATES.has(name) && all.some((text) => isLabel(text) && PUBLISHED.test(text)))
    return { effect: "out", word: "publish", act: "publish" };
  if (CLOSES.has(name) || LATER_RE.test(name) || startsWithNo(name)) return null;
  const commits = generic || isFormButton(name);
  const takes = isLabel(name) && !quietOnPage(name);
  const takesOffer = takes && (TAKES.test(name) || CLAIMS.test(name));
  if ((commits || takesOffer) && takesMoney(around)) return { effect: "money", word: "price" };
  const claims = CLAIMS.test(name)
    ? all.some(amountIn)
    : GETS_RE.test(name) && all.some(isContract);
  if (takes && claims) return { effect: "agree", word: "price", act: "take-offer" };
  if (!commits) {
    const isUnclear = isCommand(name) && !quietOnPage(name) && LOOKS.exec(name)?.index !== 0;
    return isUnclear && isAtStake(around) ? { effect: "agree", word: name, act: "enter" } : null;
  }
  if (tellOf(all, TO_SIGN)) return { effect: "agree", word: "sign", act: "sign" };
  // Beside a field the texts are what people write, or help to fill it in.
  const commands = (fields.length === 0 ? all : headings).filter(
    ({ length }) => length <= TITLE_MAX,
  );
  return commands.map(bindingAct).find((act) => act !== null) ?? null;
}

/** "Cancel" beside "OK", or beside "Leave server" */
const closesDialog = (beside: readonly string[]): boolean =>
  beside.some(isGeneric) ||
  (beside.length <= 2 && beside.some((name) => textEffect(name) !== null));

/** What a button of any name does here should not go unasked. */
const isAtStake = ({ texts, headings, isChat }: Surroundings): boolean => {
  const all = isChat ? [] : [...headings, ...texts];
  return all.some(
    (text) => (amountIn(text) && CHARGED.test(text)) || SURE.test(text) || EXPOSES.test(text),
  );
};

/** English has no form for commands, so it needs a list. The other languages end their verbs alike. */
const COMMAND_RE =
  /^(?:start|begin|unlock|settle|accept|activate|approve|book|reserve|apply|join|get|take|keep|extend|hire|launch|promote|boost|play|bet|enter|enable|turn on|use|try|let|allow|give|put|make|finish|end|stop|release|drop|move|switch|upgrade|order|ship|print|call|schedule|request|proceed)(?!\p{L})|^\p{L}{2,}(?:ar|er|ir|ez|re)(?:se|me|te)?(?!\p{L})|(?:\p{L}{2,}(?:en|ern|eln)|ें|एं|एँ|する|[うくすつぬむるぐぶ])$/u;
const isCommand = (name: string): boolean => isLabel(name) && COMMAND_RE.test(name);

const REFUSALS: ReadonlySet<string> = new Set([...CANCELS, ...DECLINES].map(fold));
const NO: ReadonlySet<string> = new Set(DISMISSALS.map(fold));
/** "No, go back" */
export const startsWithNo = (name: string): boolean =>
  NO.has(/^[\p{L}\p{M}]+/u.exec(name)?.[0] ?? "");

/** What a plain yes answers where no dialog encloses it: a question whether the user is sure, or what stands over "Yes" and "No". */
export function questionBeside({
  texts,
  headings,
  beside,
  fields,
  isChat,
}: Surroundings): { text: string; isSure: boolean } | null {
  if (isChat) return null;
  const sure = [...headings, ...texts].find((text) => SURE.test(text));
  if (sure !== undefined) return { text: sure, isSure: true };
  const isAnswer = beside.some(
    (name) => startsWithNo(name) || REFUSALS.has(name) || LATER_RE.test(name),
  );
  return isAnswer && fields.length === 0 ? { text: texts.join(" "), isSure: false } : null;
}

/** They put off. */
const LATER_RE =
  /(?<!\p{L})(?:later|später|plus tard|más tarde|più tardi|mais tarde|बाद में)(?![\p{L}\p{M}])|後で|あとで|稍后|稍後|나중에/u;
