/**
 * NAME     clean-transcript: removes words that a recogniser made up
 * PURPOSE  Recognisers turn silence and noise into cues, stock phrases and loops, which nobody said.
 * SCOPE    cleanTranscript, the one clean-up of every recogniser and of text on its way to a field or the clipboard
 * NOTES    Short answers stay ("Yes.", "No."): a lone one is part of the record. People repeat themselves too, so a
 *          loop among other words does not cost those words. If somebody was speaking, all words are believed.
 */
import { isUnspaced } from "#main/shared/count-words.ts";

/** Whole texts, in lower case without punctuation. */
export const PHANTOM_PHRASES: ReadonlySet<string> = new Set([
  "thank you",
  "thanks",
  "you",
  "bye",
  "oh",
  "hmm",
  "uh",
  "um",
  "so",
  "thud",
  "sigh",
  "wow",
  "thank you very much",
  "thanks for watching",
  "see you next time",
  "goodbye",
  "good night",
  "please subscribe",
  "like and subscribe",
]);

/** People shout these twice: "Stop it now! Stop it now!" */
const URGENT_RE =
  /(?<![\p{L}\p{M}])(?:stop|don't|don’t|cancel|ruko|roko|रुको|रोको)(?![\p{L}\p{M}])/u;

const SHORTEST_RUN = 3;
/** A text with this many words outside its repetitions was really said. */
const MIN_REAL_WORDS = 3;
/** The same run three times or more, which nobody says. */
const STUCK_RUN = /(?<!\S)((?:\S+ ){3,20}?)\1{2,}/g;
/** The same with shorter runs, or with a phrase in a script without spaces. Of "Hahaha!", everything stays. */
const SAID_OVER_AND_OVER = /(?<!\S)((?:\S+ ){2,20}?)\1{2,}|([^\s\p{ASCII}]{4,}?)\2{2,}/gu;
const BEYOND_ASCII = /[^\P{L}a-z]|[^\P{N}0-9]/u;

/** Empty when nothing real remains. `hasVoice`: somebody was speaking, as opposed to noise. */
export function cleanTranscript(
  raw: string | null | undefined,
  hasVoice: () => boolean = () => false,
): string {
  let text = (raw ?? "")
    .split("\n")
    .map((line) => line.trim())
    .filter((line) => line && !/^(?:\[[^\]]*\]|\([^)]*\))$/.test(line))
    .join(" ")
    .replace(/\[[^\]]*\]/g, " ");
  for (let opening = leadingParen(text); opening; opening = leadingParen(text)) {
    text = text.slice(opening.length);
  }
  text = text.replace(/\s+/g, " ").trim();
  if (!isHallucination(text)) return `${text} `.replace(STUCK_RUN, "$1").trim();
  return /[\p{L}\p{N}]/u.test(text) && hasVoice()
    ? `${text} `.replace(SAID_OVER_AND_OVER, "$1$2").trim()
    : "";
}

/** The sound event that a text opens with, with the space around it. */
function leadingParen(text: string): string {
  const [whole = "", inner = ""] = /^\s*\(([^)]*)\)\s*/.exec(text) ?? [];
  return whole && isSoundEventParen(inner) ? whole : "";
}

/** "(coughs)", "(door closes)"; a name, a figure or a longer aside was really said. */
export function isSoundEventParen(inner: string): boolean {
  const text = inner.trim();
  return !text || (/^[a-z][a-z' ]*$/.test(text) && text.split(/\s+/).length <= 3);
}

export function isHallucination(text: string): boolean {
  const said = text.toLowerCase();
  const anyScript = BEYOND_ASCII.test(said);
  const words = anyScript
    ? wordsOf(said.replace(/[^\p{L}\p{M}\p{N}\s']/gu, " "))
    : plainWords(said);
  if (!words.length) return true;
  if (!anyScript && PHANTOM_PHRASES.has(words.join(" "))) return true;
  const looped = URGENT_RE.test(said) ? new Set<number>() : loopedWords(words);
  const real = words.filter(
    (word, at) =>
      !looped.has(at) && !(isUnspaced(word) ? isOnlyRepetition(word) : hasCharRepetition(word)),
  );
  // Such a word is a whole clause.
  if (real.some(isUnspaced)) return false;
  return real.length < Math.min(MIN_REAL_WORDS, words.length);
}

/** Returns the positions that lie in a run of three words or more that is said twice back to back. */
function loopedWords(words: readonly string[]): Set<number> {
  const looped = new Set<number>();
  for (let run = SHORTEST_RUN; run * 2 <= words.length; run += 1) {
    let same = 0;
    for (let at = 0; at + run < words.length; at += 1) {
      same = words[at] === words[at + run] ? same + 1 : 0;
      if (same < run) continue;
      for (let word = same === run ? at + 1 - run : at + run; word <= at + run; word += 1)
        looped.add(word);
    }
  }
  return looped;
}

/**
 * "hahaha": a chunk of two characters or more, three times from the start. Never a figure: "2020-2021" arrives here
 * as "20202021".
 */
export function hasCharRepetition(word: string): boolean {
  if (/\d/.test(word)) return false;
  for (let size = 2; size * 3 <= word.length; size += 1) {
    if (word.startsWith(word.slice(0, size).repeat(3))) return true;
  }
  return false;
}

/** Like hasCharRepetition, but something else may follow: "哈哈哈哈哈哈太好笑了". The last repetition may be cut short. */
function isOnlyRepetition(word: string): boolean {
  const [run = "", chunk = ""] = /^(.{2,}?)\1{2,}/u.exec(word) ?? [];
  return chunk.startsWith(word.slice(run.length));
}

const plainWords = (said: string): string[] => wordsOf(said.replace(/[^a-z0-9\s']/g, ""));

function wordsOf(text: string): string[] {
  return text.split(/\s+/).filter(Boolean);
}
