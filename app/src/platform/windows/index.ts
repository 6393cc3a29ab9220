/**
 * NAME     index: the platform on Windows
 * PURPOSE  one record of areas over one set of system calls; an area that is not built answers as absent
 * SCOPE    createWindowsAdapter, called by the door
 */
import { createAbsentAdapter } from "../absent.ts";
import type { PlatformDeps } from "../io.ts";
import type { Platform } from "../types.ts";

export function createWindowsAdapter(_deps: PlatformDeps = {}): Platform {
  return Object.freeze({ ...createAbsentAdapter(), id: "windows" });
}
