/**
 * NAME     native-voice: speaks a line with the operating system's own voice
 * PURPOSE  Moxel stays audible when the gateway's voice is unavailable.
 * SCOPE    Exports createNativeVoice, whose speakViaNativeFallback is the pump's `speakNative`.
 * NOTES    The text goes in on standard input, because every local account can read a command line.
 */
import type { Send } from "#main/app/channel-registry.ts";
import type { SoundArea } from "#main/platform/types.ts";
import { createLog } from "#main/shared/log.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import type { OverlaySpeech } from "./relay.ts";

const log = createLog("speech");

const MAX_CHARS = 4000;
const WORDS_PER_MINUTE = 190;

interface Deps {
  sound: Pick<SoundArea, "hasSystemVoice" | "spawnSystemVoice">;
  overlaySpeech: OverlaySpeech;
  send: Send;
}

export function createNativeVoice({ sound, overlaySpeech, send }: Deps) {
  return { speakViaNativeFallback };

  /** Resolves true if the line was spoken to its end. Never rejects. */
  async function speakViaNativeFallback(
    text: string,
    gen: number,
    signal: AbortSignal,
  ): Promise<boolean> {
    if (sound.hasSystemVoice() !== true) return false;
    overlaySpeech("overlay:speech-start", gen, true);
    try {
      await _speakNative(text, signal);
      send("moxel:tts:done", { ok: true });
      return true;
    } catch (error) {
      if (!signal.aborted) log.warn("the system voice failed:", error);
      return false;
    } finally {
      overlaySpeech("overlay:speech-end", gen);
    }
  }

  function _speakNative(text: string, signal: AbortSignal): Promise<void> {
    return new Promise((resolve, reject) => {
      signal.throwIfAborted();
      const start = sound.spawnSystemVoice({
        rate: WORDS_PER_MINUTE,
        stdio: ["pipe", "ignore", "ignore"],
      });
      if (!start?.child) return reject(new Error("It did not start.", { cause: start?.error }));
      const { child } = start;
      const abort = () => {
        child.kill();
        reject(signal.reason);
      };
      const finish = (error: Error | null) => {
        signal.removeEventListener("abort", abort);
        if (error) reject(error);
        else resolve();
      };
      signal.addEventListener("abort", abort);
      child.on("error", finish);
      child.once("close", (code) => finish(code === 0 ? null : new Error(`Exit code ${code}.`)));
      // A failed write is ignored: the exit code decides the outcome.
      child.stdin?.on("error", () => undefined).end(cutText(text, MAX_CHARS));
    });
  }
}
