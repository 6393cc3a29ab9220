/**
 * NAME     dictation-learner: the words and snippets that make dictation the user's own
 * PURPOSE  a name put right twice is expected from then on, and a short trigger is typed as its long text
 * SCOPE    DictationLearner; the composition root keeps one, and its file
 * NOTES    Terms and triggers are whatever people type: compared exactly, and never a pattern or a property's name.
 */
import { isRecord } from "#main/shared/values.ts";

/** Corrections until a term counts as learned. */
export const CORRECTION_THRESHOLD = 2;
export const MAX_LEARNED = 200;
export const MAX_SNIPPETS = 100;

/** Of a term or a trigger. */
const MAX_TERM_LENGTH = 50;
const MAX_EXPANSION_LENGTH = 2000;

export interface LearnerRecord {
  learned: string[];
  /** How often terms that are not yet learned were put right. */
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

  /** For recognisers, which then expect these words. */
  getVocabulary(): string[] {
    return [...this.#learned];
  }

  /** Learns how terms are spelt from a text that was put right. */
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

  /** True when it is learned now. */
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

  /** Each in the order they were added, also within what an earlier one brought. */
  expandSnippets(text: string): string {
    let expanded = text;
    for (const [trigger, expansion] of this.#snippets) {
      expanded = expanded.split(trigger).join(expansion);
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

  /** Takes what is sound of a record; a part that is missing or broken leaves what is held. */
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
      // an empty trigger would stand between any two letters
      const sound = entriesOf(snippets, (it) => typeof it === "string").filter(([it]) => it);
      this.#snippets = new Map(sound.slice(0, MAX_SNIPPETS));
    }
  }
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
