/**
 * NAME     named-calls: finds the calls that a question is about
 * PURPOSE  Calls are confidential, and their titles hold ordinary words: "Mark the error". So one sign is not enough.
 * SCOPE    callsFor, peopleKeysOf and titleKeysOf, for the index of calls; pure
 * NOTES    The platform knows the words for days in each of Moxel's languages.
 */
import { tokenize } from "#main/knowledge/retrieval/index.ts";
import { isUnspaced, segmentWords } from "#main/shared/count-words.ts";
import { simplified } from "#main/shared/said-words/simplified.ts";
import { folded, LANGUAGES } from "#main/shared/said-words/small-words.ts";
import { saysOfText } from "#main/shared/said-words/text-words.ts";
import { PARTICLES } from "./person-name.ts";
import { dayOf } from "./sessions.ts";

export interface NamedCall {
  readonly createdAt: string;
  /** As `peopleKeysOf` gives them for those who spoke. */
  readonly people: readonly string[];
  /** As `titleKeysOf` gives them. */
  readonly title: readonly string[];
}

const DAY_MS = 24 * 60 * 60_000;
const WEEK_DAYS = 7;
const LEAST_SIGNS = 2;
/** Ana was in many calls. */
const MAX_ALIKE = 3;

interface Among<Call> {
  /** The latest first. */
  readonly calls: readonly Call[];
  readonly now: number;
  /** A later call than these goes along anyway, and is the one that "in the meeting" means. */
  readonly isLatestGiven: boolean;
}

interface Found<Call> {
  /** The question means these. */
  readonly named: readonly Call[];
  /** An answer may stand in the words of these. */
  readonly possible: readonly Call[];
}

/** The signs are "the meeting", "did we decide", a day, a speaker, and words of a title, which count only beside another. */
export function callsFor<Call extends NamedCall>(
  question: string,
  { calls, now, isLatestGiven }: Among<Call>,
): Found<Call> {
  const words = new Set(keysOf(question));
  const days = daysIn(question, now);
  const talk = (["call", "talked"] as const).filter((kind) => saysOfText(kind, question)).length;
  const rated = calls.map((call) => {
    const isOfDay = days.includes(dayOf(call.createdAt));
    const besideTitle = Number(isOfDay) + Number(call.people.some((name) => words.has(name)));
    // "Jonas gets a raise" is titled with its speaker, and "Reply to Jonas" has only one sign.
    const isInTitle = (word: string) => words.has(word) && !call.people.includes(word);
    const signs = besideTitle + call.title.filter(isInTitle).length;
    const isPossible = besideTitle + talk > 0;
    const isNamed = isPossible && signs + talk >= LEAST_SIGNS && (signs > 0 || !isLatestGiven);
    return { call, isPossible, signs: isNamed ? signs : -1 };
  });
  const most = Math.max(0, ...rated.map(({ signs }) => signs));
  const named = rated.filter(({ signs }) => signs === most).map(({ call }) => call);
  return {
    named: days.length > 0 ? named : named.slice(0, most > 0 ? MAX_ALIKE : 1),
    possible: rated.filter(({ isPossible }) => isPossible).map(({ call }) => call),
  };
}

/** "Will" is a name, and no term of a search. */
const keyOf = (word: string): string =>
  tokenize(word).join(" ") || word.toLowerCase().replace(/['’]s$/, "");
const keysOf = (text: string): string[] => segmentWords(text).map(({ segment }) => keyOf(segment));

/** Without initials, and without the "von" and "der" of "Anna von der Heide". */
export const peopleKeysOf = (name: string): string[] =>
  name
    .split(" ")
    .filter((word, at) => at === 0 || !PARTICLES.has(word.toLowerCase()))
    .flatMap(keysOf)
    .filter((key) => !/^[a-z]$/.test(key));

/** "Launch", "Q3" and "予算", but not "new" and "für". */
const TITLE_WORD_RE = /^(?:.{4,}|[\p{Lu}\p{N}]{2,}|\p{Script=Han}{2,})$/u;

/** "Meeting" and "réunion" are in many titles, and tell no call from the others. */
let ofAnyCall: ReadonlySet<string> | null = null;

export function titleKeysOf(title: string): string[] {
  ofAnyCall ??= new Set(
    Object.values(LANGUAGES).flatMap((one) => ("call" in one ? keysOf(one.call) : [])),
  );
  const words = segmentWords(title).filter(({ segment }) => TITLE_WORD_RE.test(segment));
  const keys = words.map(({ segment }) => tokenize(segment).join(" "));
  return keys.filter((key) => key !== "" && !ofAnyCall?.has(key));
}

/** French "hier" is German for "here". Only French has one of these in the past. */
const FRENCH_PAST_RE = / (?:ai|as?|avons|avez|ont|est|d) /;

/** The days that the question names, as `dayOf` gives them, back to the Monday of last week. */
function daysIn(question: string, now: number): string[] {
  const asked = ` ${plain(question)} `;
  const said = FRENCH_PAST_RE.test(asked) ? asked : asked.replace(" hier ", " ");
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
