/**
 * NAME     wire-platform: gives the door to the operating system its desktop shell, and the gates the system's apps
 * PURPOSE  grants, displays, the Dock and the desktop's own events are the shell's to tell
 * SCOPE    nothing to ask for: everybody calls `platform()`
 */
import { usePlatformApps } from "#main/agents/gates/platform-browsers.ts";
import { platform, useShell } from "#main/platform/index.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { Root } from "../root.ts";

export function onLoad({ shell }: Root): void {
  useShell(shell);
  const { apps } = platform();
  usePlatformApps(apps);
  // Before any window: the taskbar groups by it.
  apps.useOwnAppId();
  // An installer closes whatever is in sight: an overlay or the panel, which would only come back.
  shell.app.on("browser-window-created", (_event, window) => {
    platform().overlay.watchOutsideClose(window, () => shell.app.quit());
  });
}

/** Helpers read where the displays lie as they start. */
export async function onReady(): Promise<void> {
  await platform().screen.keepDisplayMap();
}

/** The folder passes its access list on to all that is kept in it. Windows takes a moment to tell, so the user sees the app first. */
export function onHome({ dataFolder }: Root): void {
  const { storage } = platform();
  if (!isRealPackaged() || storage.isPrivate(dataFolder)?.private !== false) return;
  if (!storage.makePrivate(dataFolder)) console.error("[storage] others can open the data folder");
}
