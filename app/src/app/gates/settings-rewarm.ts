/**
 * NAME     settings-rewarm: finds which settings changed, and whether the warm model session must
 *          restart
 * PURPOSE  Saving an unchanged value restarts nothing.
 * SCOPE    changedSettingKeys for settings listeners; settingsRewarm for the development coding
 *          tool's session
 */
import { isSameData } from "#main/shared/values.ts";

/** Changing one of these needs a new session. */
const RESPAWN_KEYS = ["provider", "smart", "models"];
/** These change only the session's prompt or tools. */
const WARM_KEYS = ["plainCode", "webSearch"];

/** Values compare as plain data: the order of an object's fields does not count. */
export function changedSettingKeys(
  before: object | null | undefined,
  after: object | null | undefined,
  keys: Iterable<string>,
): string[] {
  const [old, young] = [before, after].map((it) => new Map<string, unknown>(entriesOf(it)));
  return [...keys].filter((key) => !isSameData(old?.get(key), young?.get(key)));
}

/**
 * "respawn": shut the session down and warm a new one. "warm": warm again without interrupting a
 * running answer.
 */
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
