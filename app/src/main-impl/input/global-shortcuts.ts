/**
 * NAME     global-shortcuts: the user's shortcuts without the input helper
 * PURPOSE  a helper that can't run costs the held chords, but never the shortcuts
 * SCOPE    createGlobalShortcuts, for the input tap
 */
import type { Shortcut } from "#main/app/gates/tap-lines.ts";
import { errorMessage } from "#main/shared/errors.ts";
import type { Shell } from "#main/shell/contract.ts";

export interface GlobalShortcuts {
  registerGlobalShortcuts(): void;
  /** Every one in the app, also those of others. */
  releaseAll(): void;
}

interface Deps {
  keys: Pick<Shell["globalShortcut"], "register" | "unregisterAll">;
  shortcuts: () => readonly Shortcut[];
  press: (action: string) => void;
  /** Escape goes with the others, and is taken again by whoever is on the screen for it. */
  escapeLost: () => void;
}

export function createGlobalShortcuts(deps: Deps): GlobalShortcuts {
  return {
    registerGlobalShortcuts() {
      for (const { action, accel } of deps.shortcuts())
        safeRegister(deps.keys, accel, () => deps.press(action));
    },
    releaseAll() {
      deps.keys.unregisterAll();
      deps.escapeLost();
    },
  };
}

/** A chord that another app holds, or that nobody can press, costs only itself. */
function safeRegister(keys: Deps["keys"], accelerator: string, press: () => void): boolean {
  try {
    if (keys.register(accelerator, press)) return true;
    console.warn(`[shortcuts] ${accelerator} is claimed by another app, so it does nothing here`);
  } catch (error) {
    console.warn(`[shortcuts] ${accelerator} can’t be used:`, errorMessage(error));
  }
  return false;
}
