/**
 * NAME     dictation-chord: dictates while its keys are held
 * PURPOSE  hold, speak, let go, and the words stand where the cursor is
 * SCOPE    createDictationChord, `services.dictationChord`
 */
import { platform } from "#main/platform/index.ts";
import type { Dictation } from "../dictation/session.ts";
import type { Core } from "../core/contract.ts";
import type { Speech } from "../tts/contract.ts";
import type { HeldChord } from "./tap-actions.ts";

/** Nobody says anything in less. */
export const DICTATION_MIN_HOLD_MS = 300;

const NO_MICROPHONE =
  "Ottervale may not use the microphone. Turn it on in your system’s privacy settings.";

export function createDictationChord(
  { settings, screen, notchHelper, send }: Core,
  dictation: Dictation,
  speech: Speech,
): HeldChord {
  /** The chord began what runs now; anything else it leaves alone. */
  let isHeld = false;

  function show(activity: "listening" | "idle"): void {
    notchHelper.setActivity(activity);
  }

  function onStopped(): void {
    if (!isHeld) return;
    isHeld = false;
    show("idle");
  }

  async function start(): Promise<void> {
    const started = await dictation.startDictation({ onStopped }).catch((error: unknown) => {
      console.warn("[dictation] it did not start:", error);
      return { ok: false };
    });
    if (!started.ok) onStopped();
  }

  return {
    hold() {
      if (settings.getSettings().dictationHold !== true || dictation.dictating()) return;
      const grant = platform().permissions.mediaStatus("microphone");
      if (grant === "denied" || grant === "restricted") {
        send("notice", { message: NO_MICROPHONE, kind: "error" });
        return;
      }
      isHeld = true;
      screen.frontReads.prewarm();
      speech._stopTts(); // or he would be typed as well
      show("listening");
      void start();
    },
    release(ms) {
      if (!isHeld) return;
      isHeld = false;
      show("idle");
      dictation.stopDictation({ discard: ms < DICTATION_MIN_HOLD_MS });
    },
  };
}
