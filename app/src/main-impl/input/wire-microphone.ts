/**
 * NAME     wire-microphone: the microphone of whoever holds a key to speak
 * PURPOSE  the talk hold and dictation share one, through the main window
 * SCOPE    services.holdMic
 */
import { type HoldMic, registerHoldMicIpc } from "#main/speech/ipc/hold-mic.ts";
import type { Root } from "../root.ts";

declare module "../state.ts" {
  interface Services {
    holdMic: HoldMic;
  }
}

export function onReady({ channels, fromTrustedFrame, send, services }: Root): void {
  services.holdMic = registerHoldMicIpc({ channels, fromTrustedFrame, send });
}
