/**
 * NAME     index: the platform on macOS
 * PURPOSE  one record of areas over one set of system calls
 * SCOPE    createMacAdapter, called by the door
 */
import { createAbsentAdapter } from "../absent.ts";
import { type PlatformDeps, systemIo } from "../io.ts";
import type { Platform } from "../types.ts";
import { createHotkeys } from "./hotkeys.ts";

export function createMacAdapter(deps: PlatformDeps = {}): Platform {
  const io = systemIo(deps);
  return Object.freeze({
    ...createAbsentAdapter(),
    id: "mac",
    hotkeys: Object.freeze(createHotkeys(io)),
  });
}
