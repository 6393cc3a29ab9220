/**
 * NAME     fixed-line-store: decides which lines and voices the disk cache serves
 * PURPOSE  No reply and no text of the user's ever reaches the disk as audio.
 * SCOPE    createFixedLineStore, for the pump and the prefetcher
 */
import { ALL_FIXED_TEXTS } from "#main/moxel/talk/spoken-lines/index.ts";
import type { CachedVoice, DiskLineCache } from "../line-cache.ts";
import type { LineCache } from "./rendered-audio.ts";
import type { SpeakFields, VoiceChoice } from "./speak-fields.ts";

export function createFixedLineStore(
  cache: DiskLineCache,
  devVoice: SpeakFields["devVoice"],
): LineCache {
  /** The revision last noted for each voice and language, so that the index is scanned once per change. */
  const lineRevSeen = new Map<string, string>();

  function cachedVoice(choice: VoiceChoice): CachedVoice | null {
    const voice = lineVoiceKey(choice);
    return voice ? { provider: choice.handle.name, voice, lang: choice.language } : null;
  }

  function lineVoiceKey(choice: VoiceChoice): string | null {
    const chosen = choice.settings.tts?.voiceId;
    switch (choice.handle.name) {
      case "managed":
        return "gateway"; // the gateway picks the voice, and reports its revision
      case "system":
        return chosen || "system-default";
      case "cartesia":
        return devVoice(choice).voiceId || chosen || "cartesia-default";
      case "larkdeck":
      case "off":
        return null;
    }
  }

  function noteLineRev(choice: VoiceChoice, rev: string | null): void {
    const voice = cachedVoice(choice);
    if (!rev || !voice) return;
    const id = [voice.provider, voice.voice, voice.lang].join("\0");
    if (lineRevSeen.get(id) === rev) return;
    cache.noteRev({ ...voice, rev });
    lineRevSeen.set(id, rev);
  }

  return {
    noteLineRev,
    cachedLine(choice, text) {
      const voice = ALL_FIXED_TEXTS.has(text) && cachedVoice(choice);
      return voice ? cache.get({ ...voice, text }) : null;
    },
    storeLine(choice, text, audio, rev) {
      const voice = ALL_FIXED_TEXTS.has(text) && cachedVoice(choice);
      if (!voice) return;
      noteLineRev(choice, rev);
      cache.put({ ...voice, ...audio, text, rev: rev ?? "" });
    },
  };
}
