/**
 * NAME     return-to: brings the app forward that the user was in
 * PURPOSE  A Mac's app that has no window would open a new one, such as the Finder on an empty desktop.
 * SCOPE    returnTo, for card-surface/hand-back.ts; HAS_WINDOW_JXA
 */
import type { Platform } from "#main/platform/types.ts";

type System = Pick<Platform, "id" | "apps">;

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

export async function returnTo(system: System, appId: string): Promise<void> {
  if (system.id !== "mac" || (await hasWindow(system, appId))) await system.apps.openById(appId);
}

/** Returns false if it cannot tell. */
function hasWindow({ apps }: System, appId: string): Promise<boolean> {
  return apps.script("jxa", HAS_WINDOW_JXA, [appId], { timeout: TIMEOUT_MS }).then(
    ({ stdout }) => stdout.trim() === "true",
    () => false,
  );
}
