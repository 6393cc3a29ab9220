/**
 * NAME     dictation-chord: dictates while the chord is held
 * PURPOSE  The user holds the keys and speaks, and the text appears at the caret.
 * SCOPE    createDictationChord, for dictation/wire.ts.
 */
import { platform } from "#main/platform/index.ts";
import { createLog } from "#main/shared/log.ts";
import type { Dictation } from "../dictation/session.ts";
import type { Core } from "../core/contract.ts";
import type { Speech } from "../tts/contract.ts";
import type { HeldChord } from "./tap-actions.ts";

const log = createLog("dictation");

/** A shorter hold is discarded as accidental. */
export const DICTATION_MIN_HOLD_MS = 300;

const NO_MICROPHONE =
  "Ottervale may not use the microphone. Turn it on in your system’s privacy settings.";

export function createDictationChord(
  { settings, screen, notchHelper, send }: Core,
  dictation: Dictation,
  speech: Speech,
): HeldChord {
  /** True if the chord started the current run. It never stops a run that something else started. */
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
      log.warn("start failed:", error);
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
      speech._stopTts(); // or Moxel's own voice would be transcribed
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
