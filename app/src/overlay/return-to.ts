/**
 * NAME     return-to: brings the app forward that the user was in
 * PURPOSE  A Mac's app that has no window would open a new one, such as the Finder on an empty desktop.
 * SCOPE    returnTo, for card-surface/hand-back.ts; HAS_WINDOW_JXA
 */
import type { Platform } from "#main/platform/types.ts";

interface System extends Pick<Platform, "id"> {
  apps: Pick<Platform["apps"], "script" | "openById">;
}

const TIMEOUT_MS = 5_000;

/** Asks the window server, which needs no permission. */
export const HAS_WINDOW_JXA = `function run([id]) {
  ObjC.import("AppKit");
  ObjC.import("CoreGraphics");
  const apps = $.NSRunningApplication.runningApplicationsWithBundleIdentifier($(id));
  const pids = ObjC.unwrap(apps).map((app) => app.processIdentifier);
  const shown = $.kCGWindowListOptionOnScreenOnly | $.kCGWindowListExcludeDesktopElements;
  const windows = ObjC.deepUnwrap(ObjC.castRefToObject($.CGWindowListCopyWindowInfo(shown, 0)));
  return windows.some((one) => one.kCGWindowLayer === 0 && pids.includes(one.kCGWindowOwnerPID));
}`;

/** `hasMovedOn`: the user is in another app by now, which keeps the front. */
export async function returnTo(
  system: System,
  appId: string,
  hasMovedOn: () => boolean,
): Promise<void> {
  if (system.id === "mac" && !(await hasWindow(system, appId))) return;
  if (!hasMovedOn()) await system.apps.openById(appId);
}

/** Returns false if it cannot tell. */
function hasWindow({ apps }: System, appId: string): Promise<boolean> {
  return apps.script("jxa", HAS_WINDOW_JXA, [appId], { timeout: TIMEOUT_MS }).then(
    ({ stdout }) => stdout.trim() === "true",
    () => false,
  );
}
