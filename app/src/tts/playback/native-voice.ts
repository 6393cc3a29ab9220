/**
 * NAME     native-voice: speaks a line with the operating system's own voice
 * PURPOSE  Moxel stays audible when the gateway's voice is unavailable.
 * SCOPE    createNativeVoice, whose result is the pump's `speakNative`; renderNativeWav
 */
import type { SoundArea } from "#main/platform/types.ts";
import { createLog } from "#main/shared/log.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import type { EnvelopeRelay } from "../ipc/envelope.ts";
import { BASE_WPM, runVoice, systemVoice } from "../system.ts";
import type { OverlaySpeech } from "./relay.ts";

const log = createLog("speech");

const MAX_CHARS = 4000;

/** Resolves true if the line was spoken to its end. Never rejects. */
export type SpeakNative = (text: string, gen: number, signal: AbortSignal) => Promise<boolean>;

interface Deps {
  sound: Pick<SoundArea, "hasSystemVoice" | "spawnSystemVoice">;
  overlaySpeech: OverlaySpeech;
  envelope: EnvelopeRelay["native"];
}

export function createNativeVoice({ sound, overlaySpeech, envelope }: Deps): SpeakNative {
  return async function speakViaNativeFallback(text, gen, signal) {
    if (sound.hasSystemVoice() !== true) return false;
    overlaySpeech("overlay:speech-start", gen, true);
    envelope("start", gen);
    try {
      await runVoice(sound, { rate: BASE_WPM }, cutText(text, MAX_CHARS), signal);
      return true;
    } catch (error) {
      if (!signal.aborted) log.warn("the system voice failed:", error);
      return false;
    } finally {
      envelope("end", gen);
    }
  };
}

/** Renders the fallback ahead of time. Resolves null on any system but macOS, and on any failure. */
export function renderNativeWav(text: string, signal: AbortSignal): Promise<Uint8Array | null> {
  return systemVoice.render({ text: cutText(text, MAX_CHARS), signal });
}
