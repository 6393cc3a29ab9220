/**
 * NAME     language-memory: remembers which language the user speaks
 * PURPOSE  Chooses the recogniser and the language of fixed lines, without a setting.
 * SCOPE    SpokenLanguage; the one instance is the `stt` feature's.
 * NOTES    Only detections count. A hinted or assumed language says nothing about the user.
 */
import { normalizeLanguage } from "./languages.ts";
import type { HeardLanguage } from "./stt-session.ts";

/** A shorter detection is noise. */
export const MIN_DETECT_MS = 1000;
/** One detection of this length settles the language. */
export const LONG_DETECT_MS = 3000;

export interface LanguageSnapshot {
  language: string | null;
  confident: boolean;
  /** The latest detection. It may be the first sentence in another language. */
  latest: string | null;
  /** Holds heard by the English stream since the last one whose language could be detected. */
  sinceVerify: number;
}

export class SpokenLanguage {
  /** The system's preferred language. It is never settled. */
  readonly prior: string | null;
  /** The language of the latest detection that counted. */
  #previous: string | null = null;
  #settled: string | null = null;
  #sinceVerify = 0;

  constructor({ prior }: { prior?: unknown } = {}) {
    this.prior = normalizeLanguage(prior);
  }

  /** Returns whether the report counted. */
  observe(report: { language: unknown; source: unknown; durationMs: number }): boolean {
    const code = report.source === "detected" ? normalizeLanguage(report.language) : null;
    if (!code || !(report.durationMs >= MIN_DETECT_MS)) return false;
    if (report.durationMs >= LONG_DETECT_MS || code === this.#previous) this.#settled = code;
    this.#previous = code;
    return true;
  }

  current(): string | null {
    return this.#settled;
  }

  confident(): boolean {
    return this.#settled !== null;
  }

  /** The language of one turn. Null leaves the model to answer in the language of the words. */
  turnLanguage({ language, languageSource, durationMs }: HeardLanguage): string | null {
    const code = languageSource === "detected" ? normalizeLanguage(language) : null;
    return durationMs >= MIN_DETECT_MS || code === this.#settled ? code : null;
  }

  noteTalkEngine(engine: string): void {
    if (engine === "hosted-stream") this.#sinceVerify += 1;
    else if (engine === "hosted-batch") this.#sinceVerify = 0;
  }

  snapshot(): LanguageSnapshot {
    return {
      language: this.#settled,
      confident: this.confident(),
      latest: this.#previous,
      sinceVerify: this.#sinceVerify,
    };
  }

  reset(): void {
    this.#previous = null;
    this.#settled = null;
    this.#sinceVerify = 0;
  }
}
