/**
 * NAME     binary-path: where the input helper's program is
 * PURPOSE  The helper has one name per system, and is never started from inside the app's archive.
 * SCOPE    Exports clickBinaryPath. The result is cached, found or not, until the app restarts.
 */
import type { PlatformIo } from "#main/platform/io.ts";
import { helperFinder as macFinder } from "#main/platform/mac/helper-lookup.ts";
import type { Platform } from "#main/platform/types.ts";
import { helperFinder as windowsFinder } from "#main/platform/windows/helper-lookup.ts";

const NAME = "cua-click";

/** Returns null on a system that has no input helper. */
export function clickBinaryPath(
  system: Platform["id"],
  places: Pick<PlatformIo, "appRoot" | "resourcesPath">,
): (() => string | null) | null {
  if (system === "absent") return null;
  return system === "windows" ? windowsFinder(NAME, places) : macFinder(NAME, places);
}
