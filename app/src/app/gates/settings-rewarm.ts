/**
 * NAME     settings-rewarm: what a settings write really changed, and what the warm model session makes of it
 * PURPOSE  a switch sent again with its old value restarts nothing
 * SCOPE    changedSettingKeys for everybody who acts on a save; settingsRewarm for the development coding tool's session
 */
import { isSameData } from "#main/shared/values.ts";

/** Give the session another identity. */
export const RESPAWN_KEYS = ["provider", "smart", "models"];
/** Alter only its prompt or its tools. */
export const WARM_KEYS = ["plainCode", "webSearch"];

/** Values compare as plain data: the order of an object's fields does not count. */
export function changedSettingKeys(
  before: object | null | undefined,
  after: object | null | undefined,
  keys: Iterable<string>,
): string[] {
  const [old, young] = [before, after].map((it) => new Map<string, unknown>(entriesOf(it)));
  return [...keys].filter((key) => !isSameData(old?.get(key), young?.get(key)));
}

/** "respawn": shut the session down and warm a new one. "warm": warm again, an answer in flight goes on. */
export function settingsRewarm(
  before: object | null | undefined,
  after: object | null | undefined,
  keys: Iterable<string>,
): "respawn" | "warm" | null {
  const changed = changedSettingKeys(before, after, keys);
  if (changed.some((key) => RESPAWN_KEYS.includes(key))) return "respawn";
  return changed.some((key) => WARM_KEYS.includes(key)) ? "warm" : null;
}

function entriesOf(settings: object | null | undefined): [string, unknown][] {
  return settings ? Object.entries(settings) : [];
}
