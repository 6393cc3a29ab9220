/**
 * NAME     index: the platform on Windows
 * PURPOSE  One record of areas over one set of system calls and the two helpers they share.
 * SCOPE    createWindowsAdapter, called by platform/index.ts
 * NOTES    An unimplemented area falls back to the absent adapter. Neither helper starts before it
 *          is needed.
 */
import { createAbsentAdapter } from "../absent.ts";
import { NO_ADDON } from "../contract.ts";
import { type PlatformDeps, systemIo } from "../io.ts";
import type { CalendarArea, Platform, UpdatesArea } from "../types.ts";
import { createApps } from "./apps.ts";
import { createHotkeys } from "./hotkeys.ts";
import { createInputHelper } from "./helpers/input-helper.ts";
import { createInput } from "./input.ts";
import { createOverlay } from "./overlay.ts";
import { createPermissions } from "./permissions.ts";
import { createScreen } from "./screen.ts";
import { createSound } from "./sound.ts";
import { createStorage } from "./storage.ts";
import { createUiaReader } from "./uia/reader.ts";
import { createVideo } from "./video/index.ts";

export function createWindowsAdapter(deps: PlatformDeps = {}): Platform {
  const io = systemIo(deps);
  const reader = createUiaReader(io);
  const helper = createInputHelper(io);
  const apps = Object.freeze(createApps(io, reader, helper));
  return Object.freeze({
    ...createAbsentAdapter(),
    id: "windows",
    permissions: Object.freeze(createPermissions(io)),
    screen: Object.freeze(createScreen(io, reader)),
    input: Object.freeze(createInput(io, reader, apps)),
    overlay: Object.freeze(createOverlay(io, helper, reader)),
    sound: Object.freeze(createSound(io, helper)),
    hotkeys: Object.freeze(createHotkeys(helper, io.clock)),
    apps,
    video: Object.freeze(createVideo(io)),
    calendar: Object.freeze(createCalendar()),
    storage: Object.freeze(createStorage(io)),
    updates: Object.freeze(createUpdates()),
  });
}

/** Meetings are known from the calling app itself. */
function createCalendar(): CalendarArea {
  return { calendarAddon: () => NO_ADDON };
}

/** An update is the app's own per-user installer. */
function createUpdates(): UpdatesArea {
  return { flavour: () => "nsis" };
}
