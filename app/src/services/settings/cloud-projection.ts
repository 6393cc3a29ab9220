/**
 * NAME     cloud-projection: selects the settings that may sync with an account
 * PURPOSE  No secret, folder, consent or e-mail address is uploaded with the preferences.
 * SCOPE    CLOUD_PREF_KEYS, projectCloudPrefs and keepUnsendable, for preference sync.
 * NOTES    The table is an allow-list. Agent Mode is excluded: one computer must not grant permissions to another.
 */
import type { StoredSettings } from "#bridge/types/settings.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";

/** "whole", or the fields that sync. */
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
 * Removes incoming values whose local text cannot be uploaded. The account never received that text, so its own is
 * older.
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

/**
 * True for text with a NUL or a lone surrogate. The gateway would refuse it together with all other pending changes.
 */
function isUnsendable(value: unknown): boolean {
  return typeof value === "string" && /[\0\p{Surrogate}]/u.test(value);
}
