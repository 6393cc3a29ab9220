/**
 * NAME     build-policy: tells a packaged build from a development run
 * PURPOSE  Keys, switches, hosts and helper checks all depend on one value that cannot change at run time.
 * SCOPE    Exports isRealPackaged and isQuietStart. The composition root calls `settleBuildPolicy` first.
 * NOTES    A renamed development runtime reports itself as packaged, but still has `process.defaultApp` set.
 */
import type { ShellApp } from "#main/shell/contract.ts";

let settled: boolean | null = null;

export function settleBuildPolicy(
  app: Pick<ShellApp, "isPackaged">,
  defaultApp = process.defaultApp,
): void {
  settled ??= app.isPackaged && !defaultApp;
}

/** False until `settleBuildPolicy` has run. */
export function isRealPackaged(): boolean {
  return settled ?? false;
}

/**
 * OTTERVALE_QUIET_START=1 starts a development run in which Moxel says nothing unasked, and is awake already. The test
 * driver sets it: a journey hears only what it asked for, and spends no processor time on seconds of waking up.
 */
export function isQuietStart(): boolean {
  return !isRealPackaged() && process.env["OTTERVALE_QUIET_START"] === "1";
}

/** For tests, which need both policies in one process. */
export function setRealPackaged(packaged: boolean | null): void {
  settled = packaged;
}
