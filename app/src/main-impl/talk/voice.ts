/**
 * NAME     voice: the text-to-speech feature as a talk turn uses it
 * PURPOSE  Keeps the turn's handlers independent of how the pump and the narration are built.
 * SCOPE    turnVoice, for the talk wire
 */
import type { TurnVoice } from "#main/moxel/talk/answer-speech.ts";
import type { Tts } from "../tts/contract.ts";

export function turnVoice({ speech, prefetch }: Tts): TurnVoice {
  return {
    play: (text, prefetched, options) =>
      speech.playTtsForText(text, prefetched, { ...options, ofAnswer: true }),
    generations: () => speech.state,
    awaitPlaybackEnd: (gen) => speech.awaitPlaybackEnd(gen),
    isNarrating: () => speech.isNarrating(),
    readOutputSilent: speech.readOutputSilent,
    prefetch: (text, language) => prefetch.prefetchNarrateText(text, { language }),
    discardPrefetch: prefetch.discardPrefetch,
  };
}
