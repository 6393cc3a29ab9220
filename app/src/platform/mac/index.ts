/**
 * NAME     index: the platform on macOS
 * PURPOSE  One record of areas over one set of system calls.
 * SCOPE    createMacAdapter, called by platform/index.ts
 */
import { type PlatformDeps, systemIo } from "../io.ts";
import type { Platform } from "../types.ts";
import { calendarAddon } from "./addons.ts";
import { createApps } from "./apps.ts";
import { createDocuments } from "./documents.ts";
import { createHotkeys } from "./hotkeys.ts";
import { createInput } from "./input.ts";
import { createOverlay } from "./overlay.ts";
import { createPermissions } from "./permissions.ts";
import { createScreen } from "./screen.ts";
import { createSound } from "./sound.ts";
import { createStorage } from "./storage.ts";
import { createVideo } from "./video.ts";

export function createMacAdapter(deps: PlatformDeps = {}): Platform {
  const io = systemIo(deps);
  const apps = Object.freeze(createApps(io));
  return Object.freeze({
    id: "mac",
    permissions: Object.freeze(createPermissions(io)),
    screen: Object.freeze(createScreen(io)),
    input: Object.freeze(createInput(io, apps)),
    overlay: Object.freeze(createOverlay(io)),
    sound: Object.freeze(createSound(io)),
    hotkeys: Object.freeze(createHotkeys(io)),
    apps,
    documents: Object.freeze(createDocuments(io)),
    video: Object.freeze(createVideo(io, apps)),
    calendar: Object.freeze({ calendarAddon: () => calendarAddon(io) }),
    storage: Object.freeze(createStorage(io)),
    updates: Object.freeze({ flavour: () => "squirrel-mac" }),
  });
}
