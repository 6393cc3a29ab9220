/**
 * NAME     tap-lines: selects which of the user's shortcuts are registered system-wide
 * PURPOSE  A chord whose action is no longer supported is left to other apps.
 * SCOPE    tapShortcuts, for the input helper and for the shell's global shortcuts
 */
import { isRecord } from "#main/shared/values.ts";

export interface Shortcut {
  action: string;
  /** In the shell's accelerator syntax, as saved. */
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
