/**
 * NAME     keys: presses a key in the focused app
 * PURPOSE  Spoken commands such as "undo" are carried out as key presses.
 * SCOPE    synthesize.
 * NOTES    Asks for no consent and never rejects; an unknown key does nothing. Await the result before typing, or the
 *          text could overtake the key.
 */
import { platform } from "#main/platform/index.ts";
import type { KeyModifiers, PlatformEnvelope } from "#main/platform/types.ts";

export async function synthesize(
  key: string,
  modifiers: KeyModifiers = {},
): Promise<PlatformEnvelope> {
  return platform().input.postKey(key, modifiers);
}
