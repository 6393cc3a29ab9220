/**
 * NAME     muted-speaker: an answer nobody could hear is put where it can be read
 * PURPOSE  with the sound off, a spoken answer goes to the clipboard instead of nowhere
 * SCOPE    routeSpeakerFallback, before an answer is spoken; never throws
 */
import { isEnabled, type ReliabilitySettings } from "#page/lib/capture/mic-fallback.ts";
import { bestEffort } from "./best-effort.ts";

const COPIED = "Copied to clipboard — speaker muted";

/** What is absent counts as audible. */
export interface AudioState {
  muted?: boolean;
  /** False when the headset or monitor is there but gives no sound. */
  wearing?: boolean;
  output?: string;
}

export interface SpeakerDeps {
  clipboardWrite?: (text: string) => unknown;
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
