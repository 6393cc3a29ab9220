/**
 * NAME     wire-platform: brings the operating system to those who never ask which it is
 * PURPOSE  grants, displays and the Dock come from the desktop shell; overlays and gates take the system's own answers
 * SCOPE    services.overlayArea and screenReaderOn; everybody else calls `platform()`
 */
import { usePlatformApps } from "#main/agents/gates/platform-browsers.ts";
import { platform, useShell } from "#main/platform/index.ts";
import type { Root } from "./root.ts";
import type {} from "./wire-overlay.ts";

export function onLoad({ shell, services }: Root): void {
  useShell(shell);
  const { overlay, permissions, apps } = platform();
  services.overlayArea = overlay;
  services.screenReaderOn = () => permissions.screenReaderOn();
  usePlatformApps(apps);
}
