/**
 * NAME     move-offer: offers to move the app into the Applications folder
 * PURPOSE  macOS lets an app update itself only from there.
 * SCOPE    createMoveOffer, called once at start-up.
 */
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import type { Core } from "../core/contract.ts";

const log = createLog("main");

const QUESTION = {
  message: "Move Ottervale to Applications?",
  detail: "Ottervale can update itself only from the Applications folder.",
  buttons: ["Move to Applications", "Not Now"],
  defaultId: 0,
  cancelId: 1,
};

export function createMoveOffer({
  shell,
  state,
  settings,
  clock,
}: Pick<Core, "shell" | "state" | "settings" | "clock">): { scheduleMoveOffer(): void } {
  let _moveOfferArmed = false;

  /** Waits until the dialog's parent window is visible. */
  function offerOnceSeen(): void {
    const { win } = state;
    if (!win || win.isDestroyed()) return;
    if (win.isVisible()) void _offerMoveToApplications(win);
    else win.once("show", offerOnceSeen);
  }

  async function _offerMoveToApplications(parent: ShellWindow): Promise<void> {
    if (!mayOffer()) return;
    try {
      const { response } = await shell.dialog.showMessageBox(parent, QUESTION);
      if (response === 0) shell.app.moveToApplicationsFolder(); // relaunches the app
      else settings.setSettings({ moveOfferDeclined: true });
    } catch (error) {
      log.error("move to Applications failed:", errorMessage(error));
    }
  }

  function mayOffer(): boolean {
    try {
      const isDeclined = settings.getSettings().moveOfferDeclined === true;
      return !isDeclined && !shell.app.isInApplicationsFolder();
    } catch {
      return false; // the check exists only on macOS
    }
  }

  return {
    scheduleMoveOffer() {
      if (!isRealPackaged() || _moveOfferArmed) return;
      _moveOfferArmed = true;
      clock.after(0, offerOnceSeen);
    },
  };
}
