/**
 * NAME     framework: the subset of the auto-update framework that the updater uses
 * PURPOSE  The framework fetches the manifest and the build. The updater decides when to download and install.
 * SCOPE    loadFramework, prepareFramework, openInstallAtQuit, UpdateFramework.
 * NOTES    Loaded on the first check. It needs the real shell, so development runs never load it.
 */
import type { AppUpdater } from "electron-updater";

export type UpdateFramework = Pick<
  AppUpdater,
  | "autoDownload"
  | "autoInstallOnAppQuit"
  | "allowDowngrade"
  | "disableWebInstaller"
  | "logger"
  | "setFeedURL"
  | "checkForUpdates"
  | "downloadUpdate"
  | "quitAndInstall"
  | "on"
>;

export async function loadFramework(): Promise<UpdateFramework | null> {
  try {
    const framework = await import("electron-updater");
    return framework.default.autoUpdater;
  } catch {
    return null;
  }
}

/** Sets every switch explicitly, because some enable others. */
export function prepareFramework(
  framework: UpdateFramework,
  { feed, windows }: { feed: string; windows: boolean },
): void {
  framework.logger = null;
  framework.autoDownload = false;
  framework.autoInstallOnAppQuit = false;
  framework.allowDowngrade = false;
  // Only the one installer that the feed names is covered by the signature.
  if (windows) framework.disableWebInstaller = true;
  try {
    framework.setFeedURL({ provider: "generic", url: feed });
  } catch {
    // its built-in configuration names the same feed
  }
}

/**
 * Makes the verified installer run at the next normal quit. The framework reads its switch when a download ends,
 * before our signature check, so the quit handler has to be attached explicitly.
 */
export function openInstallAtQuit(framework: UpdateFramework): boolean {
  framework.autoInstallOnAppQuit = true;
  const hangOn: unknown = Reflect.get(framework, "addQuitHandler");
  if (typeof hangOn !== "function") return false;
  hangOn.call(framework);
  return true;
}
