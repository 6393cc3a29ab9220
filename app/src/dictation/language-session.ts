/**
 * NAME     language-session: tracks the language that the user dictates in
 * PURPOSE  Cleanup must keep the spoken language, even when the user has not set one.
 * SCOPE    LanguageSession is fed each utterance. detectLanguage guesses from a single text.
 */
import { normalizeLanguage } from "#main/speech/languages.ts";
import { FUNCTION_WORDS, REFINEMENTS, SCRIPT_RANGES } from "./language-tables.ts";

/** An utterance of this length counts double. */
export const LONG_UTTERANCE_MS = 3000;
export const CONFIDENCE_MAX = 5;
export const REEVAL_INTERVAL = 5;

const SURE = 2;
/** One match is not enough: a character may be quoted, and a function word may be shared between languages. */
const MIN_SIGNS = 2;
const MIN_WORDS = 3;

export class LanguageSession {
  #detected: string | null = null;
  /** 0 to `CONFIDENCE_MAX`. */
  #confidence = 0;
  /** Number of utterances observed. */
  #heard = 0;

  get detected(): string | null {
    return this.#detected;
  }

  get confidence(): number {
    return this.#confidence;
  }

  reset(): void {
    this.#detected = null;
    this.#confidence = 0;
    this.#heard = 0;
  }

  /** Records a language that the recogniser detected itself, not one passed to it. */
  observeDetected(code: unknown, audioDurationMs?: number): void {
    const language = normalizeLanguage(code);
    if (!language) return;
    this.#heard++;
    const weight = weightOf(audioDurationMs);
    if (language === this.#detected) this.#confirm(weight);
    else if (weight > 1 || this.#confidence < SURE) {
      this.#detected = language;
      this.#confidence = weight;
    } else this.#confidence--;
  }

  /** Guesses from the text, for a recogniser that reports no language. */
  update(text: string, audioDurationMs?: number): void {
    if (!text.trim()) return;
    this.#heard++;
    const guess = detectLanguage(text);
    if (!guess) return;
    const weight = weightOf(audioDurationMs);
    const isSettled = weight === 1 && this.#confidence >= SURE;
    if (isSettled && guess !== this.#detected) return;
    this.#detected = guess;
    this.#confirm(weight);
  }

  /** `setting`: the user's own choice, or "auto". */
  resolve(setting?: string | null): string | null {
    if (setting && setting !== "auto") return setting;
    return this.#confidence >= SURE ? this.#detected : null;
  }

  /** True when it is time to detect the language again with a recogniser. */
  shouldReeval(): boolean {
    return this.#heard > 0 && this.#heard % REEVAL_INTERVAL === 0;
  }

  #confirm(weight: number): void {
    this.#confidence = Math.min(CONFIDENCE_MAX, this.#confidence + weight);
  }
}

const weightOf = (ms = 0): number => (ms >= LONG_UTTERANCE_MS ? 2 : 1);

export function detectLanguage(text: string | null | undefined): string | null {
  if (!text?.trim()) return null;
  return detectScript(text) ?? detectFunctionWords(text);
}

export function detectScript(text: string): string | null {
  const row = SCRIPT_RANGES.find(
    ([, character]) => (text.match(character)?.length ?? 0) >= MIN_SIGNS,
  );
  if (!row) return null;
  const [code] = row;
  return REFINEMENTS.get(code)?.(text) ?? code;
}

export function detectFunctionWords(text: string): string | null {
  const words = text.toLowerCase().match(/\S+/g) ?? [];
  if (words.length < MIN_WORDS) return null;
  const said = new Set(words.map((word) => word.replace(/[.,]$/, "")));
  let best: { code: string; share: number } | null = null;
  for (const [code, list] of FUNCTION_WORDS) {
    const score = list.filter((word) => said.has(word)).length;
    const share = score / list.length;
    if (score >= MIN_SIGNS && share > (best?.share ?? 0)) best = { code, share };
  }
  return best?.code ?? null;
}
