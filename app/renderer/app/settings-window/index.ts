/**
 * NAME     settings-window: opens and closes the main window as Settings
 * PURPOSE  Every opening reads the settings again, and no way of leaving drops an edit.
 * SCOPE    startSettingsWindow, closeSettingsWindow
 * NOTES    Settings fills the whole window and stays drawn while the window is hidden.
 */
import { nextFrame } from "#page/lib/dom/next-frame.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { refreshAccount } from "../account/page.ts";
import { closeListBoxes, listBoxOpen } from "../controls/select-box.ts";
import { byId } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { discardCommits, flushCommits, isSaving } from "../saving/index.ts";
import { readSettingsAgain } from "../settings-pages/fill.ts";
import { clearNotice } from "../status.ts";
import { bindAccountMenu, closeAccountMenu, isAccountMenuOpen } from "./account-menu.ts";
import { bindTabs, moveWhatIsSeen, refreshShownPage, showOpeningPage } from "./pages.ts";

/** A hidden window draws no frame. */
const FRAME_WAIT_MS = 100;

/** Incremented by every open request, which cancels a close that is still waiting for its saves. */
let opening = 0;
let isReading = false;

export function startSettingsWindow(): void {
  const { ov } = window;
  bindTabs();
  bindAccountMenu();
  bindEscape();
  ov.on("nativeBar:openSettings", (request) => {
    opening += 1;
    pageState.windowOpen = true;
    void ov.sideSet(true);
    showOpeningPage(SettingsNav.settingsLanding(request));
    // The window shows first. Its values were kept up to date while it was hidden.
    void nextFrame(FRAME_WAIT_MS).then(populateOnce);
  });
  ov.on("settings:close", () => void closeSettingsWindow());
  ov.on("auth:changed", ({ epoch }) => {
    if (epoch !== pageState.settings?.accountEpoch) discardCommits();
    void populateSettings();
  });
  // Another computer, a card or a native control changed something.
  ov.on("prefs:changed", () => void (isSaving() || readSettingsAgain()));
  byId("settings-close").addEventListener("click", () => void closeSettingsWindow());
  byId("set-nav-draw").addEventListener("click", () => ov.moxelDrawStart());
  window.addEventListener("blur", () => {
    document.body.classList.toggle("is-inactive", pageState.windowOpen);
    closeAccountMenu();
    void flushCommits();
  });
  window.addEventListener("focus", () => {
    document.body.classList.remove("is-inactive");
    // Grants, the calendar and settings can change outside this window. Opening it also gives it the focus.
    if (pageState.windowOpen) void populateOnce();
  });
  showOpeningPage();
}

export async function closeSettingsWindow(): Promise<void> {
  const asked = opening;
  closeAccountMenu();
  closeListBoxes();
  clearNotice(); // a notice belongs to one visit
  await flushCommits();
  if (asked !== opening) return;
  document.title = SettingsNav.windowTitle(null);
  pageState.windowOpen = false;
  document.body.classList.remove("is-inactive"); // drawn as it will look when it opens again
  moveWhatIsSeen();
  await window.ov.sideSet(false);
}

/** Several events can ask for it at once. */
async function populateOnce(): Promise<void> {
  if (isReading) return;
  isReading = true;
  const settings = readSettingsAgain().finally(() => (isReading = false));
  await populateSettings(settings);
}

/** The account's usage comes over the network, so nothing waits for it. */
async function populateSettings(settings = readSettingsAgain()): Promise<void> {
  void refreshAccount();
  await settings;
  await refreshShownPage();
}

function bindEscape(): void {
  let menuOpen = false;
  // Noted in the capture phase, before the same press closes the menu.
  window.addEventListener("keydown", () => (menuOpen = settingsMenuOpen()), true);
  window.addEventListener("keydown", (event) => {
    const { key, defaultPrevented, metaKey, ctrlKey, altKey, shiftKey } = event;
    const modifiers = metaKey || ctrlKey || altKey || shiftKey;
    const press = { key, defaultPrevented, modifiers, menuOpen, active: document.activeElement };
    if (!SettingsNav.escClosesSettings({ ...press, settingsOpen: true, settingsOnly: true }))
      return;
    event.preventDefault();
    // The only sign of dictation here closes with the window.
    if (!byId("dictation-pill").hidden) void window.ov.dictationStop();
    void closeSettingsWindow();
  });
}

/** Something smaller than the window is open, and Escape belongs to it. */
function settingsMenuOpen(): boolean {
  return listBoxOpen() || isAccountMenuOpen();
}
