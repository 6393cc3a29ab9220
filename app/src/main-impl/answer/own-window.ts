/**
 * NAME     own-window: leaves the main window out of the picture that goes with a typed question
 * PURPOSE  A question on the page "Ask Moxel" is about the app that this window covers.
 * SCOPE    createOwnWindow, for answer/wire.ts
 * NOTES    The system leaves a window out from its next frame on, so that begins with the first letter. The user's own
 *          screenshots lack the window meanwhile, so it ends with the picture. Newer versions of macOS show it all the same.
 */
import { sleep } from "#main/shared/async.ts";
import type { Core } from "../core/contract.ts";

/** Two frames of a slow display. */
const NEXT_FRAME_MS = 70;

export interface OwnWindow {
  /** Takes whether there is text in the window's question box. */
  typing: (isTyping: boolean) => void;
  leaveOut: <T>(capture: () => Promise<T>) => Promise<T>;
}

export function createOwnWindow({ state, clock }: Pick<Core, "state" | "clock">): OwnWindow {
  let isLeftOut = false;

  function set(isOut: boolean): void {
    const { win } = state;
    if (isOut === isLeftOut || !win || win.isDestroyed()) return;
    isLeftOut = isOut;
    win.setContentProtection(isOut);
  }

  return {
    typing: set,
    async leaveOut(capture) {
      const { win } = state;
      if (!win || win.isDestroyed() || !win.isVisible()) return capture();
      if (!isLeftOut) {
        set(true);
        await sleep(clock, NEXT_FRAME_MS);
      }
      return capture().finally(() => set(false));
    },
  };
}
