/**
 * NAME     index: the single access point to the operating system
 * PURPOSE  Shared code calls `platform().<area>.<method>()` and never asks which system it runs on.
 * SCOPE    platform, pickAdapter; useShell for the composition root
 * NOTES    A development run may set OTTERVALE_PLATFORM to the system to simulate ("darwin",
 *          "win32", "none").
 */
import { systemName } from "#main/shared/system.ts";
import type { Shell } from "#main/shell/contract.ts";
import { createAbsentAdapter } from "./absent.ts";
import type { PlatformDeps } from "./io.ts";
import { createMacAdapter } from "./mac/index.ts";
import type { Platform } from "./types.ts";
import { createWindowsAdapter } from "./windows/index.ts";

/** One for each system, because tests simulate several in one process. */
const adapters = new Map<string, Platform>();
let shell: Partial<Shell> = {};

export function platform(): Platform {
  const system = systemName();
  const adapter = adapters.get(system) ?? pickAdapter(system, { shell: () => shell });
  adapters.set(system, adapter);
  return adapter;
}

/**
 * Supplies the desktop shell. Until this is called, methods that need it return "unknown" results.
 */
export function useShell(theShell: Partial<Shell>): void {
  shell = theShell;
}

/** A new adapter each time. Starts nothing. */
export function pickAdapter(os: string, deps: PlatformDeps = {}): Platform {
  if (os === "darwin") return createMacAdapter(deps);
  if (os === "win32") return createWindowsAdapter(deps);
  return createAbsentAdapter();
}
