/**
 * NAME     permissions: what the user has granted the app on macOS
 * PURPOSE  Permissions are read without prompting. Only the user's own step in setup may trigger a
 *          prompt.
 * SCOPE    createPermissions
 */
import { type PlatformIo, runFailure } from "../io.ts";
import { MEDIA, type PermissionsArea } from "../types.ts";

const PRIVACY = "x-apple.systempreferences:com.apple.preference.security?Privacy_";
const PANE: ReadonlyMap<string, string> = new Map([
  ["screen", `${PRIVACY}ScreenCapture`],
  ["microphone", `${PRIVACY}Microphone`],
  [
    "accessibility",
    "x-apple.systempreferences:com.apple.settings.PrivacySecurity.extension?Privacy_Accessibility",
  ],
]);

export function createPermissions({ shell, run }: PlatformIo): PermissionsArea {
  return {
    mediaStatus(kind) {
      try {
        const word: unknown = shell().systemPreferences?.getMediaAccessStatus(kind);
        // A word that `MEDIA` does not list becomes null, as does a shell without
        // `systemPreferences`, so callers get a listed status or nothing.
        return MEDIA.find((one) => one === word) ?? null;
      } catch {
        return null;
      }
    },
    axTrusted(prompt) {
      try {
        // Passing true lets macOS show its own prompt. Comparing with `=== true` turns a missing
        // argument into a plain read.
        const status: unknown = shell().systemPreferences?.isTrustedAccessibilityClient(
          prompt === true,
        );
        return typeof status === "boolean" ? status : null;
      } catch {
        return null;
      }
    },
    async askMicrophone() {
      try {
        const preferences = shell().systemPreferences;
        if (!preferences) return { ok: false, reason: "failed" };
        // A user who says no still gives `ok: true`, with `granted: false`. The result `failed`
        // means that the request itself broke down.
        return { ok: true, granted: (await preferences.askForMediaAccess("microphone")) === true };
      } catch {
        return { ok: false, reason: "failed" };
      }
    },
    settingsAddress: (kind) => PANE.get(kind) ?? null,
    async screenReaderOn() {
      try {
        await run("/usr/bin/pgrep", ["-x", "VoiceOver"], { timeout: 2000 });
        return { ok: true, on: true };
      } catch (error) {
        const { reason } = runFailure(error);
        // pgrep exits with 1 when no process has exactly that name, and that rejection is the
        // ordinary answer for "off". Only a pgrep that could not be started leaves the state
        // unknown.
        return reason === "spawn-failed" ? { ok: false, reason } : { ok: true, on: false };
      }
    },
  };
}
