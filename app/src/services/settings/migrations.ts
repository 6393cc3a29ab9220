/**
 * NAME     migrations: what is changed once in a settings file of an earlier build
 * PURPOSE  a retired chord is given back to other apps, and a changed default reaches those who never chose
 * SCOPE    run by the reader of settings files before anybody sees the values; isRetiredAction also for the shortcuts
 * NOTES    each is safe to run again. What they change reaches the disk with the next save.
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";

/** Actions of retired modes, with the chord each shipped with. */
export const RETIRED_KEYBINDINGS: ReadonlyMap<string, string> = new Map([
  ["assist", "CommandOrControl+Return"],
  ["solve", "CommandOrControl+H"],
  ["say", "CommandOrControl+Shift+S"],
  ["recap", "CommandOrControl+Alt+R"],
  ["prevResponse", "CommandOrControl+["],
  ["nextResponse", "CommandOrControl+]"],
  ["scrollUp", "CommandOrControl+Shift+Up"],
  ["scrollDown", "CommandOrControl+Shift+Down"],
]);

export function isRetiredAction(action: string): boolean {
  return RETIRED_KEYBINDINGS.has(action);
}

/** Unbinds a retired action that still holds its first chord, in place; any other chord is the user's own. */
export function migrateRetiredKeybindings<T>(raw: T): T {
  const bindings = isRecord(raw) ? raw["keybindings"] : null;
  if (!isRecord(bindings)) return raw;
  for (const [action, shipped] of RETIRED_KEYBINDINGS) {
    if (Object.hasOwn(bindings, action) && bindings[action] === shipped) bindings[action] = "";
  }
  return raw;
}

export const CUA_DEFAULTS_VERSION = 2;
export const SWITCHED_ON = ["computerUse", "background"] as const;

/** Turns on what has become a default of the agent; an off chosen later stays off. */
export function migrateCuaDefaults(settings: UnknownRecord): {
  settings: UnknownRecord;
  changed: boolean;
  turned: string[];
} {
  if (reached(settings["cuaDefaults"], CUA_DEFAULTS_VERSION)) {
    return { settings, changed: false, turned: [] };
  }
  const cua: UnknownRecord = isRecord(settings["cua"]) ? { ...settings["cua"] } : {};
  const turned = SWITCHED_ON.filter((name) => cua[name] !== true);
  for (const name of turned) cua[name] = true;
  return {
    settings: { ...settings, cua, cuaDefaults: CUA_DEFAULTS_VERSION },
    changed: true,
    turned,
  };
}

export const CUES_RESET_VERSION = 1;

/** Earlier files may hold an on that nobody chose. */
export function migrateCuesReset(settings: UnknownRecord): {
  settings: UnknownRecord;
  changed: boolean;
  reset: boolean;
} {
  if (reached(settings["cuesReset"], CUES_RESET_VERSION)) {
    return { settings, changed: false, reset: false };
  }
  const reset = settings["meetingCues"] === true;
  const cues = reset ? { meetingCues: false } : {};
  return {
    settings: { ...settings, ...cues, cuesReset: CUES_RESET_VERSION },
    changed: true,
    reset,
  };
}

function reached(marker: unknown, version: number): boolean {
  return (typeof marker === "number" || typeof marker === "string") && Number(marker) >= version;
}
