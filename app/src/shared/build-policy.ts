/**
 * NAME     build-policy: whether this is what users install, or a development run
 * PURPOSE  keys, switches, hosts and helper checks all follow one answer that cannot change while the app runs
 * SCOPE    isRealPackaged; the composition root calls `settleBuildPolicy` first thing
 * NOTES    a renamed development runtime reports itself packaged, but still carries its default-app mark
 */
import type { ShellApp } from "#main/shell/contract.ts";

let settled: boolean | null = null;

export function settleBuildPolicy(
  app: Pick<ShellApp, "isPackaged">,
  defaultApp = process.defaultApp,
): void {
  settled ??= app.isPackaged && !defaultApp;
}

/** False until the shell has been asked. */
export function isRealPackaged(): boolean {
  return settled ?? false;
}

/** For tests: a process has one build policy, a test run needs both. */
export function setRealPackaged(packaged: boolean | null): void {
  settled = packaged;
}
