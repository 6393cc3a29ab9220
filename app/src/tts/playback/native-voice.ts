/**
 * NAME     native-voice: speaks a line with the operating system's own voice
 * PURPOSE  Moxel stays audible when the gateway's voice is unavailable.
 * SCOPE    createNativeVoice, whose result is the pump's `speakNative`; renderNativeWav
 */
import type { SoundArea } from "#main/platform/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import type { EnvelopeRelay } from "../ipc/envelope.ts";
import { BASE_WPM, runVoice, type SystemVoice, systemVoice } from "../system.ts";
import type { OverlaySpeech } from "./relay.ts";

const log = createLog("speech");

const MAX_CHARS = 4000;
/** A voice that takes longer than this has hung. Several times the pace of the slowest script. */
const START_LIMIT_MS = 15_000;
const LIMIT_MS_PER_CHAR = 500;

/** Resolves true if the line was spoken to its end. Never rejects. */
export type SpeakNative = (
  text: string,
  gen: number,
  how: { language: string; signal: AbortSignal },
) => Promise<boolean>;

interface Deps {
  clock: Pick<Clock, "after">;
  sound: Pick<SoundArea, "hasSystemVoice" | "spawnSystemVoice">;
  overlaySpeech: OverlaySpeech;
  envelope: EnvelopeRelay["native"];
  /** Resolves to the name of an installed voice for the language, or "" for the system's default. */
  voiceNamed: SystemVoice["voiceNamed"];
}

export function createNativeVoice(deps: Deps): SpeakNative {
  const { clock, sound, overlaySpeech, envelope } = deps;
  return async function speakViaNativeFallback(text, gen, { language, signal }) {
    if (sound.hasSystemVoice() !== true) return false;
    const voice = await deps.voiceNamed(language);
    if (signal.aborted) return false;
    overlaySpeech("overlay:speech-start", gen, true);
    envelope("start", gen);
    const said = cutText(text, MAX_CHARS);
    const limit = new AbortController();
    const cancelLimit = clock.after(START_LIMIT_MS + LIMIT_MS_PER_CHAR * said.length, () =>
      limit.abort(new Error("It did not finish.")),
    );
    try {
      await runVoice(
        sound,
        { voice, rate: BASE_WPM },
        said,
        AbortSignal.any([signal, limit.signal]),
      );
      return true;
    } catch (error) {
      if (!signal.aborted) log.warn("the system voice failed:", error);
      return false;
    } finally {
      cancelLimit();
      envelope("end", gen);
    }
  };
}

/** Renders the fallback ahead of time. Resolves null on any system but macOS, and on any failure. */
export function renderNativeWav(
  text: string,
  { language, signal }: { language: string; signal: AbortSignal },
): Promise<Uint8Array | null> {
  return systemVoice.render({ text: cutText(text, MAX_CHARS), language, signal });
}
