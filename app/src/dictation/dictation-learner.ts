/**
 * NAME     dictation-learner: the user's learned vocabulary and snippets
 * PURPOSE  A name corrected twice is added to the vocabulary, and a snippet's trigger expands to its text.
 * SCOPE    DictationLearner. The composition root owns the instance and its file.
 * NOTES    Terms and triggers are user input: they are compared exactly and never used as patterns or property names.
 */
import { isRecord } from "#main/shared/values.ts";
import { wholeName } from "#page/lib/common/whole-name.ts";

/** Corrections until a term counts as learned. */
export const CORRECTION_THRESHOLD = 2;
export const MAX_LEARNED = 200;
export const MAX_SNIPPETS = 100;

/** Applies to terms and triggers. */
const MAX_TERM_LENGTH = 50;
const MAX_EXPANSION_LENGTH = 2000;

export interface LearnerRecord {
  learned: string[];
  /** Correction counts of terms that are not learned yet. */
  corrections: Record<string, number>;
  snippets: Record<string, string>;
}

export class DictationLearner {
  #learned = new Set<string>();
  #corrections = new Map<string, number>();
  #snippets = new Map<string, string>();

  get learnedTerms(): string[] {
    return [...this.#learned];
  }

  get snippets(): Map<string, string> {
    return new Map(this.#snippets);
  }

  /** Returns the terms to pass to recognisers as hints. */
  getVocabulary(): string[] {
    return [...this.#learned];
  }

  /** Learns spellings from a corrected text. */
  recordCorrection(raw: string, corrected: string): void {
    const before = raw.trim().toLowerCase();
    const after = corrected.trim();
    if (!before || !after || before === after.toLowerCase()) return;
    for (const word of after.split(/\s+/)) if (isTerm(word)) this.#count(word);
  }

  #count(term: string): void {
    if (this.#learned.has(term) || this.#learned.size >= MAX_LEARNED) return;
    const count = (this.#corrections.get(term) ?? 0) + 1;
    if (count < CORRECTION_THRESHOLD) {
      this.#corrections.set(term, count);
      return;
    }
    this.#corrections.delete(term);
    this.#learned.add(term);
  }

  /** Returns true if the term is in the vocabulary afterwards. */
  addLearnedTerm(term: string): boolean {
    const added = term.trim();
    if (!isWithin(added, MAX_TERM_LENGTH)) return false;
    if (this.#learned.has(added)) return true;
    if (this.#learned.size >= MAX_LEARNED) return false;
    this.#learned.add(added);
    return true;
  }

  removeLearnedTerm(term: string): boolean {
    return this.#learned.delete(term.trim());
  }

  addSnippet(trigger: string, expansion: string): boolean {
    const short = trigger.trim();
    const long = expansion.trim();
    if (!isWithin(short, MAX_TERM_LENGTH) || !isWithin(long, MAX_EXPANSION_LENGTH)) return false;
    if (!this.#snippets.has(short) && this.#snippets.size >= MAX_SNIPPETS) return false;
    this.#snippets.set(short, long);
    return true;
  }

  removeSnippet(trigger: string): boolean {
    return this.#snippets.delete(trigger.trim());
  }

  /** Finds the triggers as whole words in any case, in insertion order, also in the output of earlier ones. */
  expandSnippets(text: string): string {
    let expanded = text;
    for (const [trigger, expansion] of this.#snippets) {
      const said = new RegExp(wholeName(trigger, "i").source + stopAfter(expansion), "giu");
      expanded = expanded.replace(said, () => expansion);
    }
    return expanded;
  }

  toJSON(): LearnerRecord {
    return {
      learned: [...this.#learned],
      corrections: Object.fromEntries(this.#corrections),
      snippets: Object.fromEntries(this.#snippets),
    };
  }

  /** Loads the valid parts of a record. A missing or invalid part keeps the current value. */
  loadJSON(record: unknown): void {
    if (!isRecord(record)) return;
    const { learned, corrections, snippets } = record;
    if (Array.isArray(learned)) {
      this.#learned = new Set(learned.filter((it) => typeof it === "string").slice(0, MAX_LEARNED));
    }
    if (isRecord(corrections)) {
      this.#corrections = new Map(entriesOf(corrections, (it) => typeof it === "number"));
    }
    if (isRecord(snippets)) {
      // An empty trigger would match between any two characters.
      const sound = entriesOf(snippets, (it) => typeof it === "string").filter(([it]) => it);
      this.#snippets = new Map(sound.slice(0, MAX_SNIPPETS));
    }
  }
}

/** Matches the full stop of "My signature." that is to go: a sentence brings its own mark, and a signature has none. */
function stopAfter(expansion: string): string {
  if (/[.!?…]$/.test(expansion)) return "(?:\\.(?!\\S))?";
  return expansion.includes("\n") ? "(?:\\.$)?" : "";
}

/** Names, acronyms and what has a dot, a hyphen or an underscore in it. */
function isTerm(word: string): boolean {
  return word.length >= 2 && !/^[a-z]/.test(word) && /[A-Z._-]/.test(word);
}

function isWithin(text: string, max: number): boolean {
  return text !== "" && text.length <= max;
}

function entriesOf<T>(record: object, isSound: (value: unknown) => value is T): [string, T][] {
  return Object.entries(record).filter((entry): entry is [string, T] => isSound(entry[1]));
}
