/**
 * NAME     index: selects the text-to-speech provider
 * PURPOSE  Called for every line, so that a changed voice or key takes effect immediately.
 * SCOPE    getTtsProvider, PROVIDERS, TtsHandle, SpeakRequest
 * NOTES    The local voice server is reachable only through its handle, which always uses the guarded
 *          fetch.
 */
import type { TtsProvider } from "#bridge/types/settings.ts";
import { createGuardedFetch } from "#main/services/security/guarded-fetch.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { MIME as PCM, speak as speakVendor } from "./cartesia.ts";
import { type LineVoice, packagedTtsConfig } from "./gates/tts-settings.ts";
import { speak as speakManaged, type SpeechLine } from "./managed.ts";
import { MIME as WAV, systemVoice } from "./system.ts";
import type { LineLane } from "./timing.ts";

export const PROVIDERS = Object.freeze({
  SYSTEM: "system",
  LARKDECK: "larkdeck",
  MANAGED: "managed",
  CARTESIA: "cartesia",
  OFF: "off",
} satisfies Record<string, TtsProvider>);

/** Every provider takes the same record and reads what it needs. Its fields win over the settings. */
export interface SpeakRequest extends SpeechLine, Omit<LineVoice, "provider" | "language"> {
  /** Labels the vendor voice's timing samples. */
  timingLane?: LineLane;
}

export interface TtsHandle {
  name: TtsProvider;
  /** The MIME type of the audio from `speak`. */
  mime: string;
  /** Resolves null when the provider has nothing to play, as the gateway's does while signed out. */
  speak(line: SpeakRequest): Promise<ReadableStream<Uint8Array> | null>;
}

const MP3 = "audio/mpeg";

/** Throws in a development run when the settings name an unknown provider. */
export function getTtsProvider(settings?: { tts?: LineVoice } | null): TtsHandle {
  // The rate is left out: the playback page applies it, and a voice that did too would double it.
  const { provider, rate: _rate, ...voice } = settings?.tts ?? {};
  const wanted = provider || PROVIDERS.SYSTEM;
  const name = isRealPackaged() ? packagedTtsConfig(settings?.tts).provider : wanted.toLowerCase();
  switch (name ?? "") {
    case "off":
      return { name: "off", mime: MP3, speak: async () => null };
    case "managed":
      return { name: "managed", mime: MP3, speak: speakManaged };
    case "system": {
      const { voiceId } = voice;
      const speak = (line: SpeakRequest) => systemVoice.speak({ voiceId, ...line });
      return { name: "system", mime: WAV, speak };
    }
    case "cartesia":
      return { name: "cartesia", mime: PCM, speak: (line) => speakVendor({ ...voice, ...line }) };
    case "larkdeck":
      return { name: "larkdeck", mime: MP3, speak: (line) => speakLocal({ ...voice, ...line }) };
    default:
      throw new Error(`Unknown TTS provider: ${wanted}`);
  }
}

async function speakLocal(line: SpeakRequest): ReturnType<TtsHandle["speak"]> {
  const { speak } = await import("./larkdeck.ts");
  return speak({ ...line, fetch: createGuardedFetch() });
}
