/**
 * NAME     global-shortcuts: registers the user's shortcuts with the shell
 * PURPOSE  If the input helper cannot run, held chords are lost but shortcuts still work.
 * SCOPE    createGlobalShortcuts, for the input tap.
 * NOTES    On Windows, AltGr counts as Ctrl+Alt, so Ctrl+Alt+A would swallow every "ą" that a Polish user types in any
 *          app. Such users lose these shortcuts. For everyone else they are the only keys left.
 */
import type { Shortcut } from "#main/app/gates/tap-lines.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { Shell } from "#main/shell/contract.ts";

const log = createLog("shortcuts");

/** Languages whose usual Windows keyboards type letters or brackets with AltGr and a letter key, besides "@" and "€". */
const TYPED_WITH_ALTGR = /^(?:bs|cs|cy|ga|hr|hu|lv|nl|pl|ro|sk|sl|sq|sr|tr)\b/i;

export interface GlobalShortcuts {
  registerGlobalShortcuts(): void;
  /** Unregisters every global shortcut of the app, including those registered elsewhere. */
  releaseAll(): void;
}

interface Deps {
  keys: Pick<Shell["globalShortcut"], "register" | "unregisterAll">;
  shortcuts: () => readonly Shortcut[];
  /** The languages that the user types where AltGr counts as Ctrl+Alt; none on a Mac. */
  altGrLanguages: () => readonly string[];
  press: (action: string) => void;
  /** Called after `releaseAll`, so that the owner of Escape can register it again. */
  escapeLost: () => void;
}

export function createGlobalShortcuts(deps: Deps): GlobalShortcuts {
  return {
    registerGlobalShortcuts() {
      const needsAltGr = deps.altGrLanguages().some((language) => TYPED_WITH_ALTGR.test(language));
      for (const { action, accel } of deps.shortcuts()) {
        if (needsAltGr && typesWithAltGr(accel)) continue;
        safeRegister(deps.keys, accel, () => deps.press(action));
      }
    },
    releaseAll() {
      deps.keys.unregisterAll();
      deps.escapeLost();
    },
  };
}

function typesWithAltGr(accelerator: string): boolean {
  const keys = accelerator.split("+").map((key) => key.trim().toLowerCase());
  const isHeld = (name: RegExp) => keys.some((key) => name.test(key));
  return isHeld(/ctrl$|control$/) && isHeld(/^alt/) && keys.at(-1)?.length === 1;
}

/** An invalid shortcut, or one that another app owns, is logged and skipped. */
function safeRegister(keys: Deps["keys"], accelerator: string, press: () => void): boolean {
  try {
    if (keys.register(accelerator, press)) return true;
    log.warn(`${accelerator} is claimed by another app, so it does nothing here`);
  } catch (error) {
    log.warn(`${accelerator} can’t be used:`, errorMessage(error));
  }
  return false;
}
