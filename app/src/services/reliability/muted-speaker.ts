/**
 * NAME     muted-speaker: falls back to the clipboard when a spoken answer would be inaudible
 * PURPOSE  With the sound off, the answer would otherwise be lost.
 * SCOPE    routeSpeakerFallback, called before an answer is spoken. Never throws.
 */
import { isEnabled, type ReliabilitySettings } from "#page/lib/capture/mic-fallback.ts";
import { bestEffort } from "./best-effort.ts";

const COPIED = "Copied to clipboard — speaker muted";

/** A missing field counts as audible. */
export interface AudioState {
  muted?: boolean;
  /** False when the headset or monitor is there but gives no sound. */
  wearing?: boolean;
  output?: string;
}

export interface SpeakerDeps {
  clipboardWrite: (text: string) => unknown;
  sendNotice?: (text: string) => unknown;
}

export type SpeakerRoute =
  | { routed: "speaker"; reason?: "disabled" }
  | { routed: "clipboard" }
  | { routed: "none"; reason: "empty" | "no-clipboard" };

export function routeSpeakerFallback(
  text: unknown,
  { muted, wearing }: AudioState,
  { clipboardWrite, sendNotice }: SpeakerDeps,
  settings?: ReliabilitySettings | null,
): SpeakerRoute {
  if (!isEnabled("mutedSpeaker", settings)) return { routed: "speaker", reason: "disabled" };
  if (typeof text !== "string" || !text) return { routed: "none", reason: "empty" };
  if (muted !== true && wearing !== false) return { routed: "speaker" };
  if (!clipboardWrite) return { routed: "none", reason: "no-clipboard" };
  bestEffort(() => clipboardWrite(text));
  bestEffort(() => sendNotice?.(COPIED));
  return { routed: "clipboard" };
}
