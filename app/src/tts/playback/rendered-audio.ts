/**
 * NAME     rendered-audio: sources of audio that need no live request
 * PURPOSE  The pump and narration use a cache and a prefetcher without depending on either.
 * SCOPE    Types only: LineCache and Prefetcher
 */
import type { VoiceChoice } from "./speak-fields.ts";

export interface LineAudio {
  mime: string;
  bytes: Uint8Array;
}

/** Audio of the app's fixed lines. It is never given any other text. */
export interface LineCache {
  cachedLine: (voice: VoiceChoice, text: string) => LineAudio | null;
  storeLine: (voice: VoiceChoice, text: string, audio: LineAudio, rev: string | null) => void;
  noteLineRev: (voice: VoiceChoice, rev: string | null) => void;
}

/** A line that is being rendered ahead of its turn. */
export interface PrefetchEntry {
  promise: Promise<LineAudio | null>;
}

export interface Prefetcher {
  /** Starts rendering a line. Returns null when there is nothing to render. */
  prefetchNarrateText: (
    text: string,
    options: { language?: string | null | undefined; turnId?: string | null },
  ) => PrefetchEntry | null;
  /** `plain` is the line after `toSpeech` without a language. */
  takePrefetch: (plain: string, language: string) => PrefetchEntry | null;
  discardPrefetch: (entry: PrefetchEntry) => void;
  /** Drops every entry but the acknowledgements. */
  discardTurnPrefetches: () => void;
}
