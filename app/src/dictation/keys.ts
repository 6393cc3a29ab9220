/**
 * NAME     keys: presses a key in the app that has the focus
 * PURPOSE  spoken commands such as "undo" act as the user's own keyboard would
 * SCOPE    synthesize
 * NOTES    Nobody is asked, and nothing rejects: a key that the system does not know does nothing. Whoever types next waits
 *          for the answer, or their words could overtake the key.
 */
import { platform } from "#main/platform/index.ts";
import type { KeyModifiers, PlatformEnvelope } from "#main/platform/types.ts";

export async function synthesize(
  key: string,
  modifiers: KeyModifiers = {},
): Promise<PlatformEnvelope> {
  return platform().input.postKey(key, modifiers);
}
