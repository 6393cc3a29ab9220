/**
 * NAME     index: selects the text-to-speech provider
 * PURPOSE  Called for every line, so that a changed voice or key takes effect immediately.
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
  /** The MIME type of the audio from `speak`. */
  mime: string;
  /** Resolves null when the provider has no credentials. */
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

/** Throws in a development run when the settings name an unknown provider. */
export function getTtsProvider(settings?: { tts?: LineVoice } | null): TtsHandle {
  const wanted = settings?.tts?.provider || PROVIDERS.SYSTEM;
  const name = isRealPackaged() ? packagedTtsConfig(settings?.tts).provider : wanted.toLowerCase();
  const voice = VOICES.get(name ?? "");
  if (!voice) throw new Error(`Unknown TTS provider: ${wanted}`);
  return voice;
}
