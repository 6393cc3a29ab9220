/**
 * NAME     turn-correction: cleans one line of the transcript after it has appeared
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
import { segmentWords } from "#main/shared/count-words.ts";
import { splitList } from "#main/speech/keyterms.ts";
import type { Discussion } from "../recording/discussion.ts";

const RECENT_TURNS = 3;
const QUESTION_MARK = /[?？؟]/;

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
  /** Never rejects. On any failure, or if the model has added words or answered, the line stays as it was heard. */
  return async function maybeCorrectTurn(
    stored: TranscriptTurn,
    discussion: Discussion,
  ): Promise<void> {
    const settings = deps.settings();
    if (!settings.transcriptCorrection) return;
    const provider = attempt(() => deps.createProvider(settings));
    if (!provider?.ready) return;
    const { transcript } = discussion;
    const ownTerms = [settings.speakerNames, settings.vocabulary].flatMap(splitList);
    const vocabulary = [...new Set([...ownTerms, ...deps.learnedTerms(), ...deps.corpusTerms()])];
    const { channel, speaker, ts, text } = stored;
    const corrected = await correctTranscript(text, {
      provider,
      speaker,
      feature: "transcript-cleanup",
      sessionId: deps.sessionId(),
      vocabulary,
      recentTurns: transcript.recent(RECENT_TURNS).map((turn) => `${turn.speaker}: ${turn.text}`),
      language: deps.language(),
      clock: deps.clock,
    });
    if (!corrected || corrected === text || !isCleaned(text, corrected, vocabulary)) return;
    if (!transcript.correct(stored, corrected)) return;
    deps.changed(discussion);
    deps.send("speech:turn-corrected", { channel, speaker, ts, text: corrected });
  };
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
