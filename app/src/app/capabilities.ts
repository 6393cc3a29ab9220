/**
 * NAME     capabilities: what this build can do on this computer
 * PURPOSE  Describes missing capabilities to the user, but only those that this operating system
 *          supports.
 * SCOPE    capabilities, degradationSummary
 */
import type { Capability } from "#bridge/types/host.ts";

export interface CapabilityFacts {
  /** Which drawing addons loaded. */
  addons?: { hwOverlay?: boolean; macOverlay?: boolean };
  /** How the remote side of a call is captured; null if it cannot be. */
  captureVia?: string | null;
  /** How Moxel draws on the screen. */
  drawsVia?: string | null;
}

/**
 * Settings messages for capabilities that the operating system supports but this computer lacks.
 */
const DEGRADED_WORDS: readonly [capability: string, line: string][] = [
  ["hardwareOverlay", "Moxel can’t draw on your screen right now."],
];
const SYSTEM_AUDIO_NOTES = {
  native: "Meeting audio is captured via the loopback device.",
  renderer:
    "Meeting audio is captured from the system output by the app window, without its own sound.",
};
const ADDON_FAILED =
  "macOS IOSurface overlay addon failed to load — Moxel drawings will not render.";

export function capabilities(
  platform: string,
  facts: CapabilityFacts = {},
): Record<string, Capability> {
  const isMac = platform === "darwin";
  const capturer = "captureVia" in facts ? facts.captureVia : isMac ? "native" : null;
  const drawsVia = "drawsVia" in facts ? facts.drawsVia : isMac ? "addon" : null;
  const hears = capturer === "native" || capturer === "renderer";
  const failed = drawsVia === "addon" && facts.addons !== undefined && !facts.addons.macOverlay;
  const can = (supported: boolean, note: string): Capability => ({ supported, note });
  return {
    hidHotkeys: can(
      isMac,
      "Hotkeys are consumed at the HID layer, before any application sees them.",
    ),
    hiddenFromSwitcher: can(isMac, "Hidden from the Dock and Mission Control."),
    systemAudio: can(hears, SYSTEM_AUDIO_NOTES[hears ? capturer : "native"]),
    screenshots: can(true, "Screen and window capture are available on every platform."),
    ...(drawsVia === "window"
      ? {
          overlayWindow: can(true, "Moxel draws in an ordinary overlay window above other apps."),
        }
      : {
          hardwareOverlay: can(
            drawsVia === "addon" && !failed,
            failed ? ADDON_FAILED : "macOS IOSurface + CALayer overlay for on-screen beats.",
          ),
        }),
    localStt: can(true, "On-device transcription runs wherever a whisper.cpp binary is installed."),
    cloudStt: can(true, "Streaming and cloud transcription tiers are platform-independent."),
    knowledge: can(true, "The local knowledge base and retrieval are platform-independent."),
    encryptedSessions: can(
      true,
      "Sessions and API keys are encrypted with the OS keystore (Keychain).",
    ),
    egressAllowList: can(true, "Outbound requests are restricted to allow-listed hosts."),
  };
}

/** Empty when nothing is missing. */
export function degradationSummary(platform: string, facts?: CapabilityFacts): string {
  const has = capabilities(platform, facts);
  return DEGRADED_WORDS.flatMap(([name, line]) =>
    has[name]?.supported === false ? [line] : [],
  ).join(" ");
}
