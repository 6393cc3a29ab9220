/**
 * NAME     words: the sentences of the Settings voice row
 * PURPOSE  The row says what happened and what to do, and never shows a reason code.
 * SCOPE    statusText, BUTTON_WORDS
 */
import { PlatformFace } from "#page/lib/words/platform-face.ts";

export type RowState =
  | "idle"
  | "connecting"
  | "live"
  | "mic-blocked"
  | "failed"
  | "stopped"
  | "ended";

export const BUTTON_WORDS = { start: "Start conversation", stop: "Stop conversation" } as const;

const NOT_CONNECTED = "Not connected.";
const NO_CAPTURE = "Connected, but this window couldn’t open your microphone.";

const BY_STATE: Record<Exclude<RowState, "live">, string> = {
  idle: NOT_CONNECTED,
  connecting: "Connecting…",
  "mic-blocked": "Connected, but your microphone didn’t open.",
  failed: "The conversation didn’t start. Try again.",
  stopped: "Stopped.",
  ended: "Stopped.",
};

const BY_REASON = new Map([
  ["failed voice-disabled", "Turn on Voice conversation first, with the switch above."],
  ["failed no-credential", "Sign in to use voice."],
  ["failed gateway-refused", NOT_CONNECTED], // the main process has said why
  ["failed ended", NOT_CONNECTED],
  ["failed connect-failed", "Couldn’t connect. Check your internet connection and try again."],
  ["failed untrusted-frame", "This window can’t start a voice conversation."],
  ["failed no-voice-bridge", "Voice isn’t available in this window."],
  ["mic-blocked no-mediadevices", NO_CAPTURE],
  ["mic-blocked no-audiocontext", NO_CAPTURE],
  ["mic-blocked ctx-failed", NO_CAPTURE],
  ["ended chord", "Stopped. You ended it with the keyboard shortcut."],
  ["ended closed", "Stopped. The connection closed."],
  ["ended error", "Stopped. Something went wrong. Start it again to keep talking."],
  [
    "ended server-error",
    "Stopped. The conversation couldn’t go on. Start it again to keep talking.",
  ],
]);

export function statusText(state: RowState, reason: string | null = null): string {
  if (state === "mic-blocked" && reason === "permission-denied")
    return PlatformFace.say("notice.mic-blocked-voice");
  if (state === "mic-blocked" && reason === "no-microphone")
    return PlatformFace.say("notice.no-mic-voice");
  // Speech does not interrupt a reply, because the microphone would hear Moxel.
  if (state === "live") return PlatformFace.say("settings.voice-live");
  return BY_REASON.get(`${state} ${reason}`) ?? BY_STATE[state];
}
