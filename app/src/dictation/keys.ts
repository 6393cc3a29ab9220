/**
 * NAME     keys: presses a key in the app that has the focus
 * PURPOSE  spoken commands such as "undo" act as the user's own keyboard would
 * SCOPE    synthesize
 * NOTES    nobody is asked and nobody is told: a key that the system does not know does nothing
 */
import { platform } from "#main/platform/index.ts";
import type { KeyModifiers } from "#main/platform/types.ts";

export function synthesize(key: string, modifiers: KeyModifiers = {}): void {
  void platform().input.postKey(key, modifiers);
}
