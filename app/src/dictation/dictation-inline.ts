/**
 * NAME     dictation-inline: folds spoken punctuation inside an utterance
 * PURPOSE  "hello comma world period" is typed as "hello, world." without a model call.
 * SCOPE    segmentInline, INLINE.
 * NOTES    Only unambiguous triggers fold. A trigger that carries its own punctuation ("period.") stays a word.
 */
import { toText } from "#main/shared/values.ts";
import { COMMANDS, type CommandRow } from "./dictation-commands.ts";

/** Marks that attach to the preceding word. */
const ATTACH_LEFT = [".", ",", "?", "!", ":", ";", "…"];
const MAX_PHRASE = 3;

const setOf = (list: string): ReadonlySet<string> => new Set(list.split(" "));
/** No clause ends with one of these, so what follows is a noun: "the period", "our new line". */
const BEFORE_NOUN = setOf("the an our their my your every each another");
const DETERMINERS = setOf("a an the this that my your his her its our their each every same");
const ADJECTIVES = setOf(
  "long short brief big small first second last final next whole entire same given busy quiet time",
);
const COMPOUNDS = setOf(
  "trial grace notice probation waiting test billing payment warranty holiday cooling-off oxford serial during throughout within",
);
const COMPOUND_ENDS = setOf("of cancer surgery screening polyp polyps drama manager managers");
/** At the start of a sentence, these would ask a question. */
const VERBS = setOf(
  "is isn't are was wasn't were has had will would can ends ended starts started begins began lasts lasted expires matters",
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
    const typed = foldOf(row);
    return typed ? row.triggers.map((said): [string, string] => [said, typed]) : [];
  }),
);

function foldOf(row: CommandRow): string | null {
  if (row.action === "newline") return "\n";
  if (row.action === "new-paragraph") return "\n\n";
  return row.action === "insert-char" && ATTACH_LEFT.includes(row.char) ? row.char : null;
}

export function segmentInline(raw: unknown): { text: string; hadInline: boolean } {
  const given = toText(raw);
  const words = typeof raw === "string" ? raw.split(/\s+/).filter(Boolean) : [];
  let text = "";
  let hadInline = false;
  for (let at = 0; at < words.length;) {
    const fold = foldAt(words, at);
    if (fold && !isNoun(words, at, fold)) {
      text = text.replace(/ +$/, "") + fold.typed;
      hadInline = true;
      at += fold.length;
    } else {
      // Keep the whole phrase, or the "colon" of "a semi colon" would fold on its own.
      const kept = words.slice(at, at + (fold?.length ?? 1));
      text += (text === "" || text.endsWith("\n") ? "" : " ") + kept.join(" ");
      at += kept.length;
    }
  }
  return hadInline ? { text, hadInline } : { text: given, hadInline };
}

/** "A trial period of two weeks" is typed as it is said. */
function isNoun(said: readonly string[], at: number, { typed, length }: Fold): boolean {
  const [third = "", second = "", before = ""] = [3, 2, 1].map((back) =>
    (said[at - back] ?? "").toLowerCase(),
  );
  const after = (said[at + length] ?? "").toLowerCase().replace(/[.,!?:;…]+$/, "");
  const isMark = ATTACH_LEFT.includes(typed);
  // A recogniser that punctuates begins the next sentence with a capital.
  const isPunctuated = /[.?!…]$/.test(said.at(-1) ?? "");
  if (typed === "." && isPunctuated && !/^(?!I\b)\p{Lu}/u.test(said[at + length] ?? ""))
    return true;
  if (BEFORE_NOUN.has(before) || COMPOUND_ENDS.has(after)) return true;
  if (before === "a")
    return isMark || !LETTERED.has(second) || VERBS.has(after) || AFTER_NEW_LINE.has(after);
  if (!isMark) return false;
  // Two marks in a row: "in this period comma".
  if (typed === "." && ATTACH_LEFT.includes(foldAt(said, at + length)?.typed ?? "")) return true;
  const isDescribed = DETERMINERS.has(second) && ADJECTIVES.has(before);
  if (isDescribed || COMPOUNDS.has(before)) return true;
  if (DETERMINERS.has(before) && COMPOUNDS.has(second)) return true; // "during that period"
  return VERBS.has(after) && [third, second, before].some((word) => DETERMINERS.has(word));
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
