/**
 * NAME     voice: the text-to-speech feature as a talk turn uses it
 * PURPOSE  Keeps the turn's handlers independent of how the pump and the narration are built.
 * SCOPE    turnVoice, for the talk wire
 */
import type { TurnVoice } from "#main/moxel/talk/answer-speech.ts";
import type { Core } from "../core/contract.ts";
import type { Tts } from "../tts/contract.ts";

interface WiredVoice extends TurnVoice {
  readonly stop: (reason: "superseded") => unknown;
  readonly discardTurnPrefetches: () => void;
  readonly textLanguage: (text: string) => string | null;
}

export function turnVoice({ status }: Core, { speech }: Tts): WiredVoice {
  return {
    play: (text, prefetched, language) => speech._playTtsForText(text, prefetched, { language }),
    stop: (reason) => speech._stopTts(reason),
    generations: () => speech.state,
    awaitPlaybackEnd: (gen, timeoutMs) => speech._awaitPlaybackEnd(gen, timeoutMs),
    isNarrating: status.narrationPending,
    readOutputSilent: () => speech.readOutputSilent(),
    // The speech feature does not prefetch or detect languages yet.
    prefetch: () => null,
    discardPrefetch: () => {},
    discardTurnPrefetches: () => {},
    textLanguage: () => null,
  };
}
