/**
 * NAME     starts: the ways to start or read notes from outside the Notes page
 * PURPOSE  Each shows the Notes page in the window.
 * SCOPE    startStarts
 */
import { onSolePress } from "#page/lib/dom/single-press.ts";
import { byId } from "../elements.ts";
import { capture, toggleCapture } from "../listening/index.ts";
import { showSettingsPage } from "../settings-window/pages.ts";
import { ntHideConsent } from "./screen.ts";
import { ntShowTab } from "./tabs.ts";

export function startStarts(): void {
  const { ov } = window;
  ov.on("notetaker:open", () => void ntChordToggle());
  ov.on("notetaker:read", readSummary);
  ov.on("nativeBar:captureToggle", () => void toggleCapture());
  ov.on("notetaker:auto-ended", ntHideConsent);
  ov.on("notetaker:resume-expired", ntHideConsent);
  for (const id of ["nt-settings-start", "nt-consent-start"])
    onSolePress(byId(id), () => void ntOpenAndStart());
  byId("nt-consent-dismiss").addEventListener("click", ntHideConsent);
}

/** The shortcut is an order: it starts notes, stops them, or takes back a start that is still waiting. */
function ntChordToggle(): Promise<void> {
  showSettingsPage("notes");
  return toggleCapture();
}

function readSummary(): void {
  showSettingsPage("notes");
  ntShowTab("summary");
}

async function ntOpenAndStart(): Promise<void> {
  showSettingsPage("notes");
  if (!capture().isActive()) await toggleCapture();
}
