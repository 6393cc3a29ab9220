/**
 * NAME     wire-platform: gives the platform adapter the desktop shell, and the gates the system's list of apps
 * PURPOSE  The adapter needs the shell for permissions, displays, the Dock and desktop events.
 * SCOPE    wirePlatform, the first step of Core. Everything else calls `platform()` directly.
 */
import { usePlatformApps } from "#main/agents/gates/platform-browsers.ts";
import { platform, useShell } from "#main/platform/index.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { createLog } from "#main/shared/log.ts";
import type { Root } from "../root.ts";

const log = createLog("storage");

export function wirePlatform(root: Root): void {
  const { shell } = root;
  useShell(shell);
  const { apps } = platform();
  usePlatformApps(apps);
  // Must precede the first window: the taskbar groups windows by this id.
  apps.useOwnAppId();
  // An installer closes the visible windows. An overlay or the panel would be rebuilt, so quit instead.
  shell.app.on("browser-window-created", (_event, window) => {
    platform().overlay.watchOutsideClose(window, () => shell.app.quit());
  });
  // Native helpers read the display map when they start.
  root.onStartup("wired", () => platform().screen.keepDisplayMap());
  // Windows is slow to report a folder's access list, so the user sees the app first.
  root.onStartup("home", () => makeDataFolderPrivate(root));
}

/** Files in the folder inherit its access list. */
function makeDataFolderPrivate({ dataFolder }: Root): void {
  const { storage } = platform();
  if (!isRealPackaged() || storage.isPrivate(dataFolder)?.private !== false) return;
  if (!storage.makePrivate(dataFolder)) log.error("could not make the data folder private");
}
