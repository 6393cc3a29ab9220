/**
 * NAME     wire-platform: gives the door to the operating system its desktop shell, and the gates the system's apps
 * PURPOSE  grants, displays, the Dock and the desktop's own events are the shell's to tell
 * SCOPE    nothing to ask for: everybody calls `platform()`
 */
import { usePlatformApps } from "#main/agents/gates/platform-browsers.ts";
import { platform, useShell } from "#main/platform/index.ts";
import type { Root } from "./root.ts";

export function onLoad({ shell }: Root): void {
  useShell(shell);
  const { apps } = platform();
  usePlatformApps(apps);
  // Before any window: the taskbar groups by it.
  apps.useOwnAppId();
}

/** Helpers read where the displays lie as they start. */
export async function onReady(): Promise<void> {
  await platform().screen.keepDisplayMap();
}
