/**
 * NAME     named-calls: finds the calls that a question names
 * PURPOSE  Calls are confidential, so one goes along only with a question that means it.
 * SCOPE    namedCalls and keysOf, for the index of calls; pure
 * NOTES    The platform knows the words for days in each of Moxel's languages.
 */
import { tokenize } from "#main/knowledge/retrieval/index.ts";
import { isUnspaced, segmentWords } from "#main/shared/count-words.ts";
import { simplified } from "#main/shared/said-words/simplified.ts";
import { folded, LANGUAGES } from "#main/shared/said-words/small-words.ts";
import { saysOfText } from "#main/shared/said-words/text-words.ts";
import { dayOf } from "./sessions.ts";

export interface NamedCall {
  readonly createdAt: string;
  /** Of the names of those who spoke, as `keysOf` gives them. */
  readonly people: readonly string[];
  readonly title: readonly string[];
}

const DAY_MS = 24 * 60 * 60_000;
const WEEK_DAYS = 7;

interface Among<Call> {
  /** The latest first. */
  readonly calls: readonly Call[];
  readonly now: number;
  /** A later call than these goes along anyway, and is the one that "in the meeting" means. */
  readonly isLatestGiven: boolean;
}

/** A name or a word of a title stands for the latest call that has it, and "in the meeting" for the latest of all. */
export function namedCalls<Call extends NamedCall>(
  question: string,
  { calls, now, isLatestGiven }: Among<Call>,
): readonly Call[] {
  const days = daysIn(question, now);
  const named = new Set([
    ...namesIn(question).flatMap((isNamed) => calls.find(isNamed) ?? []),
    ...calls.filter(({ createdAt }) => days.includes(dayOf(createdAt))),
  ]);
  if (named.size > 0 || isLatestGiven || !saysOfText("call", question)) return [...named];
  return calls.slice(0, 1);
}

const wordsOf = (text: string): string[] => segmentWords(text).map(({ segment }) => segment);
/** "Will" is a name, and no term of a search. */
const keyOf = (word: string): string =>
  tokenize(word).join(" ") || word.toLowerCase().replace(/['’]s$/, "");
export const keysOf = (text: string): string[] => wordsOf(text).map(keyOf);

/** Japanese and Chinese have no capitals. */
const NAME_RE = /^(?:\p{Lu}|[ld]['’]|[\p{Script=Han}\p{Script=Katakana}ー]{2,}$)/u;
/** "Launch", "Q3" and "予算", but not "new" and "für". */
const TITLE_WORD_RE = /^(?:.{4,}|[\p{Lu}\p{N}]{2,}|\p{Script=Han}{2,})$/u;
const ARTICLE_RE = /^(?:the|our|my|el|l[aeo]s?|du|des|il|gli|della?|da|o)$/i;

/**
 * Names and titles hold ordinary words, too: "Mark this", "How do I update Chrome?" So a word counts only if it is written as
 * a name or, in a title, stands behind an article. Where the user types no capitals, any word may be a person's name.
 */
function namesIn(question: string): ((call: NamedCall) => boolean)[] {
  const hasCapitals = question !== question.toLowerCase();
  return wordsOf(question).map((word, at, words) => {
    const key = keyOf(word);
    const isName = NAME_RE.test(word) && (at > 0 || /^\P{Lu}|['’]s$/u.test(word));
    const isPerson = isName || (!hasCapitals && tokenize(word).length > 0);
    const hasArticle = words.slice(Math.max(0, at - 2), at).some((one) => ARTICLE_RE.test(one));
    const isThing = TITLE_WORD_RE.test(word) && (isName || hasArticle);
    return ({ people, title }) =>
      (isPerson && people.includes(key)) || (isThing && title.includes(key));
  });
}

/** French "hier" is German for "here". Only French has one of these in the past. */
const FRENCH_PAST_RE = / (?:ai|as?|avons|avez|ont|est|d) /;

/** The days that the question names, as `dayOf` gives them, back to the Monday of last week. */
function daysIn(question: string, now: number): string[] {
  const words = ` ${plain(question)} `;
  const said = FRENCH_PAST_RE.test(words) ? words : words.replace(" hier ", " ");
  const isSaid = (phrase: string) => said.includes(isUnspaced(phrase) ? phrase : ` ${phrase} `);
  const dayBefore = (back: number) => dayOf(new Date(now - back * DAY_MS).toISOString());
  const sinceMonday = (new Date(dayBefore(0)).getUTCDay() + 6) % WEEK_DAYS;
  return Array.from({ length: sinceMonday + WEEK_DAYS + 1 }, (_, back) => back)
    .filter((back) => phrasesFor(back, dayBefore(back), back > sinceMonday).some(isSaid))
    .map(dayBefore);
}

let formats: { relative: Intl.RelativeTimeFormat; weekday: Intl.DateTimeFormat }[] | null = null;

function phrasesFor(back: number, day: string, isLastWeek: boolean): string[] {
  formats ??= Object.keys(LANGUAGES).map((language) => ({
    relative: new Intl.RelativeTimeFormat(language, { numeric: "auto" }),
    weekday: new Intl.DateTimeFormat(language, { weekday: "long", timeZone: "UTC" }),
  }));
  return formats
    .flatMap(({ relative, weekday }) => [
      relative.format(-back, "day"),
      ...(back <= WEEK_DAYS ? [weekday.format(new Date(day))] : []),
      ...(isLastWeek ? [relative.format(-1, "week")] : []),
    ])
    .map(plain);
}

/** People also say "letzter Woche", "na segunda", "月曜" and "周一". */
const plain = (text: string): string =>
  simplified(folded(text))
    .replace(/'s(?= |$)|(?<=letzte)[nr]|(?<=曜)日/gu, "")
    .replace(/(\S+) feira/g, "na $1")
    .replace(/星期|週/g, "周");
