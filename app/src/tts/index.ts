/**
 * NAME     index: the one way to a voice
 * PURPOSE  every line asks anew, so that another voice or a new key counts at once
 * SCOPE    getTtsProvider, PROVIDERS, TtsHandle
 */
import type { TtsProvider } from "#bridge/types/settings.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { type LineVoice, packagedTtsConfig } from "./gates/tts-settings.ts";
import { speak as speakManaged, type SpeechLine } from "./managed.ts";

export const PROVIDERS = Object.freeze({
  SYSTEM: "system",
  LARKDECK: "larkdeck",
  MANAGED: "managed",
  CARTESIA: "cartesia",
  OFF: "off",
} satisfies Record<string, TtsProvider>);

export interface TtsHandle {
  name: TtsProvider;
  /** What `speak` yields. */
  mime: string;
  /** Null when this voice has nothing to say it with. */
  speak(line: SpeechLine): Promise<ReadableStream<Uint8Array> | null>;
}

const VOICES: ReadonlyMap<string, TtsHandle> = new Map(
  (
    [
      { name: PROVIDERS.OFF, mime: "audio/mpeg", speak: async () => null },
      { name: PROVIDERS.MANAGED, mime: "audio/mpeg", speak: speakManaged },
    ] satisfies TtsHandle[]
  ).map((voice) => [voice.name, voice]),
);

/** Fails in a development run when the settings name a voice that is not there. */
export function getTtsProvider(settings?: { tts?: LineVoice } | null): TtsHandle {
  const wanted = settings?.tts?.provider || PROVIDERS.SYSTEM;
  const name = isRealPackaged() ? packagedTtsConfig(settings?.tts).provider : wanted.toLowerCase();
  const voice = VOICES.get(name ?? "");
  if (!voice) throw new Error(`Unknown TTS provider: ${wanted}`);
  return voice;
}
