/**
 * NAME     env-hatch: whether a development switch in the environment counts
 * PURPOSE  no variable can open anything in the app that users install
 * SCOPE    envHatch, envHatchActive
 */
import { isRealPackaged } from "#main/shared/build-policy.ts";

/** The switch's text; empty when unset, and always in a packaged build. */
export function envHatch(name: string): string {
  return isRealPackaged() ? "" : (process.env[name] ?? "");
}

/** Any text turns a switch on, "0" too. */
export function envHatchActive(name: string): boolean {
  return envHatch(name) !== "";
}
