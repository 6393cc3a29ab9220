/**
 * NAME     index: the platform on macOS
 * PURPOSE  one record of areas over one set of system calls
 * SCOPE    createMacAdapter, called by the door
 */
import { createAbsentAdapter } from "../absent.ts";
import type { PlatformDeps } from "../io.ts";
import type { Platform } from "../types.ts";

export function createMacAdapter(_deps: PlatformDeps = {}): Platform {
  return Object.freeze({ ...createAbsentAdapter(), id: "mac" });
}
