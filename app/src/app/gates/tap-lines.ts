/**
 * NAME     tap-lines: which of the user's shortcuts the app takes from the whole system
 * PURPOSE  a chord that does nothing here any more is left to other apps
 * SCOPE    tapShortcuts, for the input helper and for the shell's global shortcuts
 */
import { isRecord } from "#main/shared/values.ts";

export interface Shortcut {
  action: string;
  /** As the shell writes accelerators, and as it was saved. */
  accel: string;
}

export function tapShortcuts(
  keybindings: unknown,
  isRetired: (action: string) => boolean,
): Shortcut[] {
  if (!isRecord(keybindings)) return [];
  return Object.entries(keybindings).flatMap(([action, accel]) =>
    typeof accel === "string" && accel.trim() && !isRetired(action) ? [{ action, accel }] : [],
  );
}
