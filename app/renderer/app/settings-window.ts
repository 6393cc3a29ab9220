/**
 * NAME     settings-window: opens and closes the window as Settings
 * PURPOSE  The main process places the window as Settings opens, and sends the user home as it
 *          closes.
 * SCOPE    startSettingsWindow, closeSettingsWindow
 */
export function startSettingsWindow(): void {
  window.ov.on("nativeBar:openSettings", () => void window.ov.sideSet(true));
  window.ov.on("settings:close", closeSettingsWindow);
  document.querySelector("#close")?.addEventListener("click", closeSettingsWindow);
}

export function closeSettingsWindow(): void {
  void window.ov.sideSet(false);
}
