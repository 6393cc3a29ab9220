/**
 * NAME     turn-correction: cleans lines of the transcript after they have appeared
 * PURPOSE  Names and terms take their right spelling, without delaying the transcript.
 * SCOPE    createTurnCorrection, for the Notetaker's wire.
 */
import type { TranscriptTurn } from "#bridge/types/notes.ts";
import type { Send } from "#main/app/channel-registry.ts";
import { cleanupKeepsFidelity, correctTranscript } from "#main/dictation/transcript-correction.ts";
import type { ProviderHandle } from "#main/providers/types.ts";
import type { Settings } from "#main/services/settings/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { joinSentences, segmentWords } from "#main/shared/count-words.ts";
import { splitList } from "#main/speech/keyterms.ts";
import type { Discussion } from "../recording/discussion.ts";

const RECENT_TURNS = 3;
/** What a missing word costs. A recogniser misses a short word more easily than it makes one up. */
const MISSED = 0.5;
const QUESTION_MARK = /[?？؟]/;
/** Those at the end of a text belong to the word that follows. */
const OPENING_MARKS = /(?<=\s)[\p{Ps}\p{Pi}¿¡"']+$/u;

interface Deps {
  clock: Pick<Clock, "after">;
  send: Send;
  settings: () => Settings;
  createProvider: (settings: Settings) => Pick<ProviderHandle, "ready" | "stream">;
  /** The meeting's session, on which the correction is metered. */
  sessionId: () => string | null;
  /** The language that the user pinned. */
  language: () => string | null;
  learnedTerms: () => readonly string[];
  /** Terms of the user's documents. */
  corpusTerms: () => readonly string[];
  /** A line of the discussion was corrected. */
  changed: (discussion: Discussion) => void;
}

export function createTurnCorrection(deps: Deps) {
  /**
   * Takes the lines of one piece of sound, and corrects them with one request. Never rejects. On any failure, or if the
   * model has added words or answered, they stay as they were heard.
   */
  return async function maybeCorrectTurn(
    lines: readonly TranscriptTurn[],
    discussion: Discussion,
  ): Promise<void> {
    const settings = deps.settings();
    if (!settings.transcriptCorrection) return;
    const provider = attempt(() => deps.createProvider(settings));
    if (!provider?.ready) return;
    const { transcript } = discussion;
    const ownTerms = [settings.speakerNames, settings.vocabulary].flatMap(splitList);
    const vocabulary = [...new Set([...ownTerms, ...deps.learnedTerms(), ...deps.corpusTerms()])];
    const heard = lines.map(({ text }) => text);
    const text = joinSentences(heard);
    const corrected = await correctTranscript(text, {
      provider,
      speaker: [...new Set(lines.map(({ speaker }) => speaker))].join(", "),
      feature: "transcript-cleanup",
      sessionId: deps.sessionId(),
      vocabulary,
      recentTurns: transcript.recent(RECENT_TURNS).map((turn) => `${turn.speaker}: ${turn.text}`),
      language: deps.language(),
      clock: deps.clock,
    });
    if (!corrected || corrected === text) return;
    const cleaned = splitLike(heard, corrected);
    if (!heard.every((line, at) => isCleaned(line, cleaned[at] ?? "", vocabulary))) return;
    for (const [at, line] of lines.entries()) {
      const { channel, speaker, ts } = line;
      const text = cleaned[at] ?? "";
      if (text === heard[at] || !transcript.correct(line, text)) continue;
      deps.changed(discussion);
      deps.send("speech:turn-corrected", { channel, speaker, ts, text });
    }
  };
}

/** Divides the corrected text where it is most like the lines that were heard. */
function splitLike(lines: readonly string[], corrected: string): string[] {
  const written = segmentWords(corrected);
  const text = written.map(({ segment }) => segment.toLowerCase());
  const words = lines.map((line) => wordsOf(line.toLowerCase()));
  const before = prefixDistances(words.flat(), text);
  const after = prefixDistances(words.flat().toReversed(), text.toReversed()).toReversed();
  let count = 0;
  let from = 0;
  return words.map((line, at) => {
    count += line.length;
    const distances = before[count]?.map((one, to) => one + (after[count]?.at(-1 - to) ?? 0)) ?? [];
    const next = written[distances.indexOf(Math.min(...distances))];
    const isLast = at === lines.length - 1 || !next;
    const part = isLast
      ? corrected.slice(from)
      : corrected.slice(from, next.index).replace(OPENING_MARKS, "");
    from += part.length;
    return part.trim();
  });
}

/** The names and terms that the model was given don't count as added. A line can consist of them. */
function isCleaned(heard: string, corrected: string, vocabulary: readonly string[]): boolean {
  // An answer to a question can be too short for the general check. It rarely is a question itself.
  if (QUESTION_MARK.test(heard) && !QUESTION_MARK.test(corrected)) return false;
  const terms = new Set(wordsOf(vocabulary.join(" ").toLowerCase()));
  const others = wordsOf(corrected).filter((word) => !terms.has(word.toLowerCase()));
  return cleanupKeepsFidelity(heard, others.join(" "));
}

const wordsOf = (text: string) => segmentWords(text).map(({ segment }) => segment);

/** Returns a row for each length of `words`, from 0 up, with the distance of that many words from each length of `text`. */
function prefixDistances(words: readonly string[], text: readonly string[]): number[][] {
  const rows = [[0, ...text.map((_, at) => MISSED * (at + 1))]];
  for (const [count, word] of words.entries()) {
    const row = rows[count] ?? [];
    const next = [count + 1];
    for (const [at, other] of text.entries()) {
      const replaced = (row[at] ?? 0) + (word === other ? 0 : 1);
      next.push(Math.min(replaced, (row[at + 1] ?? 0) + 1, (next[at] ?? 0) + MISSED));
    }
    rows.push(next);
  }
  return rows;
}
