/**
 * NAME     notetaker: who writes calls down, and the way to the notes
 * PURPOSE  The row names the live shortcut, so it never shows a key that is not bound.
 * SCOPE    refreshNotetaker and refreshStt, for the Notetaker and Voice pages
 */
import { createLog } from "#page/lib/common/log.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { PlatformFace } from "#page/lib/words/platform-face.ts";
import { byId, keycaps } from "../elements.ts";
import { refreshMeetingContext } from "../knowledge/meeting-context.ts";
import { pageState } from "../page-state.ts";
import { refreshWordLists } from "./vocabulary.ts";

const log = createLog("notetaker");

const STT_COPY = {
  hosted: { badge: "Ottervale", note: "Writes your calls down through your account" },
  "sign-in": { badge: "Signed out", note: "Sign in to have your calls written down" },
  local: { badge: "On this computer", note: "Writes your calls down without sending them" },
  idle: { badge: "Not ready", note: "Your calls can’t be written down right now" },
};

export async function refreshNotetaker(): Promise<void> {
  const binding = PlatformFace.letterShortcuts ? pageState.settings?.keybindings["notetaker"] : "";
  byId("nt-settings-keys").replaceChildren(...keycaps(SettingsNav.shortcutCaps(binding ?? "")));
  byId("nt-settings").hidden = byId("tab-notes").hidden;
  await Promise.all([refreshWordLists(), refreshMeetingContext()]);
}

export async function refreshStt(): Promise<void> {
  try {
    const { tier, local } = await window.ov.sttStatus();
    const { badge, note } = STT_COPY[tier];
    byId("stt-engine").textContent = badge;
    byId("stt-note").textContent =
      tier === "idle" && local.reason ? `${note} (${local.reason})` : note;
  } catch (error) {
    log.warn("no speech status:", error);
    byId("stt-engine").textContent = "Unknown";
  }
}
