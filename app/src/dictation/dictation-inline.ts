/**
 * NAME     dictation-inline: folds spoken punctuation inside an utterance
 * PURPOSE  "hello comma world period" is typed as "hello, world." without a model call.
 * SCOPE    segmentInline, INLINE.
 * NOTES    Only unambiguous triggers fold. A trigger that carries its own punctuation ("period.") stays a word.
 */
import { COMMANDS, type CommandRow } from "./dictation-commands.ts";
import { fitWords } from "./fit-words.ts";

/** Marks that attach to the preceding word. */
const ATTACH_LEFT = [".", ",", "?", "!", ":", ";", "…"];
const MAX_PHRASE = 3;
/** How many words may describe a noun, with its determiner. */
const MAX_DESCRIPTION = 6;

const setOf = (list: string): ReadonlySet<string> => new Set(list.split(/\s+/));
/** No clause ends with one of these, so what follows is a noun: "the period", "our new line". */
const BEFORE_NOUN = setOf("the an our their my your every each another");
const DETERMINERS = setOf(
  "a an the this that my your his her its our their each every same some any",
);
const ADJECTIVES = setOf(
  "long short brief big huge small first last final next whole entire same given busy quiet",
);
/**
 * After a determiner, these describe a period of time, and end no sentence: "a difficult period". "I have a cold" and
 * "you're the best" do.
 */
const PERIOD_ADJECTIVES = setOf(
  `longer shorter earlier later early late previous current prior recent subsequent intervening initial particular
  specific certain fixed indefinite reasonable considerable significant historic historical prehistoric modern classical
  romantic roman medieval former good bad great happy sad hard tough difficult rough stressful painful peaceful critical
  crucial important interesting exciting productive active uncertain dry wet rainy warm`,
);
/** "A prolonged period", "a dangerous period". Often nouns: "a hundred", "see the attached". */
const ADJECTIVE_RE =
  /^(?!(?:hundred|hatred|attached|enclosed|undersigned|deceased|injured|wounded|accused|(?:un)?employed|unexpected|seaweed|couscous)$)(?:.{4,}ed|.{3,}ous)$/;
const INTENSIFIER_RE = /^(?:very|more|less|rather|quite|pretty|really|so|too|.{4,}ly)$/;
/** "A three month period", "24-hour". "It took one hour" ends a sentence. */
const SPAN_RE =
  /^(?:\d+|two|three|four|five|six|seven|eight|nine|ten|twelve|fourteen|fifteen|twenty|thirty|forty|sixty|ninety)[ -](?:minute|hour|day|night|week|month|quarter|year)$/;
const COMPOUNDS = setOf(
  `trial grace notice probation probationary waiting test billing payment warranty holiday cooling-off cooling cancellation
  transition transitional incubation gestation menstrual prenatal neonatal postnatal postpartum accounting reporting
  rental retention lock-in postwar interwar jurassic triassic cretaceous permian devonian cambrian silurian
  carboniferous tertiary quaternary tudor victorian edwardian elizabethan georgian colonial ottoman mughal baroque
  renaissance irritable spastic sigmoid transverse ascending descending inverted oxford serial during throughout within`,
);
const COMPOUND_ENDS = setOf(
  `of cancer surgery screening polyp polyps disease drama manager managers pains cramps tracker costume costumes
  furniture features properties piece pieces instruments products`,
);
/** "In that period we lived in Leeds." */
const OPENS_PHRASE = setOf("in over during at for within throughout");
/** "All the time", "one at a time" and "what's the time" end a clause. */
const BEFORE_THE_TIME = setOf("all at by of upon what's have had got");
const BEFORE_PAY = setOf("the a this last next each every per current previous");
/** "She missed her period." "I told her" may end a clause. */
const HAS_HER = setOf("miss missed missing get gets got getting has had having started on in");
const PRONOUNS = setOf("you i we they he she it there");
/** At the start of a sentence, these would ask a question: "Can you call?" */
const VERBS = setOf(
  "is isn't are was wasn't were has had will would can ends ended starts started begins began lasts lasted expires expired runs applies matters",
);
/** Before these, "a" is a letter, and a line break is meant: "option a, new line". */
const LETTERED = setOf(
  "option plan part section answer choice grade group team type class point step item question vitamin hepatitis appendix exhibit figure side room row letter version building block flat gate unit category tier an",
);
/** "We plan a new line for men". */
const AFTER_NEW_LINE = setOf(
  "to in for at on here from with that which between under after before",
);

/** Maps each spoken phrase to its replacement. */
export const INLINE: ReadonlyMap<string, string> = new Map(
  COMMANDS.flatMap((row) => {
    const typed = row.isForeign ? null : foldOf(row);
    return typed ? row.triggers.map((said): [string, string] => [said, typed]) : [];
  }),
);

function foldOf(row: CommandRow): string | null {
  if (row.action === "newline") return "\n";
  if (row.action === "new-paragraph") return "\n\n";
  return row.action === "insert-char" && ATTACH_LEFT.includes(row.char) ? row.char : null;
}

export function segmentInline(raw: string): string {
  const said = raw.split(/\s+/).filter(Boolean);
  const words = withoutLastStop(said);
  let text = "";
  let hasMark = false;
  for (let at = 0; at < words.length;) {
    const fold = foldAt(words, at);
    if (fold && !isNoun(words, at, fold)) {
      // "Are you coming, question mark."
      const fitted = fitWords(fold.typed, { before: text, after: "", isAfterDictated: true });
      text = text.slice(0, text.length - fitted.erase) + fitted.text;
      hasMark = true;
      at += fold.length;
    } else {
      // Keep the whole phrase, or the "colon" of "a semi colon" would fold on its own.
      const kept = words.slice(at, at + (fold?.length ?? 1));
      text += (text === "" || text.endsWith("\n") ? "" : " ") + kept.join(" ");
      at += kept.length;
      if (at === words.length && words !== said) text += said.at(-1)?.at(-1) ?? ""; // a noun after all
    }
  }
  return hasMark ? text : raw;
}

/** Removes the recogniser's own mark from "how are you question mark." */
function withoutLastStop(said: readonly string[]): readonly string[] {
  const last = said.at(-1) ?? "";
  const words = [...said.slice(0, -1), last.slice(0, -1)];
  const names = Array.from({ length: MAX_PHRASE }, (_, i) => words.slice(-1 - i).join(" "));
  // Only the model can tell a last "period" from the noun.
  const isMark = names.some((name) => !isPeriod(name) && INLINE.has(name.toLowerCase()));
  return /[.?!]$/.test(last) && isMark ? words : said;
}

/** "A trial period of two weeks" is typed as it is said. */
function isNoun(said: readonly string[], at: number, { typed, length }: Fold): boolean {
  const [third = "", second = "", before = ""] = [3, 2, 1].map((back) =>
    (said[at - back] ?? "").toLowerCase(),
  );
  const after = (said[at + length] ?? "").toLowerCase().replace(/[.,!?:;…]+$/, "");
  const isMark = ATTACH_LEFT.includes(typed);
  const mayBeTime = isPeriod(said[at] ?? "");
  // A recogniser that punctuates begins the next sentence with a capital.
  const isPunctuated = /[.?!…]$/.test(said.at(-1) ?? "");
  if (mayBeTime && isPunctuated && !/^(?!I\b)\p{Lu}/u.test(said[at + length] ?? "")) return true;
  if (BEFORE_NOUN.has(before) || COMPOUND_ENDS.has(after)) return true;
  if (before === "a")
    return isMark || !LETTERED.has(second) || VERBS.has(after) || AFTER_NEW_LINE.has(after);
  if (!isMark) return false;
  // Two marks in a row: "in this period comma".
  if (mayBeTime && ATTACH_LEFT.includes(foldAt(said, at + length)?.typed ?? "")) return true;
  if (COMPOUNDS.has(before) || (DETERMINERS.has(second) && ADJECTIVES.has(before))) return true;
  if (DETERMINERS.has(before) && COMPOUNDS.has(second)) return true; // "during that period"
  if (mayBeTime && isTime(said.slice(Math.max(0, at - MAX_DESCRIPTION), at))) return true;
  if (before === "her" && HAS_HER.has(second)) return true;
  const asks = PRONOUNS.has((said[at + length + 1] ?? "").toLowerCase());
  return VERBS.has(after) && !asks && [third, second, before].some((word) => DETERMINERS.has(word));
}

const isPeriod = (said: string): boolean => said.toLowerCase() === "period";

/** True if the words before "period" make it a time: "a very stressful", "three month", "the last pay". */
function isTime(before: readonly string[]): boolean {
  const words = before.map((word) => word.toLowerCase());
  const [third = "", second = "", last = ""] = [words.at(-3), words.at(-2), words.at(-1)];
  if (SPAN_RE.test(last) || SPAN_RE.test(`${second} ${last}`)) return true;
  if (last === "and" || last === "or") return true;
  if (last === "pay") return BEFORE_PAY.has(second);
  if (last === "time") return isTimeSpan(words);
  if (last === "second" || last === "third") return third === "in" && second === "the";
  if (last === "this" || last === "that") return words.length === 2 && OPENS_PHRASE.has(second);
  const describes = (word: string) => PERIOD_ADJECTIVES.has(word) || ADJECTIVE_RE.test(word);
  const opening = words.findLastIndex((word) => !describes(word) && !INTENSIFIER_RE.test(word));
  return describes(last) && DETERMINERS.has(words[opening] ?? "");
}

/** "Over the same time", "a time". "At the same time", "I need some time" and "every time" end a clause. */
function isTimeSpan(words: readonly string[]): boolean {
  const [fourth = "", third = "", second = ""] = [words.at(-4), words.at(-3), words.at(-2)];
  if (second === "same") return fourth !== "at";
  if (second === "this" || second === "that") return OPENS_PHRASE.has(third) && third !== "at";
  return (second === "a" || second === "the") && !BEFORE_THE_TIME.has(third);
}

interface Fold {
  typed: string;
  length: number;
}

/** Returns the longest phrase that folds at this position. */
function foldAt(words: readonly string[], at: number): Fold | null {
  for (let length = Math.min(MAX_PHRASE, words.length - at); length > 0; length--) {
    const said = words
      .slice(at, at + length)
      .join(" ")
      .toLowerCase();
    const typed = INLINE.get(said);
    if (typed) return { typed, length };
  }
  return null;
}
