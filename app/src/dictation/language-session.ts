/**
 * NAME     language-session: the language that somebody dictates in
 * PURPOSE  words are put right in the language they were said in, never translated, whoever says nothing about it
 * SCOPE    LanguageSession, fed with each utterance of a dictation; detectLanguage guesses from one text alone
 */
import { normalizeLanguage } from "#main/speech/languages.ts";
import { FUNCTION_WORDS, REFINEMENTS, SCRIPT_RANGES } from "./language-tables.ts";

/** An utterance of this length counts double. */
export const LONG_UTTERANCE_MS = 3000;
export const CONFIDENCE_MAX = 5;
export const REEVAL_INTERVAL = 5;

const SURE = 2;
/** One character of a script may be quoted; one function word may be shared. */
const MIN_SIGNS = 2;
const MIN_WORDS = 3;

export class LanguageSession {
  #detected: string | null = null;
  /** 0 to `CONFIDENCE_MAX`. */
  #confidence = 0;
  /** Utterances that could have told. */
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

  /** What a recogniser detected, not what it was told. */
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

  /** For a recogniser that names no language. */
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

  /** Once in a while it is worth asking a recogniser that can tell. */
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
