/**
 * NAME     phrases: finds the phrases in the audio of a hold
 * PURPOSE  Phrases are uploaded while the keys are down, and a hold without keys ends after the last one.
 * SCOPE    createEndpointer, createSegmenter; for talk-stt.
 * NOTES    The two judge differently on purpose. The endpointer follows the speaker's loudness, so a murmur ends a
 *          phrase. The segmenter follows the room's, so that the murmur is still uploaded.
 */
import { BYTES_PER_SAMPLE, durationMs, rms, SAMPLE_RATE } from "#main/audio/pcm.ts";
import { VAD } from "#main/audio/vad.ts";

export const MAX_HOLD_S = 120;
export const PHRASE_HANGOVER_MS = 700;
/** A phrase with less voice is a cough. */
export const MIN_PHRASE_VOICED_MS = 250;
export const BYTES_PER_MS = (SAMPLE_RATE * BYTES_PER_SAMPLE) / 1000;

/** The last phrase may be a short "no" that the release has cut. One with less voice is a click. */
export const MIN_LAST_VOICED_MS = 100;
const PHRASE_PREROLL_MS = 300;
const END_ONSET_RMS = 215;
const END_QUIET_RMS = 125;
/** Shares of the speaker's level: at least the first is speech, under the second is the room. */
const END_LOUD_RATIO = 0.5;
const END_QUIET_RATIO = 0.3;
const SPEAKER_LEVEL_SMOOTHING = 0.1;
const QUIET_VOICE_RMS = 125;
const QUIET_HOLD_MIN_MS = 500;
const QUIET_PEAK_OVER_MEDIAN = 2;

/** Returns the function that takes each frame. */
export function createEndpointer(on: {
  start(): void;
  end(voicedMs: number): void;
  /** What had started was a cough. */
  drop(): void;
}): (frame: Uint8Array) => void {
  let speakerLevel = 0;
  let phrase: { voicedMs: number; quietMs: number } | null = null;

  return (frame) => {
    const level = rms(frame);
    const ms = durationMs(frame);
    if (level >= Math.max(END_ONSET_RMS, END_LOUD_RATIO * speakerLevel)) {
      speakerLevel += (speakerLevel === 0 ? 1 : SPEAKER_LEVEL_SMOOTHING) * (level - speakerLevel);
      const isNew = phrase === null;
      phrase = { voicedMs: (phrase?.voicedMs ?? 0) + ms, quietMs: 0 };
      if (isNew) on.start();
      return;
    }
    if (!phrase) return;
    const isRoom = level < Math.max(END_QUIET_RMS, END_QUIET_RATIO * speakerLevel);
    phrase.quietMs = isRoom ? phrase.quietMs + ms : 0;
    if (phrase.quietMs < PHRASE_HANGOVER_MS) return;
    const { voicedMs } = phrase;
    phrase = null;
    if (voicedMs >= MIN_PHRASE_VOICED_MS) on.end(Math.round(voicedMs));
    else on.drop();
  };
}

/** Byte offsets into the hold. */
export interface Span {
  from: number;
  to: number;
}

export interface OpenPhrase extends Span {
  voicedMs: number;
}

export interface Segmenter {
  /** Returns the phrase that this frame finished, if any. */
  push(frame: Uint8Array): Span | null;
  /** The phrase in progress, unless it is too short to be a word. */
  openPhrase(): OpenPhrase | null;
  voicedMs(): number;
  /** True for a voice too soft for the detector. Its level varies, unlike a fan's. */
  hasQuietVoice(): boolean;
}

export function createSegmenter(): Segmenter {
  const levels: number[] = [];
  let seen = 0;
  /** The end of the previous phrase. */
  let cursor = 0;
  let onset: number | null = null;
  let closedVoicedMs = 0;
  let quietVoiceMs = 0;
  // The detector's usual length limit would cut a long sentence in the middle of a word.
  const vad = new VAD({ hangoverMs: PHRASE_HANGOVER_MS, maxSpeechMs: Infinity });

  const openMs = () => (onset === null ? 0 : (seen - onset) / BYTES_PER_MS);
  const spanFrom = (start: number): Span => ({
    from: Math.max(cursor, start - PHRASE_PREROLL_MS * BYTES_PER_MS),
    to: seen,
  });

  return {
    push(frame) {
      const { voicedMs } = vad;
      const { level, speaking } = vad.process(frame);
      levels.push(level);
      if (level >= QUIET_VOICE_RMS) quietVoiceMs += durationMs(frame);
      if (speaking) onset ??= seen;
      seen += frame.byteLength;
      if (speaking || onset === null) return null;
      const phrase = spanFrom(onset);
      onset = null;
      if (voicedMs < MIN_PHRASE_VOICED_MS) return null;
      closedVoicedMs += voicedMs;
      cursor = seen;
      return phrase;
    },
    openPhrase() {
      const { voicedMs } = vad;
      const isWord = voicedMs >= MIN_LAST_VOICED_MS || openMs() >= MIN_PHRASE_VOICED_MS;
      return onset !== null && isWord ? { ...spanFrom(onset), voicedMs } : null;
    },
    voicedMs: () => closedVoicedMs + openMs(),
    hasQuietVoice() {
      if (quietVoiceMs < QUIET_HOLD_MIN_MS) return false;
      const sorted = levels.toSorted((a, b) => a - b);
      const at = (share: number) => sorted[Math.floor(share * sorted.length)] ?? 0;
      return at(0.95) >= Math.max(QUIET_VOICE_RMS, QUIET_PEAK_OVER_MEDIAN * at(0.5));
    },
  };
}
