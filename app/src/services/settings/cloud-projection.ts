/**
 * NAME     cloud-projection: the part of the settings that may travel with an account
 * PURPOSE  no secret, no folder, no consent and no e-mail address ever leaves this computer with the preferences
 * SCOPE    CLOUD_PREF_KEYS, projectCloudPrefs, keepUnsendable; for the account's preference sync
 * NOTES    the table is closed. Agent Mode is not in it: what one computer may do is never granted from another.
 */
import type { StoredSettings } from "#bridge/types/settings.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";

/** "whole", or the fields that travel. */
const TABLE = new Map<keyof StoredSettings, "whole" | readonly string[]>([
  ["account", ["firstName", "lastName", "role", "company", "avatar"]],
  ["userName", "whole"],
  ["resume", "whole"],
  ["moxelSkin", "whole"],
  ["moxelSize", "whole"],
  ["talk", ["enabled"]],
  ["markHold", "whole"],
  ["moxelLanguage", "whole"],
  ["voice", ["enabled"]],
  ["tts", ["rate"]],
  ["dictationHold", "whole"],
  ["dictationCleanupLevel", "whole"],
  ["dictationInlineCommands", "whole"],
  ["dictationIntentCommands", "whole"],
  ["dictationScreenContext", "whole"],
  ["transcriptCorrection", "whole"],
  ["vocabulary", "whole"],
]);

export const CLOUD_PREF_KEYS: readonly string[] = [...TABLE.keys()];
const TRAVELS = new Map<string, "whole" | readonly string[]>(TABLE);

export function projectCloudPrefs(
  settings: unknown,
  keys: Iterable<string> = CLOUD_PREF_KEYS,
): UnknownRecord {
  const projected: UnknownRecord = {};
  if (!isRecord(settings)) return projected;
  for (const key of keys) {
    const travels = TRAVELS.get(key);
    if (!travels || !Object.hasOwn(settings, key)) continue;
    const value = settings[key];
    if (travels === "whole") {
      if (isSendable(value)) projected[key] = value;
      continue;
    }
    if (!isRecord(value)) continue;
    const fields = travels.filter((name) => Object.hasOwn(value, name) && isSendable(value[name]));
    if (fields.length > 0) {
      projected[key] = Object.fromEntries(fields.map((name) => [name, value[name]]));
    }
  }
  return projected;
}

/**
 * Takes out of an account's preferences what must not replace a text here that cannot be sent: the account never saw it,
 * so its own is older.
 */
export function keepUnsendable(incoming: UnknownRecord, settings: UnknownRecord): void {
  for (const key of Object.keys(incoming)) {
    const [theirs, ours] = [incoming[key], settings[key]];
    if (isRecord(theirs) && isRecord(ours)) {
      const left = Object.entries(theirs).filter(([name]) => !isUnsendable(ours[name]));
      if (left.length > 0) incoming[key] = Object.fromEntries(left);
      else delete incoming[key];
    } else if (isUnsendable(ours)) delete incoming[key];
  }
}

function isSendable(value: unknown): boolean {
  return value !== undefined && value !== null && !isUnsendable(value);
}

/** A NUL or half a character: the gateway refuses such text, and with it every other change that waits. */
function isUnsendable(value: unknown): boolean {
  return typeof value === "string" && /[\0\p{Surrogate}]/u.test(value);
}
