/**
 * NAME     framework: the auto-update framework, as much of it as the updater uses
 * PURPOSE  it fetches the manifest and the build; when anything is fetched or installed, the updater decides
 * SCOPE    loadFramework, prepareFramework, openInstallAtQuit; UpdateFramework
 * NOTES    loaded on the first check only. It needs the real shell, so a development run never gets here.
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

/** Every switch is said: some turn each other on. */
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
 * The checked installer runs at the next ordinary quit. The framework looks at its switch when a download ends, which was
 * before the signature was checked: then the step has to be hung on by hand.
 */
export function openInstallAtQuit(framework: UpdateFramework): boolean {
  framework.autoInstallOnAppQuit = true;
  const hangOn: unknown = Reflect.get(framework, "addQuitHandler");
  if (typeof hangOn !== "function") return false;
  hangOn.call(framework);
  return true;
}
