/**
 * NAME     system: the name of the operating system
 * PURPOSE  The only reader of `process.platform`, so that a development run can simulate another system throughout.
 * SCOPE    For `platform/index.ts` and the few modules that the adapters themselves, or the gates, depend on.
 * NOTES    To do something differently on each system, add a method to the platform adapter instead.
 */
import { isRealPackaged } from "./build-policy.ts";

/** The system that the app behaves as. A development run can set OTTERVALE_PLATFORM to "darwin", "win32" or "none". */
export function systemName(): string {
  return (!isRealPackaged() && process.env["OTTERVALE_PLATFORM"]) || hostSystem();
}

/** The system that the process really runs on, which decides path syntax and code signing. */
export function hostSystem(): NodeJS.Platform {
  return process.platform;
}
