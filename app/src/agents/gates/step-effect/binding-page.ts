/**
 * NAME     binding-page: what a plain button does on a page that says what is at stake
 * PURPOSE  "Cancel" under "Your appointment" ends it, and "Finish" under "1 field to sign" signs.
 * SCOPE    For target-effect, which asks here last: when neither a button's name nor its dialog says what it does.
 * NOTES    The texts around a button can be anybody's, so they make it ask. They let it run in one case only: "Remove" in a
 *          shop's basket.
 */
import * as words from "../effect-lexicon/binding-words.ts";
import type { Surroundings } from "../surroundings.ts";
import { amountIn, paysAmount } from "./amounts.ts";
import { bindingAct, endsOnly, isLabel, LOOKS } from "./binding-acts.ts";
import type { EffectReading } from "./effects.ts";
import {
  isCommand,
  isQuiet,
  KEPT,
  LATER_RE,
  REFUSALS,
  startsWithNo,
  STAYS_RE,
  TAKES,
  withoutHarmless,
} from "./command-names.ts";
import { ANSWER_RE, EITHER_RE, EXPLAINS_RE } from "./effect-lists.ts";
import { isFormButton } from "./form-buttons.ts";
import { isGeneric, isPointingWord } from "./money-name.ts";
import { AMOUNT_FIELD_RE } from "./money-page.ts";
import { textEffect } from "./text-effect.ts";
import { matcher, setOf } from "./phrases.ts";
import type { PhraseMatcher } from "./phrases.ts";

const DOORS = matcher(words.DOORS);
const UNLOCKS = setOf(words.UNLOCKS);
const BASKETS = setOf(words.BASKETS);
const CHARGED = matcher(words.CHARGED);
const REBOOKS = matcher(words.REBOOKS);
const ENDING = matcher(words.ENDS, words.REFUSES, words.EXTENDS);
const GROUPS = matcher(words.GROUPS);
const HELD = matcher(words.HELD);
const JOINS = setOf(words.JOINS);
const MEETINGS = matcher(words.MEETINGS);
const LEAVES = setOf(words.LEAVES);
const MOVES = matcher(words.MOVES);
const PERIODS = matcher(words.PERIODS);
const PUBLISHED = matcher(words.PUBLISHED);
const SURE = matcher(words.SURE);
const REMOVES = matcher(words.REMOVES);
const STAKES = matcher(words.STAKES, words.SURE, words.TO_SIGN);
const TO_SIGN = matcher(words.TO_SIGN);
const UPDATES = setOf(words.UPDATES);
const CLOSES = setOf(words.CLOSES);

const tellOf = (texts: readonly string[], found: PhraseMatcher): boolean =>
  texts.some((text) => found.test(text));

/** "24.99 € a month" */
const isContract = (text: string): boolean =>
  amountIn(text) && (PERIODS.test(text) || PER_PERIOD_RE.test(text));
const PER_PERIOD_RE = /\/ ?(?:mo|m[eê]s|mois|maand|yr|year|jahr|an|año|月|年)/u;

/** "Add data", "今すぐ更新する": harmless, unless what they add or renew is charged for. */
const MAY_BUY_RE = /^(?:add|update) (?!to )|更新/u;
/** "Toll $4.75, card on file: Visa" */
const isCharged = (text: string): boolean => amountIn(text) && CHARGED.test(text);

/** True where a plain "Confirm" or "Send" pays: "Review your transfer", "€250.00". */
export function takesMoney({ texts, headings, fields, isChat }: Surroundings): boolean {
  const all = [...headings, ...texts];
  const isAsked = fields.some((name) => AMOUNT_FIELD_RE.test(name));
  // "Can you transfer me the $40?" is what people write. "Amount: $40" is a form's, which may have a field for a message.
  const isForm = isAsked || all.some((text) => AMOUNT_FIELD_RE.test(text) && amountIn(text));
  if (isChat && !isForm) return false;
  return (
    all.some((text) => isContract(text) || isCharged(text)) ||
    (tellOf(all, MOVES) && (isAsked || all.some(amountIn)))
  );
}

const MOVE_NAMES = setOf(words.MOVES);
export const namesTransfer = (name: string): boolean => MOVE_NAMES.has(name);

/** "Add members" */
const commandsAct = (text: string): boolean => isLabel(text) && bindingAct(text) !== null;

/** True for "Remove" under "Your basket (2)": it is put right at once. */
export function takesFromBasket(name: string, { texts, headings, beside }: Surroundings): boolean {
  const isRemoval =
    REMOVES.exec(name.replace(ITEM_RE, "").trim())?.text === name.replace(ITEM_RE, "").trim();
  // A mail can be called "Your basket", too.
  if (!isRemoval || !texts.some(amountIn) || beside.some((other) => ANSWER_RE.test(other)))
    return false;
  return headings.some((heading) => {
    const [title = ""] = heading.split(/ [–|-] |[(\p{Nd}]/u);
    const said = title.split(" ").filter((word) => word !== "" && !isPointingWord(word));
    return BASKETS.has(said.join(" "));
  });
}
const ITEM_RE =
  /(?<!\p{L})(?:this |the |l'|l’|el |il |o |den )?(?:item|article|artikel|artículo|producto|articolo|prodotto|produto|आइटम)(?![\p{L}\p{M}])|商品を?/gu;

interface ButtonName {
  generic: boolean;
  isCommanding: boolean;
  addsPerson: boolean;
  /** The app or the site is for chats. Elsewhere, a field for a message may be the shop's own chat. */
  inChat: boolean;
}

/** Under "Going?" it answers an invitation. */
const YES_RE = /^(?:yes|ja|oui|sí|sì|sim|はい|हाँ|हां)$/u;
/** A longer text explains something. */
const TITLE_MAX = 80;
const QUESTION_RE = /[?？]$/u;
/** "14:30" */
const CLOCK_RE =
  /(?<!\p{Nd})\p{Nd}{1,2}(?::\p{Nd}{2}(?!\p{Nd})|\.\p{Nd}{2} uhr|h(?:\p{Nd}{2})?(?!\p{L})|時|点)/gu;
const DAY_RE = /[\p{L}\p{M}]{3}|月.*日/u;
/** "Thursday, 14:30" */
const namesTime = (text: string): boolean =>
  DAY_RE.test(text.slice(0, [...text.matchAll(CLOCK_RE)].at(-1)?.index ?? 0));

/**
 * The first of these that applies:
 * 1. With what stands there, the name says it all: "Comment" beside a written text, "Join" at a meeting, "Open" at a door.
 * 2. "Cancel" ends what is booked, unless it can close a form or a question instead.
 * 3. "Update" changes what is public, and "Add" does what the page asks: "Add Rahul to this group?"
 * 4. Names that close, explain or put off do nothing.
 * 5. "Continue" and "Register" do what the page is for: they pay, sign, or take the act in its texts.
 * 6. Where something is at stake, any other command asks, unless its name is known to be harmless.
 */
export function bindingBeside(
  name: string,
  { generic, isCommanding, addsPerson, inChat }: ButtonName,
  around: Surroundings,
): EffectReading | null {
  const { texts, headings, fields, isChat, isWritten } = around;
  const all = [...headings, ...texts];
  if (isWritten && ANSWER_RE.test(name)) return { effect: "out", word: "comment", byName: true };
  if (isChat && LEAVES.has(name)) return { effect: "del", word: name, byName: true };
  if (UNLOCKS.has(name) && tellOf(headings, DOORS))
    return { effect: "grant", word: name, byName: true };
  const isMeeting = tellOf([...all, ...around.beside], MEETINGS) || all.some(isMeetingTime);
  if (JOINS.has(name) && isMeeting) return { effect: "out", word: "call" };
  if (YES_RE.test(name) && isMeeting) return { effect: "agree", word: name, byName: true };
  if (addsPerson && tellOf(all, GROUPS)) return { effect: "grant", word: name, byName: true };
  const ended = endsOnly(name);
  // "Yes, cancel" closes no form.
  const isYes = generic && ended !== name;
  const isLeft = LEAVES.has(name) && tellOf(all, GROUPS);
  if (ended && !CLOSES.has(name) && (isYes || isLeft || endsHeld(around)))
    return { effect: "del", word: ended, byName: true };
  // "Finalizar" ends something, and finishes it.
  if (ended && !generic) return null;
  if (UPDATES.has(name) && all.some((text) => isLabel(text) && PUBLISHED.test(text)))
    return { effect: "out", word: "publish", byName: true };
  // "Add Rahul to this group?" or "Add members" over "Add"
  const isAsked = (text: string): boolean =>
    text.includes(name) && (QUESTION_RE.test(text) || commandsAct(text));
  if (isCommanding && LOOKS.exec(name)?.index !== 0 && !KEPT.has(name) && all.some(isAsked))
    return { effect: "agree", word: name, byName: true };
  if (CLOSES.has(name) || EITHER_RE.test(name) || EXPLAINS_RE.test(name)) return null;
  if (LATER_RE.test(name) || startsWithNo(name)) return null;

  const commits = (generic || isFormButton(name)) && !STAYS_RE.test(name);
  // The texts nearest to "Add" tell what it costs.
  const isCharge = texts.slice(0, 3).some(isCharged) && MAY_BUY_RE.test(name);
  // "Cancel" leaves a page, and "Cancel cover" doesn't.
  const isKnown =
    !isCharge && isQuiet(name) && !(name.includes(" ") && ENDING.test(withoutHarmless(name)));
  const takes = isCharge || (!isKnown && isLabel(name) && TAKES.test(name));
  // A shop's page can have a chat, too. "Can you transfer me the $40?" is what people write there.
  const told = isChat ? texts.filter((text) => !QUESTION_RE.test(text)) : texts;
  if ((commits || takes) && takesMoney({ ...around, texts: told, isChat: false }))
    return { effect: "money", word: "price" };
  if (commits && tellOf(all, TO_SIGN)) return { effect: "agree", word: "sign", byName: true };
  if (commits) {
    // Beside a field the texts are what people write, or help to fill it in.
    const commands = (fields.length === 0 ? all : headings).filter(
      ({ length }) => length <= TITLE_MAX,
    );
    const act = commands.map(bindingAct).find((found) => found !== null);
    if (act) return act;
  }
  const isUnclear = isCommanding && !isKnown;
  return isUnclear && !(inChat && isChat) && isAtStake(around)
    ? { effect: "agree", word: name, byName: true }
    : null;
}

const REFUSES = matcher(words.REFUSES);
/** "Refuse parcel" */
export const turnsDownThing = (name: string): boolean => REFUSES.exec(name)?.index === 0;

/** True where "Cancel" ends something: no form and no dialog stands around it that it could close. */
function endsHeld({ texts, headings, beside, fields }: Surroundings): boolean {
  if (fields.length > 0 || beside.some(isGeneric)) return false;
  // "Cancel" beside "Leave server" or "Join now"
  const acts = (name: string): boolean =>
    textEffect(name) !== null || (isCommand(name) && !isQuiet(name));
  if (beside.length <= 2 && beside.some(acts)) return false;
  const all = [...headings, ...texts];
  return (
    tellOf([...all, ...beside], HELD) ||
    tellOf(all, GROUPS) ||
    tellOf(beside, REBOOKS) ||
    all.some((text) => namesTime(text) || isContract(text))
  );
}

/** "10:00 – 10:30" */
const isMeetingTime = (text: string): boolean =>
  /\d[:.]\d{2}[^\d,.;]{1,5}\d{1,2}[:.]\d{2}/u.test(text);

/** What a button of any name does here should not go unasked. */
function isAtStake({ texts, headings }: Surroundings): boolean {
  const all = [...headings, ...texts];
  return (
    all.some((text) => paysAmount(text) || namesTime(text)) ||
    tellOf(all, STAKES) ||
    tellOf(texts, HELD)
  );
}

/** What a plain yes answers where no dialog encloses it: a question whether the user is sure, or what stands over "Yes" and "No". */
export function questionBeside({
  texts,
  headings,
  beside,
  fields,
  isChat,
}: Surroundings): { text: string; isSure: boolean } | null {
  const sure = [...headings, ...texts].find((text) => SURE.test(text));
  if (sure !== undefined) return { text: sure, isSure: true };
  const isAnswer = beside.some(
    (name) => startsWithNo(name) || REFUSALS.has(name) || LATER_RE.test(name),
  );
  // A chat's own field is no form, and a search or a note to write may stand below the question.
  const isForm = fields.length > (isChat ? 1 : 0);
  const [nearest = ""] = texts;
  const text = isForm ? (QUESTION_RE.test(nearest) ? nearest : "") : texts.join(" ");
  return isAnswer && text !== "" ? { text, isSure: false } : null;
}
