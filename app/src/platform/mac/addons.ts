/**
 * NAME     addons: loads the three native addons of macOS
 * PURPOSE  An addon runs inside this process, so exactly the file that loads must pass the
 *          integrity gate first.
 * SCOPE    overlayAddon, audioAddon, calendarAddon
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { outsideArchive } from "#main/shared/paths.ts";
import { type PlatformIo, runFailure } from "../io.ts";
import type { AddonLoad } from "../types.ts";

type Loading = Pick<PlatformIo, "appRoot" | "verifyHash" | "load">;

export const overlayAddon = (io: Loading) =>
  loadFirst(io, ["native/build/Release/mac_overlay.node", "native/build/Debug/mac_overlay.node"]);
export const audioAddon = (io: Loading) =>
  loadFirst(io, [
    "build/Release/mac_audio_capture.node",
    "native/build/Release/mac_audio_capture.node",
  ]);
export const calendarAddon = (io: Loading) =>
  loadFirst(io, [
    "build/Release/calendar_bridge.node",
    "native/build/Release/calendar_bridge.node",
  ]);

/** Loads at every call; Node returns the cached addon. */
function loadFirst({ appRoot, verifyHash, load }: Loading, places: readonly string[]): AddonLoad {
  let error: string | null = null;
  for (const place of places) {
    const file = outsideArchive(join(appRoot, place));
    if (!existsSync(file)) error = `not found: ${place}`;
    else if (verifyHash(file) !== true) error = `integrity: ${place}`;
    else {
      try {
        return { addon: load(file), error: null };
      } catch (failure) {
        error = runFailure(failure).message || String(failure);
      }
    }
  }
  return { addon: null, error };
}
