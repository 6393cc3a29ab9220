/**
 * NAME     binding-acts: recognises acts that bind the user by what is done and to what
 * PURPOSE  "Cancel" closes a dialog, and "Cancel appointment" ends one. No list of buttons could tell them apart.
 * SCOPE    Exports bindingAct and paidAct, endsOnly for a label that leaves its object to the page, isAct, isLabel and LOOKS.
 * NOTES    The words are in the effect lexicon, by kind of act. All input is folded.
 */
import * as words from "../effect-lexicon/binding-words.ts";
import { MORE_CREDENTIALS, NOT_COMMITTING } from "../effect-lexicon/index.ts";
import { EXPLAINS_RE } from "./effect-lists.ts";
import type { Effect, EffectReading } from "./effects.ts";
import { isGeneric, isListWord, isPointingWord } from "./money-name.ts";
import { JOINING_WORDS, matcher } from "./phrases.ts";
import type { PhraseMatch, PhraseMatcher } from "./phrases.ts";

type Words = readonly string[];

/** What each act does to its objects. The first that is found counts. */
const KIND_WORDS: readonly (readonly [effect: Effect, acts: Words, objects: Words])[] = [
  ["del", [...words.ENDS_ALONE, ...words.ENDS], [...words.HELD, ...words.GROUPS]],
  ["agree", words.EXTENDS, words.HELD],
  ["out", words.REFUSES, [...words.HELD, ...words.RIGHTS]],
  ["del", words.HALTS, words.RUNNING],
  ["del", words.EMPTIES, words.TALKS],
  ["grant", words.RESETS, ["password", "passcode", ...MORE_CREDENTIALS]],
  ["grant", words.ADMITS, words.RIGHTS],
  ["del", words.REMOVES, words.RIGHTS],
  ["out", words.OFFERS, words.ADVERTS],
  ["agree", words.ENTERS, words.ENTERED],
  ["agree", words.CONFIRMS, words.HELD],
  ["agree", words.SIGNS, words.PAPERS],
  ["grant", words.HANDS_OVER, words.CONTROL],
];
const KINDS = KIND_WORDS.map(([effect, acts, objects]) => ({
  effect,
  acts: matcher(acts),
  objects: matcher(objects),
}));
const PAID = [
  { acts: matcher(words.PAYS), objects: matcher(words.SUMS) },
  { acts: matcher(words.HAILS), objects: matcher(words.RIDES) },
  { acts: matcher(words.SETTLES), objects: matcher(words.BILLS) },
];
const REFUNDS = matcher(words.REFUNDS);

/** "Close" and "change" look at nothing: "Close ticket", "Change role" */
export const LOOKS = matcher(
  NOT_COMMITTING.filter(
    (word) => ![...words.HALTS, ...words.ADMITS, "no", "without"].includes(word),
  ),
);

/** Most texts have no such act, which one search tells. */
const ANY_ACT = matcher(
  ...KIND_WORDS.map(([, acts]) => acts),
  words.BLOCKS,
  words.CALLS,
  words.JOINS_ALONE,
  words.REPORTS,
);
const PAYING = matcher(words.PAYS, words.SETTLES, words.HAILS, words.TAKES);
/** True for a word such as "Donner", which names an act and nothing else. */
export const isAct = (name: string): boolean =>
  [ANY_ACT, PAYING].some((acts) => acts.exec(name)?.text === name);
const JOINS_ALONE = matcher(words.JOINS_ALONE);
const ENDS_ALONE = matcher(words.ENDS_ALONE);
const ENDS = matcher(words.ENDS_ALONE, words.ENDS);
const BLOCKS = matcher(words.BLOCKS);
const CALLS = matcher(words.CALLS);
const REPORTS = matcher(words.REPORTS);

/** Returns the act of a label that says no more: "Yes, cancel". */
export const endsOnly = (label: string): string | null =>
  (isLabel(label) && saysAll(label, ENDS)?.text) || null;

/** A longer text is a sentence, which may tell of an act or explain it. */
const LABEL_WORDS = 5;
const LABEL_LETTERS = 40;

export const isLabel = (text: string): boolean =>
  text.length <= LABEL_LETTERS && text.split(" ").length <= LABEL_WORDS;

/** "Start huddle in project-atlas" */
const CALLED_RE = / (?:in|with|mit|avec|con|com) .+$/u;

/** What has happened, and how to do it: "Order cancelled", "Vertrag kündigen: So geht's" */
const TELLS_RE =
  /已|(?:しました|されました|されています|できません|済み?)。?$|失敗|失败|成功|(?<!\p{L})(?:so (?:geht|funktioniert)|how to|comment faire|así funciona|come fare|como fazer)(?!\p{L})|कैसे|どうやって|怎么|如何|怎麼/u;

/** Finds an act together with its object, or one that says everything by itself. */
export function bindingAct(text: string): EffectReading | null {
  if (!ANY_ACT.test(text) || TELLS_RE.test(text) || EXPLAINS_RE.test(text)) return null;
  // "Abrir mão" gives up, and opens nothing.
  if (LOOKS.exec(text)?.index === 0 && ENDS_ALONE.exec(text)?.index !== 0) return null;
  for (const { effect, acts, objects } of KINDS) {
    const word = actOn(text, acts, objects);
    if (word !== null) return { effect, word, byName: true };
  }
  if (!isLabel(text)) return null;
  if (saysAll(text.replace(CALLED_RE, ""), CALLS)) return { effect: "out", word: "call" };
  if (REPORTS.exec(text)?.text === text) return { effect: "out", word: "report", byName: true };
  const joined = saysAll(text, JOINS_ALONE);
  if (joined) return { effect: "agree", word: joined.text, byName: true };
  const ended = ENDS_ALONE.exec(text);
  if (ended) return { effect: "del", word: ended.text, byName: true };
  const blocked = saysAll(text, BLOCKS) ?? actsAgainstSomebody(text);
  return blocked && { effect: "del", word: blocked.text, byName: true };
}

/** "Report Robin", "Block Moss", "Moss blockieren", but not "Block quote" or "Code block" */
function actsAgainstSomebody(text: string): PhraseMatch | null {
  const reported = REPORTS_NAME_RE.exec(text);
  if (reported && !isListWord(reported[1] ?? "")) return { text, index: 0 };
  const act = BLOCKS.exec(text);
  if (!act || BLOCKED_THING_RE.test(text)) return null;
  const isLast = act.index + act.text.length === text.length && LAST_VERB_RE.test(act.text);
  return act.index === 0 || isLast ? act : null;
}
const REPORTS_NAME_RE =
  /^(?:report|signaler|denunciar a|reportar a|segnala) (?!problem|bug|issue|error|erreur|incident|fault|outage|feedback|card|view|guasto|anomalie|dégât|panne)([\p{L}\p{M}'-]+)$/u;
const BLOCKED_THING_RE =
  /(?<!\p{L})(?:quotes?|quotations?|elements?|styles?|code|lists?|editor|diagram|text|equation|letters?|format|settings|ads?|adverts?|cookies|pop-?ups?|trackers?|images?|calendar|time|schedule)(?!\p{L})/u;
const LAST_VERB_RE = /(?:ieren|करें|する)$/u;

/** Returns the words by which a label moves money: "Leave a tip", "Refund the customer". */
export function paidAct(label: string): string | null {
  if (!isLabel(label) || LOOKS.exec(label)?.index === 0 || TELLS_RE.test(label)) return null;
  for (const { acts, objects } of PAID) {
    const word = actOn(label, acts, objects);
    if (word !== null) return word;
  }
  const refund = REFUNDS.exec(label);
  const end = refund ? refund.index + refund.text.length : 0;
  const isCommand = refund?.index === 0 || end === label.length;
  return refund && isCommand && !isListWord(wordAfter(label, end)) ? refund.text : null;
}

/** Returns the words from the act to its object, in either order. */
function actOn(text: string, acts: PhraseMatcher, objects: PhraseMatcher): string | null {
  let things: PhraseMatch[] | null = null;
  // A page's text can be long, so each act is compared with what stands near it alone.
  let near = 0;
  for (const act of acts.all(text)) {
    things ??= [...objects.all(text)];
    while (near < things.length && endOf(things[near]) + MOST_BETWEEN < act.index) near += 1;
    for (let at = near; at < things.length; at += 1) {
      const object = things[at];
      if (!object || object.index > endOf(act) + MOST_BETWEEN) break;
      const [first, second] = act.index < object.index ? [act, object] : [object, act];
      const between = text.slice(endOf(first), second.index);
      if (second.index < endOf(first) || !joins(between, first === act)) continue;
      if (!isListWord(wordAfter(text, endOf(second))))
        return text.slice(first.index, endOf(second));
    }
  }
  return null;
}

const endOf = (found: PhraseMatch | undefined): number =>
  found ? found.index + found.text.length : 0;

const wordAfter = (text: string, end: number): string =>
  /^[ -]+([\p{L}\p{M}]+)/u.exec(text.slice(end))?.[1] ?? "";

const MOST_BETWEEN = 24;
const MOST_WORDS_BETWEEN = 3;

/** "Cancel all 3 items", "Leave from this group". "Cancel search for orders" has another object. */
function joins(between: string, isActFirst: boolean): boolean {
  if (between.length > MOST_BETWEEN || /[.,;:!?()|–—]/u.test(between)) return false;
  const passed = between.split(/[\s'-]+/u).filter(Boolean);
  if (!isActFirst) return passed.length <= MOST_WORDS_BETWEEN;
  const rest = passed.slice(passed.findIndex((word) => !JOINING_WORDS.has(word)));
  return (
    passed.every((word) => JOINING_WORDS.has(word)) ||
    (rest.length < MOST_WORDS_BETWEEN && !rest.some((word) => JOINING_WORDS.has(word)))
  );
}

/** Returns the act if the label says no more than it: "Yes, cancel", "Kündigung jetzt bestätigen". */
function saysAll(text: string, acts: PhraseMatcher): PhraseMatch | null {
  const act = acts.exec(text);
  if (!act || isListWord(wordAfter(text, act.index + act.text.length))) return null;
  const rest = `${text.slice(0, act.index)} ${text.slice(act.index + act.text.length)}`;
  const others = rest.split(/[\s,.;:!?…、()/|–—-]+/u).filter(Boolean);
  return others.every(
    (word) =>
      isPointingWord(word) || JOINING_WORDS.has(word) || isGeneric(word) || FILLER_RE.test(word),
  )
    ? act
    : null;
}

const FILLER_RE =
  /^(?:now|it|anyway|to|please|selected|start|with|jetzt|trotzdem|zu|auswahl|ausgewählte|maintenant|quand|même|ahora|ora|agora|nu|する|します|を|実行|하기|करें|अभी|\p{L})$/u;
