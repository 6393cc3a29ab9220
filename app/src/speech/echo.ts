/**
 * NAME     echo: drops the microphone's copy of what the loudspeakers played
 * PURPOSE  Without headphones the far side of a call is transcribed twice, the second time as the user.
 * SCOPE    EchoFilter, for the Notetaker.
 * NOTES    A copy has the letters of what the far side said at that time, in their order. A misheard word keeps most of
 *          them. All other words are the user's, also in the middle of a copied sentence.
 */
import { isUnspaced, joinSentences, segmentWords } from "#main/shared/count-words.ts";
import { HANGOVER_MS, type MeetingTurn, type Sentence } from "./engine/types.ts";

/** How far off a copy's times are: more in a long sentence, as the times of its words are estimates. */
const SAME = { ms: 500, share: 0.05 };
/** People who speak at the same time share shorter stretches by chance, such as "Good morning". */
const MIN_LETTERS = 14;
/** Only so many of its last letters make up for wrong ones: a long copy doesn't reach over a "Yes" to the next one. */
const END_LETTERS = 8;
/** Of a shorter sentence, or of what is left of one, this share must be a copy. */
const MIN_SHARE = 0.6;
/** What a misheard letter costs, in right letters. */
const COST = { wrong: 3, added: 2, missing: 1 };
/** Sentences of more than an hour: after an outage, each side catches up at its own pace. */
const MAX_RECENT = 2000;
const SENTENCE_END = /[.?!。？！।]/u;
const CUE = /[([][^)\]]*[)\]]/g;
const WORD = /[\p{L}\p{M}\p{N}']+/gu;

export type EchoTurn = Pick<
  MeetingTurn,
  "channel" | "text" | "startedAt" | "endedAt" | "sentences"
>;

interface Letter {
  letter: string;
  at: number;
  /** The place between two words of the text that is nearest to it. */
  cut: number;
}

/** Places of letters. */
interface Copy {
  from: number;
  textFrom: number;
  /** The right letters, less the cost of the others. */
  proof: number;
  /** The same for its end. */
  endProof: number;
}

export class EchoFilter {
  #recent: Sentence[] = [];
  /** A long stretch was a copy. With headphones, none ever is, and what both sides say at once is the user's own, too. */
  #hasLoudspeakers = false;

  /**
   * Returns whether the turn belongs in the transcript, and records a far-side turn. When only part of a
   * microphone turn is echo, the turn is cut to the user's own words, and starts with them.
   */
  keep(turn: EchoTurn): boolean {
    if (turn.channel === "them") {
      this.#recent = [...this.#recent, ...sentencesOf(turn)].slice(-MAX_RECENT);
      return true;
    }
    const said = sentencesOf(turn);
    const own = this.#ownSentences(said, turn);
    const [first] = own;
    if (!first) return false;
    if (own.length === said.length && own.every((one, at) => one === said[at])) return true;
    // A reply would otherwise stand before the sentence that it answers, whose echo it follows.
    turn.startedAt = Math.round(first.startedAt);
    turn.text = joinSentences(own.map(({ text }) => text));
    if (turn.sentences) turn.sentences = own;
    return true;
  }

  /** True when nothing of a microphone turn would be kept. Notices loudspeakers, but records no words. */
  isEcho(turn: EchoTurn): boolean {
    return this.#ownSentences(sentencesOf(turn), turn).length === 0;
  }

  #ownSentences(said: readonly Sentence[], turn: EchoTurn): Sentence[] {
    const slackMs = slackOf(turn);
    const far = this.#recent.filter(
      ({ startedAt, endedAt }) =>
        startedAt < turn.endedAt + slackMs && endedAt > turn.startedAt - slackMs,
    );
    const unheard = far.flatMap(lettersOf);
    return said.flatMap((one) => this.#ownParts(one, unheard));
  }

  /** Takes each copy's letters out of `unheard`: who repeats a word after its echo says it. */
  #ownParts(one: Sentence, unheard: Letter[]): Sentence[] {
    const letters = lettersOf(one);
    const copy = copiedStretch(letters, unheard, slackOf(one));
    const isLong = copy.proof >= MIN_LETTERS;
    this.#hasLoudspeakers ||= isLong;
    const isCopy = isLong || (this.#hasLoudspeakers && copy.proof > MIN_SHARE * letters.length);
    if (!isCopy) return [one];
    unheard.splice(copy.textFrom, copy.textTo - copy.textFrom);
    return [slice(one, 0, letters[copy.from]?.cut), slice(one, letters[copy.to]?.cut)].flatMap(
      (part) => (wordsIn(part.text).length > 0 ? this.#ownParts(part, unheard) : []),
    );
  }
}

function slackOf({ startedAt, endedAt }: Pick<Sentence, "startedAt" | "endedAt">): number {
  return SAME.ms + SAME.share * (endedAt - startedAt);
}

/** Returns the stretch of `letters` that is most surely a copy of a stretch of `text`. */
function copiedStretch(letters: readonly Letter[], text: readonly Letter[], slackMs: number) {
  let best = { from: 0, to: 0, textFrom: 0, textTo: 0, proof: 0 };
  /** For each letter of `text`, the best copy that ends with it. */
  let row: Copy[] = [];
  /** The first letter of `text` that was said late enough. */
  let first = 0;
  for (const [at, one] of letters.entries()) {
    const next: Copy[] = [];
    while (isBefore(text[first], one.at - slackMs)) first += 1;
    for (let place = first; isBefore(text[place], one.at + slackMs); place += 1) {
      const match = one.letter === text[place]?.letter ? 1 : -COST.wrong;
      let copy: Copy = { from: at, textFrom: place, proof: match, endProof: match };
      const extend = (before: Copy | undefined, change: number) => {
        if (!before || before.endProof + change <= 0 || before.proof + change <= copy.proof) return;
        const endProof = Math.min(before.endProof + change, END_LETTERS);
        copy = { ...before, proof: before.proof + change, endProof };
      };
      extend(row[place - 1], match);
      extend(row[place], -COST.added);
      extend(next[place - 1], -COST.missing);
      if (copy.proof <= 0) continue;
      next[place] = copy;
      if (copy.proof > best.proof) best = { ...copy, to: at + 1, textTo: place + 1 };
    }
    row = next;
  }
  return best;
}

function isBefore(letter: Letter | undefined, ms: number): boolean {
  return letter !== undefined && letter.at < ms;
}

function slice({ text, startedAt, endedAt }: Sentence, from = text.length, to = text.length) {
  const timeOf = (index: number) => startedAt + (index / text.length) * (endedAt - startedAt);
  return { text: text.slice(from, to).trim(), startedAt: timeOf(from), endedAt: timeOf(to) };
}

/** Without the recogniser's times, a turn's words are taken to be evenly spread over it. */
function sentencesOf({ channel, text, startedAt, endedAt, sentences }: EchoTurn) {
  return sentences ?? [{ text, startedAt, endedAt: endedAt - HANGOVER_MS[channel] }];
}

/** A space follows each word, and a full stop each sentence. */
function lettersOf({ text, startedAt, endedAt }: Sentence): Letter[] {
  const words = wordsIn(text);
  return words.flatMap(({ word, index }, at) => {
    const next = words[at + 1]?.index ?? text.length;
    const end = SENTENCE_END.test(text.slice(index + word.length, next)) ? "." : " ";
    const letters = Array.from(word.toLowerCase() + end);
    return letters.map((letter, place) => ({
      letter,
      at: startedAt + ((index + place) / text.length) * (endedAt - startedAt),
      cut: 2 * place <= letters.length ? index : next,
    }));
  });
}

/** Cues are blanked in place, so that each word's index holds for `text`. */
function wordsIn(text: string): { word: string; index: number }[] {
  const spoken = text.replace(CUE, (cue) => " ".repeat(cue.length));
  return [...spoken.matchAll(WORD)].flatMap(({ 0: word, index }) =>
    Array.from(word).some(isUnspaced) // "2026年の予算" is four words
      ? segmentWords(word).map((part) => ({ word: part.segment, index: index + part.index }))
      : { word, index },
  );
}
