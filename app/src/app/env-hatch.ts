/**
 * NAME     env-hatch: reads development switches from the environment
 * PURPOSE  Environment variables must have no effect in a packaged build.
 * SCOPE    envHatch, envHatchActive
 */
import { isRealPackaged } from "#main/shared/build-policy.ts";

/** Returns the switch's value. Empty when unset, and always empty in a packaged build. */
export function envHatch(name: string): string {
  return isRealPackaged() ? "" : (process.env[name] ?? "");
}

/** Any text turns a switch on, "0" too. */
export function envHatchActive(name: string): boolean {
  return envHatch(name) !== "";
}
